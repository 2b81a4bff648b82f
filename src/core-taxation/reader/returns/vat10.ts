/*
 * Reads a VAT return whose header figures stand in the first row and whose sales and purchases
 * tables run over the rows. The table's total row is preferred for an amount, with the first row
 * behind it. Output and input VAT, schedule tax and earlier credit then give a balance, unless the
 * form states one, and its sign decides between payable and carried credit.
 */
import { r2 } from '../../../tax-engine/cents';
import { trimmed } from '../../../tax-engine/reading';
import type { SapVat10Summary } from '../../position/form-summaries';
import { parseSapPeriod } from '../../position/periods';
import { parseSapCompactDate, parseSapNumber } from '../../position/values';
import { amount, extractSapFormRows, type SapFormRow } from './form-rows';
import type { ReturnMeta } from './return-meta';

/**
 * Allows for the spellings of alef and final ya. Without the article the word must begin the
 * label; with it, it may stand anywhere.
 */
const TOTAL = /^[إاأ]جمال[يى]|ال[اإ]جمال[يى]/;
const EXPORTS = /صفر|تصدير|export/i;
const EXEMPT = /[إاأ]عفائ|معف[ىي]|exempt/i;

/** The VAT return (Form 10); null for a form without rows. */
export function parseVat10FormData(formData: unknown, meta: ReturnMeta = {}): SapVat10Summary | null {
  const rows = extractSapFormRows(formData);
  const [first] = rows;
  if (!first) return null;
  const { fields } = first;
  // A form without a total row is read from its first row.
  const sales = totalRow(rows, 'A_018_SAL_TAXRAT') ?? first;
  const purchases = totalRow(rows, 'A_032_INP_INPUTS') ?? first;
  /** The amount in a total row, else in the first row. */
  const ofTotal = ({ fields: total }: SapFormRow, code: string) => amount(total[code], fields[code]);

  const salesGoods = ofTotal(sales, 'A_020_SAL_GOODS');
  const salesServices = ofTotal(sales, 'A_022_SAL_SERV');
  // The summary's own figure comes first; the table's column and total row serve only where it is
  // not filled in.
  const outputVat = amount(fields.A_047_TSUM1_VAT, fields.A_030_SAL_VAT, sales.fields.A_026_SAL_PTAX);
  const inputVat = amount(
    fields.A_048_TSUM1_PUR,
    fields.A_046_INP_PTA,
    purchases.fields.A_040_INP_PTAX,
    fields.A_040_INP_PTAX,
  );
  const scheduleTaxDue = amount(fields.A_114_TSUM2_SUM_DUE, fields.A_110_TSUM2_SUM);
  // The credit may be written with a minus, "100-"; it is kept as 100 and subtracted below.
  const priorCredit = Math.abs(amount(fields.A_050_TSUM1_PRE_CR_BAL));
  // Without a positive figure among these the worked balance stays 0.
  const hasFigures = [outputVat, inputVat, priorCredit, scheduleTaxDue].some((figure) => figure > 0);
  const worked = hasFigures ? r2(outputVat + scheduleTaxDue - inputVat - priorCredit) : 0;
  // A stated balance wins, but a blank or 0 gives way to the worked one: 1000 + 0 - 400 - 100 =
  // 500.
  const netBalance = amount(fields.A_051_TSUM1_CDB) || worked;
  const periodId = meta.periodId || trimmed(fields.A_256_PER_KEY_NEW);
  const period = parseSapPeriod(periodId);
  // At most one of `netPayable` and `creditCarryForward` is above 0: a balance of -950.51 gives 0
  // to pay and 950.51 to carry forward. The sales total is goods plus services where no total was
  // read.
  return {
    kind: 'vat10',
    bundleId: meta.bundleId ?? '',
    formTypeId: meta.formTypeId || 'VTF1',
    formId: first.formId || meta.formId || 'VTF3',
    periodId,
    periodKey: meta.periodKey || period.canonicalKey,
    periodLabelAr: meta.periodLabelAr || (periodId && period.labelAr),
    filingDate: parseSapCompactDate(fields.A_160_SIG_DAT) || meta.receiptDate || '',
    taxOffice: trimmed(fields.A_008_BAS_OFF),
    economicClass: trimmed(fields.A_200_ECONOMIC_CLASS),
    salesInvoiceCount: Math.round(parseSapNumber(fields.A_132_DOC_TIN_NUM)),
    purchInvoiceCount: Math.round(parseSapNumber(fields.A_140_DOC_PUR_NUM)),
    salesGoods,
    salesServices,
    salesExports: salesNamed(rows, EXPORTS),
    salesExempt: salesNamed(rows, EXEMPT),
    salesTotal: ofTotal(sales, 'A_024_SAL_TOTVAL') || r2(salesGoods + salesServices),
    outputVat,
    scheduleTaxDue,
    purchDomestic: ofTotal(purchases, 'A_034_INP_DOM'),
    purchImports: ofTotal(purchases, 'A_036_INP_IMP'),
    purchAdjDed: ofTotal(purchases, 'A_231_INP_ADJ_DED'),
    purchTotal: ofTotal(purchases, 'A_038_INP_TOTVAL'),
    inputVat,
    periodDue: amount(fields.A_049_TSUM1_DUE),
    priorCredit,
    netBalance,
    netPayable: Math.max(netBalance, 0),
    creditCarryForward: Math.max(-netBalance, 0),
    fetchedAt: Date.now(),
  };
}

function totalRow(rows: readonly SapFormRow[], label: string): SapFormRow | undefined {
  // The last match is taken, since an earlier row can carry a total label too.
  return rows.findLast(({ fields }) => TOTAL.test(trimmed(fields[label])));
}

function salesNamed(rows: readonly SapFormRow[], words: RegExp): number {
  // Each matching row adds one amount, its total or else services or else goods, so that a total
  // and its parts aren't added together.
  return rows
    .filter(({ fields }) => words.test(trimmed(fields.A_018_SAL_TAXRAT)))
    .reduce(
      (sum, { fields }) =>
        r2(sum + amount(fields.A_024_SAL_TOTVAL, fields.A_022_SAL_SERV, fields.A_020_SAL_GOODS)),
      0,
    );
}
