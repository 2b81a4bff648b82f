import { headerWords } from './header-words';

/** What may stand beside "invoice" where its number is meant: "Invoice user" and "Bill gross" are others. */
const NUMBERING = '(?:no|nr|num|number|id|key|serial|tax|sales?|of|the|رقم|مسلسل|ضريبيه|بيع|مبيعات)';

/** What a kind may be of where it tells sales from other documents. */
const DOCUMENT =
  '(?:doc|document|invoice|sales?|transaction|trans|txn|trx|voucher|مستند|فاتوره|حركه|عمليه|قيد|سند)';

/**
 * What headers and cells say in words, where no figures tell: whole words as `headerWords` writes them, each kind
 * with an example that it is there for. "~" stands for what Arabic joins to the front of a word.
 */
export const WORDS = {
  // The fields of an invoice.
  invoice_no: [
    `^(?:${NUMBERING} )*(?:invoices?|inv|bill|doc|document|receipt|فاتوره|ايصال)(?: ${NUMBERING})*$`,
    'رقم الإيصال',
  ],
  date: ['date|time|issued|تاريخ', 'Issued on'],
  buyer_name: ['buyer|customer|cust|client|receiver|party|عميل|مشتري|زبون|ساده', 'بيانات العميل'],
  name: ['^(?:full )?name$|^اسم$', 'الاسم'],
  buyer_tax_id: [
    '^(?:(?:buyer|customer|client) )?(?:(?:tax|vat) (?:id|no|num|reg)\\S*|[rt]in|trn)|national id|ضريبي\\S*|قومي|بطاقه',
    'Customer TRN',
  ],
  item_name: ['desc\\S*|items?|products?|services?|وصف|صنف|بيان|منتج', 'Items sold'],
  item_code: ['sku|code|egs|كود|رمز', 'رمز'],
  qty: ['qty|quantity|count|كميه|عدد', 'الكمية المباعة'],
  unit_price: ['prices?|rate|amount|سعر', 'سعر الجملة'],
  discount: ['disc|discounts?|rebate|~خصم|~خصومات|تخفيض', 'خصم إضافي'],
  vat: ['vat|tax|taxes|~ضريبه', 'إجمالي الضريبة'],
  currency: ['curr|currency|عمله', 'Invoice currency'],
  buyer_address: ['address|عنوان', 'Address line'],
  buyer_country: ['country|دوله', 'Country of residence'],

  // What none of them holds.
  contact: [
    'phone|mobile|tel|fax|whatsapp|e?mail|~هاتف|~ت[لي]\\S*فون|~موبايل|~محمول|واتس\\S*|~بريد',
    'رقم الموبايل',
  ],
  order: ['orders?|ref|reference|file|~امر|~طلب\\S*|مرجع|ملف', 'Order Ref'],
  seller: [
    'seller|supplier|(?<!customer )vendor|issuer|cashier|users?|rep|sales ?(?:man|person|rep)|waiter|server|driver|employee|created by' +
      '|~بائع|~مورد|~مندوب|~مستخدم|~موظف|~سائق|~محاسب',
    'الرقم الضريبي للبائع',
  ],
  ware: ['items?|products?|category|barcode|sku|باركود|صنف|اصناف|منتج|سلعه|فئه', 'فئة الصنف'],
  aside: [
    'type|status|notes?|due|delivery|total|taxable|base|cost|purchase|value(?! added)|stamp|table|(?:after|before|less|net of) disc\\S*' +
      '|نوع|حاله|~ملاحظ\\S*|استحقاق|~تسليم|اجمالي\\S*|وعاء|صافي|قيمه(?! مضافه| ضريبه)|~تكلفه|~شراء|~صرف|تحصيل|~اضافه|جدول|~دمغه' +
      '|(?:بعد|قبل) خصم',
    'تاريخ الاستحقاق',
  ],

  // What an amount is.
  withoutTax: [
    'غير شامله?|بدون|قبل(?! خصم)|excl\\S*|ex|before(?! disc)|without|untaxed|taxable|وعاء',
    'قبل الضريبة',
  ],
  withTax: [
    'شامله?|~مستهلك|ب(?:ال)?ضريبه|بعد (?:ال)?(?:ضريبه|قيمه)|inc|incl\\S*|gross|(?:after|with) (?:tax|vat|ضريبه)',
    'السعر شامل الضريبة',
  ],
  ofLine: ['amount|(?:sub)?total|taxable|value|اجمالي|مبلغ|مجموع|قيمه|وعاء', 'إجمالي السطر'],
  ofPiece: ['unit|وحده|قطعه|piece', 'خصم الوحدة'],
  price: ['price|سعر', 'سعر البيع'],
  net: ['net|صافي', 'الصافي'],
  afterDiscount: ['بعد خصم|(?:after|less|net of) disc\\S*|discounted|taxable|وعاء|صافي', 'السعر بعد الخصم'],
  rate: ['percent|rate|نسبه', 'نسبة الخصم'],
  pounds: ['amount|value(?! added)|مبلغ|قيمه(?! مضافه)', 'قيمة الضريبة'],

  // Totals that the rows of an invoice have to come to.
  total: [
    '(?:sub)?totals?|gross|grand|final|due|pay|payable|اجماليه?|مجموع|نهائيه?|مطلوب|مستحق',
    'المطلوب سداده',
  ],
  subtotal: ['subtotals?|sub total', 'Subtotal'],
  final: ['grand|final|due|payable|نهائيه?|مطلوب|مستحق', 'Grand total'],
  /** Stands beside each of its rows, and is not to be added up. */
  ofInvoice: ['invoices?|orders?|bill|receipt|grand|فاتوره|طلب|ايصال', 'إجمالي الفاتورة'],
  bound: [
    'inc|incl\\S*|ex|excl\\S*|with|without|after|before|less|شامله?|بعد|قبل|بدون',
    'الإجمالي بعد الخصم',
  ],
  /** Totals of something else. */
  notOwed: [
    'qty|quantity|pieces?|units?|items?|weight|kg|points?|costs?|profit|margin|commission|paid|received|collected|tendered|settled|cash|card|change' +
      '|remaining|outstanding|balance|deposit|shipping|delivery|fees?|refund\\S*|previous|running|cumulative|target|limit' +
      '|~كميه|~قطع|~عدد|~وزن|~نقاط|~اصناف|~كراتين|~تكلفه|~ربح|~ارباح|عموله|شراء|~مدفوع\\S*|محصل|تحصيل|مسدد|نقدي|كاش' +
      '|توصيل|شحن|~مستلم|~استلام|نقدا|متبقي|باقي|رصيد|مديونيه|مقدم|عربون|تامين|سابق|تراكمي|هدف|حد|شهر|سنه|مبيعات عميل',
    'Total paid',
  ],
  paid: ['paid|payment|deposit|دفع|مدفوع|مقدمه?|عربون|مسدد', 'المدفوع'],
  withheld: ['withh\\S*|wht|منبع|ارباح تجاريه|تحت حساب|خصم واضافه|خصم \\d+', 'خصم 1%'],
  charge: [
    '^(?:(?:order )?(?:delivery|shipping|freight|handling|service|tips?)(?: (?:fees?|charges?|cost|amount|\\d+))*' +
      '|(?:(?:مصاريف|رسوم|تكلفه|قيمه|خدمه) )?(?:توصيل|دليفري|شحن|نقل|تركيب|اداريه)|خدمه(?: \\d+)?|رسوم)$',
    'مصاريف الشحن',
  ],
  exchange: [
    'exch\\S*|fx|(?:currency|conversion) rate|سعر (?:صرف|عمله|دولار|يورو)|معامل (?:عمله|صرف)',
    'سعر الصرف',
  ],

  // What a cell says of its whole row.
  calledOff: [
    'cancel\\S*|void(?:ed|s)?|annulled|nullified|deleted|~ملغ[اي]\\S*|~لاغيه?|اتلغ\\S*|غيت|~غاء\\S*|محذوف\\S*',
    'تم الإلغاء',
  ],
  returned: [
    'returns?|returned|refund\\S*|revers(?:al|ed)|credit (?:note|memo)|creditnote' +
      '|~مرتجع\\S*|~مردود\\S*|رجعت?|~ارجاع|~استرجاع|~استرداد|مستر[دج]\\S*|اشعار (?:دائن|خصم)',
    'مرتجع من العميل',
  ],
  /** A header above what only notes have. */
  ofNote: ['(?:original|credited|related) invoice|فاتوره اصليه|^(?:credit|دائن)$', 'رقم الفاتورة الأصلية'],
  partly: ['partial\\S*|partly|جزئ\\S*', 'partially_refunded'],
  unsold: ['draft|quot(?:e|ation)|estimate|proforma|rejected|مسود\\S*|مبدئي\\S*|مرفوض\\S*', 'Draft'],
  /** Stands beside sales in what an accounting program gives out. */
  otherDocument: [
    'debit (?:note|memo)|اشعار (?:مدين|اضافه)|عرض سعر|^م مبيعات$|^(?:payment|purchase.*|expense|سند .*|(?:فاتوره )?(?:شراء|مشتريات)|مصروف.*)$',
    'سند قبض',
  ],
  otherBook: [
    'purchas\\S*|expens\\S*|quotations|statement of account|account statement|مشتريات|مصروف\\S*|كشف حساب',
    'مشتريات ديسمبر',
  ],
  /** Without another word it changes nothing: "فاتورة مرتجع مبيعات". */
  beside: ['sales?|invoices?|order|by|customer|تم|فاتوره|مبيعات|من|عميل', 'Cancelled by customer'],
  /** The sale stands all the same. */
  stands: [
    '(?:not?|non|غير|لم|لا|بدون)(?: \\S+)? (?:cancel|void|return|refund|~ملغ|~غاء|~مرتجع|~مردود|~استر)\\S*|~بدلا?|instead|replac\\S*',
    'بدل فاتورة 5 الملغاة',
  ],
  /** A row below others, and not one of them. */
  sum: [
    '^(?:(?:grand |sub ?)?totals?|sum|(?:اجمالي|مجموع)(?: (?:عام|كلي|نهائي|فاتوره|فواتير|مبيعات|شامل ضريبه))?)$',
    'الإجمالي العام',
  ],
  sumOfGroup: ['^(?:total|اجمالي) .+|^.+ (?:total|اجمالي)$', 'INV-7 Total'],
  everybody: ['^(?:all|everyone|كل|كافه|جميع)(?: (?:customers|clients|~عملاء))?$', 'كل العملاء'],
  state: ['type|kind|status|state|نوع|طبيعه|حاله|موقف', 'Payment status'],
  /** A no below it takes the sale back. */
  valid: ['active|valid|ساريه?', 'Is active'],
  remark: ['notes?|remarks?|comments?|~ملاحظ\\S*', 'ملاحظات'],
  documentKind: [
    `^(?:${DOCUMENT} )?(?:type|kind)(?: of ${DOCUMENT})?$|^(?:نوع|طبيعه)(?: ${DOCUMENT})?$`,
    'نوع المستند',
  ],
  sale: [
    'inv|si|invoices?|sales?|cash|credit sale|visa|بيع|مبيعات|فاتوره|فواتير|نقدي|كاش|اجل|شبكه|فيزا|تقسيط',
    'بيع آجل',
  ],
  till: [
    'tills?|branch|store|shop|outlet|register|terminal|machine|pos|shift|فرع|محل|معرض|منفذ|كاشير|كاسه|ماكينه|ورديه|خزينه|نقطه بيع',
    'الفرع',
  ],
} as const satisfies Record<string, readonly [words: string, example: string]>;

export type Words = keyof typeof WORDS;

const PATTERNS = new Map(
  Object.entries(WORDS).map(([kind, [words]]) => {
    const all = words.replaceAll('~', '(?:[وبل]?(?:ال|ل)?)');
    return [kind, new RegExp(`(?<!\\S)(?:${all})(?!\\S)`)] as const;
  }),
);

/** The same text is mostly asked about several times. */
let last = { text: '', plain: '' };

/** Whether a header or cell speaks of any of these. */
export function says(text: string, ...kinds: readonly Words[]): boolean {
  if (text !== last.text) last = { text, plain: headerWords(text).join(' ') };
  const { plain } = last;
  return kinds.some((kind) => PATTERNS.get(kind)!.test(plain));
}
