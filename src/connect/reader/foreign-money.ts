/** Foreign money that Egyptian sheets name, as symbol, code or word. */
const FOREIGN =
  /[$€£¥₺]|(?<![a-z])(?:usd|eur|euros?|dollars?|gbp|sar|aed|kwd|qar|omr|bhd|jod|lyd|cny|rmb)(?![a-z])|دولار|يورو|[إا]سترليني|ريال|دينار|درهم|يوان|ر\.س|د\.[إاك]/i;
/** Some programs write the pound sign for Egypt's pounds, too. */
const EGYPTIAN = /(?:e£|£e|l\.?e\.?£)/gi;

/** Whether a header, a cell or a number's format speaks of money other than pounds. */
export function isForeignMoney(text: string): boolean {
  return FOREIGN.test(text.replace(EGYPTIAN, ''));
}
