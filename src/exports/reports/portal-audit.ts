/*
 * Lays a stored snapshot of the portal out as seven sheets for reading. The snapshot has no fixed
 * type, so rowsOf passes each list through listOf and each entry through fieldsOf before a row
 * function picks its fields by name. Those functions turn them into cleaned text, rounded amounts
 * or, through wordFor, Arabic words for states. Each list of titles belongs to the row function
 * below it and matches it by position; the two kinds of return share one list.
 */
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { numeric, r2 } from '../../tax-engine/cents';
import { firstText } from '../document/reading';
import { sanitizeSapText } from '../upload-sheets/texts';
import { buildCustomWorkbook, type SheetSpec } from '../workbook/custom-workbook';

type Row = (string | number)[];

/** The company's position on the core-taxation portal, from the stored snapshot of its reader. */
export function buildSapAuditWorkbook(snapshot?: object | null): Uint8Array<ArrayBuffer> {
  // Calibration and paymentLedger hold lists one level deeper and are opened separately; the other
  // lists lie directly on the snapshot.
  const { calibration, paymentLedger, ...stored } = fieldsOf(snapshot);
  const { annualHistory, vatHistory } = fieldsOf(calibration);
  return buildCustomWorkbook([
    sheet('الأوعية-الضريبية', LIABILITY_TITLES, rowsOf(stored.taxLiabilities, liabilityRow)),
    sheet(
      'إقرارات-السنين-السابقة',
      RETURN_TITLES,
      [...rowsOf(annualHistory, annualReturnRow), ...rowsOf(vatHistory, vatReturnRow)],
      [4, 5, 6, 7],
    ),
    sheet(
      'المدفوعات-الفعلية',
      PAYMENT_TITLES,
      rowsOf(fieldsOf(paymentLedger).actualPayments, paymentRow),
      [3, 4],
    ),
    sheet('مصفوفة-الفترات', PERIOD_TITLES, rowsOf(stored.periodMatrix, periodRow)),
    sheet('سجل-نماذج-ساب', BUNDLE_TITLES, rowsOf(stored.bundles, bundleRow)),
    sheet('التنبيهات-والإخطارات', ALERT_TITLES, rowsOf(stored.alerts, alertRow)),
    sheet('الأرصدة-الضريبية', ACCOUNT_TITLES, rowsOf(stored.contractAccounts, accountRow), [1, 2, 3, 4]),
  ]);
}

/**
 * The numeric columns count from zero over the titles, so [3, 4] in the payments means the amount
 * and what remains of it.
 */
function sheet(name: string, titles: string[], rows: Row[], numericCols: number[] = []): SheetSpec {
  return { name, rows: [titles, ...rows], numericCols };
}

function rowsOf(list: unknown, row: (entry: Fields) => Row): Row[] {
  return listOf(list).map((entry) => row(fieldsOf(entry)));
}

/**
 * Looks only at the map's own keys, so a state called "constructor" gets the fallback and not an
 * inherited member. An unlisted state such as "in_progress" gets the fallback as well.
 */
function wordFor(state: unknown, words: Record<string, string>, otherwise: string): string {
  const key = asText(state);
  return Object.hasOwn(words, key) ? words[key]! : otherwise;
}

const LIABILITY_TITLES = ['الوعاء الضريبي', 'الحالة على ساب', 'تاريخ بدء الالتزام', 'تاريخ نهاية الالتزام'];

/**
 * The status follows isEnded alone and the last cell follows endDate alone. Without an end date
 * the liability reads as continuing.
 */
function liabilityRow(liability: Fields): Row {
  return [
    sanitizeSapText(liability.description, 80),
    liability.isEnded ? 'مُنتهي ومُقفَل' : 'ساري ومُفعّل',
    asText(liability.startDate),
    firstText(liability.endDate, 'مستمر'),
  ];
}

/**
 * Income tax and VAT returns stand under the same titles, so most titles with a slash name one
 * meaning for each. Both row functions must keep the same ten cells, with the amounts at positions
 * 4 to 7.
 */
const RETURN_TITLES = [
  'النوع',
  'الفترة / السنة',
  'النموذج',
  'طريقة المحاسبة / التفاصيل',
  'الإيرادات / المبيعات',
  'صافي الربح / المدخلات',
  'الضريبة المستحقة',
  'المساهمة التكافلية / الرصيد الدائن',
  'تاريخ التقديم',
  'رقم حزمة ساب',
];

function annualReturnRow(filed: Fields): Row {
  // Built for each return because the first text contains that return's own rate: 25 gives "نسبة
  // مجمل ربح 25% (بند 307)". A method outside the map reads as regular accounts.
  const methods = {
    gross_margin_307: `نسبة مجمل ربح ${numeric(filed.grossProfitRatePct)}% (بند 307)`,
    prof_10pct_510: 'مهن حرة (خصم 10%)',
  };
  return [
    'إقرار سنوي (دخل)',
    asText(filed.year),
    `نموذج ${firstText(filed.formCode, filed.formTypeId)}`,
    wordFor(filed.profitMethod, methods, 'حسابات منتظمة'),
    ...[filed.grossRevenue, filed.netProfit, filed.netPayable, filed.solidarityContribution].map(r2),
    ...filingOf(filed),
  ];
}

