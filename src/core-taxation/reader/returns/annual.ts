/*
 * Builds the summary of an annual return from its form data. The first row supplies the header
 * values and the amounts gathered in `known`; the rows are then read as schedules of Form 101 or,
 * when they hold none, by their fields' names. Both ways start from `known`, and the figures they
 * return are laid into the summary before the taxable income and the total are derived from them.
 */
import { r2 } from '../../../tax-engine/cents';
import { trimmed } from '../../../tax-engine/reading';
import { detectEntityTypeFromAnnualMeta } from '../../position/entity-type';
import type { SapAnnualSummary, SapEntityType } from '../../position/form-summaries';
import { parseSapCompactDate } from '../../position/values';
import { figuresByFieldNames } from './annual-by-names';
import { type AnnualFigures, NO_FIGURES } from './annual-figures';
import { amount, extractSapFormRows, firstFilled } from './form-rows';
import { figuresOfForm101, schedulesOf } from './form101';
import type { ReturnMeta } from './return-meta';

const FORM_CODES: Readonly<Record<SapEntityType, string>> = {
  natural_101: '101',
  natural_105: '105',
  corp_102: '102',
  corp_106: '106',
};

/** An annual income tax return (Forms 101, 102, 105 and 106); null for a form without rows. */
export function parseAnnualFormData(formData: unknown, meta: ReturnMeta = {}): SapAnnualSummary | null {
  const rows = extractSapFormRows(formData);
  const [first] = rows;
  if (!first) return null;
  const { fields } = first;
  // Each id stands in for the other. With only the type "CTF6" given, both become "CTF6"; with
  // neither given, both become "PTF1".
  const givenFormId = (first.formId || meta.formId || '').toUpperCase();
  const formTypeId = (meta.formTypeId || givenFormId || 'PTF1').toUpperCase();
  const formId = givenFormId || formTypeId;
  // Asked twice: first with true, to choose the form code, then with true only if that code came
  // out as "105".
  const typeOf = (keepsBooks: boolean) =>
    detectEntityTypeFromAnnualMeta(formTypeId, meta.formName ?? '', formId, keepsBooks);

  const known: AnnualFigures = {
    ...NO_FIGURES,
    solidarityContribution: amount(fields.A_079_SYM_CONTR, fields.A_061_CONT_VALUE),
    grossRevenue: amount(fields.A_101_SL_AN_B, fields.A_060_TOT_SALES_DUE, fields.A_049_SALES_DUE),
    smeTax: amount(fields.A_666_SME_AMOUNT),
  };
  // A single schedule item settles the form as 101, whatever the ids say, so the entity type is
  // consulted for the code only when there are no schedules.
  const schedules = schedulesOf(rows);
  const formCode = schedules ? '101' : FORM_CODES[typeOf(true)];
  const figures = schedules ? figuresOfForm101(schedules, known) : figuresByFieldNames(rows, known);
  const year = trimmed(firstFilled(fields.A_030_DEC_PERIOD_B, meta.periodKey, meta.periodId));
  // The year keeps the first four digits of the period. The total floors a negative payable at 0,
  // so that a credit doesn't eat into the solidarity contribution: -300 and 1250 make 1250.
  return {
    kind: 'annual',
    year: year.replace(/\D/g, '').slice(0, 4),
    bundleId: meta.bundleId ?? '',
    formTypeId,
    formId,
    formCode,
    detectedEntityType: typeOf(formCode === '105'),
    isAmended: trimmed(fields.A_002_TYPE_DECL_ORI) === '2',
    filingDate:
      parseSapCompactDate(firstFilled(fields.A_027_DATE_REVIEW, fields.A_103_DO_PY_B)) ||
      meta.receiptDate ||
      '',
    activity: trimmed(firstFilled(fields.A_007_TAX_ACT, fields.A_ACT_DESC)),
    taxOffice: trimmed(
      firstFilled(fields.A_024_VAT_AUTHORITY, fields.A_100_F01_TAX_OFFICE_B, fields.A_008_BAS_OFF),
    ),
    ...figures,
    taxableIncome: figures.netProfit,
    totalTaxAndSolidarity: r2(Math.max(figures.netPayable, 0) + figures.solidarityContribution),
    fetchedAt: Date.now(),
  };
}
