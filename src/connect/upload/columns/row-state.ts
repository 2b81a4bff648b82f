import { headerWords } from './header-words';

/** What the system that wrote a row says of it: called off as a whole, or else no sale. */
type RowState = 'calledOff' | 'noSale' | null;

/** Words as `headerWords` writes them, which takes "إلغاء" for one with an article. */
const CALLED_OFF = /^(?:cancel\S*|void(?:ed)?|annulled|deleted|ملغ(?:اه?|يه?)|لاغيه?|(?:ال)?غاء|محذوف\S*)$/;
const RETURNED =
  /^(?:returns?|returned|refund(?:s|ed)?|revers(?:al|ed)|مرتجع\S*|مردود\S*|استرجاع|استرداد|مستر[دج]\S*)$/;
const UNSOLD = /^(?:draft|quot(?:e|ation)|estimate|proforma|rejected|مسود\S*|مبدئي\S*|مرفوض\S*)$/;
const CREDIT_NOTE = /credit (?:note|memo)|creditnote|اشعار (?:دائن|خصم)/;
/** Documents that stand beside sales in what an accounting program gives out. */
const OTHER_DOCUMENT =
  /debit (?:note|memo)|اشعار (?:مدين|اضافه)|عرض سعر|^(?:payment|purchase.*|expense|سند .*|(?:فاتوره )?(?:شراء|مشتريات)|مصروف.*)$/;
const PARTLY = /^(?:partial\S*|partly|جزئ\S*)$/;
const NOT = /^(?:not?|non|غير|لم|لا|بدون)$/;
/** Beside such a word they say the same: "فاتورة مرتجع مبيعات", "تم الإلغاء". */
const BESIDE = /^(?:sales?|invoices?|order|by|customer|تم|فاتوره|مبيعات|من|عميل)$/;

const STATE_HEADER = /^(?:type|kind|status|state|نوع|حاله|موقف)$/;
const NO = /^(?:no|n|false|none|n\/a|لا|لا يوجد|-*|[0٠]+(?:[.٫][0٠]+)?)$/i;

/**
 * How to read the cells of a column that no field takes. One for types or states may say it in any words, and
 * one named "Cancelled at" or "كمية المرتجع" by any cell that isn't a no; elsewhere only a cell that says
 * nothing else counts.
 */
export function stateReader(header: string): (cell: string) => RowState {
  const words = headerWords(header);
  const holdsStates = words.some((word) => STATE_HEADER.test(word));
  const ofHeader = holdsStates ? null : takenBack(words);
  return (cell) => {
    if (NO.test(cell)) return null;
    const said = headerWords(cell);
    if (said.some((word) => NOT.test(word))) return null;
    if (ofHeader) return ofHeader;
    if (holdsStates) return stateOf(said) ?? (OTHER_DOCUMENT.test(said.join(' ')) ? 'noSale' : null);
    return said.join(' ').replace(CREDIT_NOTE, '').split(' ').every(saysOnlyThat) ? stateOf(said) : null;
  };
}

const OTHER_BOOK = /^(?:purchas\S*|expens\S*|quotations|مشتريات|مصروف\S*)$/;

/** Whether a sheet or a title above it names returns, purchases or the like, and no sales beside them. */
export function titlesNoSales(title: string): boolean {
  // Further on it may be a remark on them.
  const words = headerWords(title).slice(0, 3);
  return (
    !/&|\band\b/i.test(title) && (takenBack(words) !== null || words.some((word) => OTHER_BOOK.test(word)))
  );
}

function stateOf(words: readonly string[]): RowState {
  return takenBack(words) ?? (words.some((word) => UNSOLD.test(word)) ? 'noSale' : null);
}

function takenBack(words: readonly string[]): RowState {
  const has = (pattern: RegExp) => words.some((word) => pattern.test(word));
  if (has(CALLED_OFF)) return has(PARTLY) ? 'noSale' : 'calledOff';
  return has(RETURNED) || CREDIT_NOTE.test(words.join(' ')) ? 'noSale' : null;
}

function saysOnlyThat(word: string): boolean {
  return word === '' || BESIDE.test(word) || stateOf([word]) !== null;
}