/**
 * The fourth cell spells the calculation out, as in 1400 − 600 − 0, without working out its
 * result. The tax due is read from netPayable, so the two can differ if the snapshot does.
 */
function vatReturnRow(filed: Fields): Row {
  const { outputVat, inputVat, priorCredit } = filed;
  return [
    'نموذج 10 (ق.م.ض)',
    asText(filed.periodKey),
    firstText(filed.formId, 'VTF3'),
    `مخرجات ${r2(outputVat)} − مدخلات ${r2(inputVat)} − دائن سابق ${r2(priorCredit)}`,
    ...[filed.salesTotal, filed.purchTotal, filed.netPayable, filed.creditCarryForward].map(r2),
    ...filingOf(filed),
  ];
}

/**
 * Supplies the last two cells of both kinds of return. The date of receipt is preferred, and the
 * filing date stands in when it is missing.
 */
function filingOf({ receiptDate, filingDate, bundleId }: Fields): string[] {
  return [firstText(receiptDate, filingDate), asText(bundleId)];
}

const PAYMENT_TITLES = [
  'التاريخ',
  'الوعاء الضريبي',
  'النوع',
  'المبلغ (ج.م)',
  'المتبقي',
  'رقم المستند في ساب',
];

/**
 * The third cell is the same for each row, since the rows come from the ledger's actualPayments
 * alone.
 */
function paymentRow(payment: Fields): Row {
  return [
    asText(payment.invoiceDate),
    sanitizeSapText(payment.contractAccountDesc, 60),
    'سداد نقدي فعلي ✓',
    r2(payment.absAmount),
    r2(payment.amountRemaining),
    asText(payment.invoiceId),
  ];
}

const PERIOD_TITLES = [
  'نوع الإقرار',
  'الكود',
  'الفترة',
  'الحالة',
  'الاستحقاق',
  'تاريخ التقديم',
  'رقم حزمة ساب',
  'الوصف',
];
const PERIOD_STATES = { filed: 'مغلق ومقدَّم ✓', draft: 'مسودة مفتوحة', overdue: 'متأخر وغير مقدَّم' };

/**
 * The Arabic label of a period is preferred, with the portal's key as the fallback. A state
 * outside PERIOD_STATES reads as open.
 */
function periodRow(period: Fields): Row {
  return [
    sanitizeSapText(firstText(period.shortLabelAr, period.formName), 80),
    asText(period.formTypeId),
    firstText(period.periodLabelAr, period.periodKey),
    wordFor(period.state, PERIOD_STATES, 'مفتوح'),
    asText(period.dueDate),
    asText(period.receiptDate),
    asText(period.bundleId),
    sanitizeSapText(period.statusText, 100),
  ];
}

const BUNDLE_TITLES = [
  'رقم الحزمة',
  'نوع النموذج',
  'الاسم',
  'الفترة',
  'تاريخ التقديم/التسجيل',
  'الحالة',
  'حالة ساب',
];

/**
 * isFiled is decided first, so statusState matters only for a bundle that is not filed.
 */
function bundleRow(bundle: Fields): Row {
  return [
    asText(bundle.bundleId),
    asText(bundle.formTypeId),
    sanitizeSapText(bundle.formName, 80),
    firstText(bundle.periodLabelAr, bundle.periodId),
    asText(bundle.effectiveDate),
    bundle.isFiled ? 'مقدَّم ✓' : wordFor(bundle.statusState, { draft: 'مسودة', rejected: 'مرفوض' }, 'مفتوح'),
    sanitizeSapText(bundle.statusLabelAr, 80),
  ];
}

const ALERT_TITLES = ['الأولوية', 'المصدر', 'التاريخ', 'العنوان', 'التفاصيل', 'المرجع'];

/**
 * A missing severity and an unlisted one both read as plain information, so the sheet doesn't tell
 * them apart.
 */
function alertRow(alert: Fields): Row {
  return [
    wordFor(alert.severity, { critical: 'عاجل جداً', high: 'مرتفع', medium: 'متوسط' }, 'معلومة'),
    sanitizeSapText(alert.sourceLabelAr, 40),
    asText(alert.date),
    sanitizeSapText(alert.title, 120),
    sanitizeSapText(alert.message, 240),
    asText(alert.referenceId),
  ];
}

const ACCOUNT_TITLES = [
  'الحساب الضريبي',
  'الرصيد الحالي',
  'مدين مفتوح',
  'دائن مفتوح',
  'مستحق للتحصيل',
  'العملة',
];

function accountRow(account: Fields): Row {
  const { currentBalance, openDebits, openCredits, openCollectable } = account;
  // An unknown balance puts a text in all four amount cells, since a 0 there would read as an
  // account with nothing owed. When the balance is known, a missing amount does show as 0.
  return [
    sanitizeSapText(firstText(account.description, account.contractAccountId), 80),
    ...[currentBalance, openDebits, openCredits, openCollectable].map((amount) =>
      account.isBalanceUnknown ? 'لم تُقرأ' : r2(amount),
    ),
    firstText(account.currency, 'EGP'),
  ];
}
