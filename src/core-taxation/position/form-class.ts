/*
 * Sorts a row of the portal into a kind of form by its code, Arabic description, revenue type and
 * process. The checks run in a fixed order and the first that fits decides: registration, then the
 * table of known returns, then payment, then a fallback that looks at the period. In every outcome
 * `isTaxReturn` and `subKind` agree. A return's category is also its key prefix, so keys built
 * from either one match.
 */
import type { Fields } from '../../shared/records';
import { cut } from '../../shared/text';
import { trimmed } from '../../tax-engine/reading';
import type { SapPeriod } from './periods';

/** What kind of form the portal speaks of. */
export interface SapFormClass {
  /** `vat10`, `annual`, `wht41`, `payroll_m`, `payroll_q`, `payroll_a`, `registration`, `payment`, `other` or `sap_…`. */
  category: string;
  subKind: 'tax_return' | 'certificate_validity' | 'admin_reminder' | 'registration' | 'payment' | 'other';
  /** Begins the key of its filings. */
  quorvaKeyPrefix: string;
  /**
   * For a form outside the table this is the period's granularity; without a period it is
   * `one_time`.
   */
  cadence: SapPeriod['granularity'];
  isTaxReturn: boolean;
  code: string;
  /**
   * The portal's own description, cut to 300 characters, or a fixed name when the row has none.
   */
  labelAr: string;
  shortLabelAr: string;
}

/**
 * Tested before the returns, so a certificate whose text also names a tax isn't taken for that
 * tax's return. `[إا]` accepts both spellings of the first letter.
 */
const REGISTRATION =
  /البطاقة الضريبية|شهادة تسجيل|إلغاء تسجيل|تعديل بيانات التسجيل|تجديد التسجيل|تذكير\s*[إا]ستلام/;
const VALIDITY = /سارية\s*حتى|صلاحية|valid\s*until/i;
const TO_COLLECT = /تذكير\s*[إا]ستلام|[إا]ستلام\s*(البطاقة|شهادة)/;

/** Far more than a form's name takes; the patterns below are slow with a very long text. */
const LONGEST_TEXT = 300;

interface Return extends Pick<SapFormClass, 'category' | 'cadence' | 'code' | 'labelAr' | 'shortLabelAr'> {
  /**
   * Matched against the upper-cased code, so the patterns need no `i` flag. An empty code fits
   * none of them.
   */
  codes: RegExp;
  /**
   * Digits are accepted in Western and Arabic form. Where a pattern has `.*`, the `s` flag lets it
   * run across line breaks.
   */
  texts: RegExp;
}

/** The returns that have rules of their own; the first that fits counts. */
const RETURNS: readonly Return[] = [
  {
    category: 'annual',
    cadence: 'annual',
    codes: /^(PTF|CTF|ITF)/,
    texts: /نموذج\s*(10[1256]|١٠[١٢٥٦])|ضريبة\s*الدخل|إقرار.*الدخل|شركات\s*الأموال/s,
    code: 'INCOME',
    labelAr: 'إقرار ضريبة الدخل السنوي',
    shortLabelAr: 'الإقرار السنوي (دخل)',
  },
  {
    category: 'vat10',
    cadence: 'monthly',
    codes: /^VTF/,
    texts: /نموذج\s*[1١][0٠](?![0-9٠-٩])|القيمة المضافة|ق\.\s*م/,
    code: 'VTF1',
    labelAr: 'نموذج 10 (ضريبة القيمة المضافة)',
    shortLabelAr: 'نموذج 10 (ق.م.ض)',
  },
  {
    category: 'wht41',
    cadence: 'quarterly',
    codes: /^WH/,
    texts: /نموذج\s*(رقم\s*)?\(?[4٤][1١]|خصم\s*و(ال)?تحصيل/,
    code: 'WH03',
    labelAr: 'نموذج 41 (خصم تحت حساب الضريبة)',
    shortLabelAr: 'نموذج 41',
  },
  {
    category: 'payroll_m',
    cadence: 'monthly',
    codes: /^PYM1$/,
    texts: /السداد\s*الشهر[يى].*مرتبات|ضريبة\s*المرتبات.*شهر/s,
    code: 'PYM1',
    labelAr: 'نموذج السداد الشهري — ضريبة المرتبات',
    shortLabelAr: 'مرتبات شهري (PYM1)',
  },
  {
    category: 'payroll_q',
    cadence: 'quarterly',
    codes: /^PY04$/,
    texts: /نموذج\s*(رقم\s*)?(\([4٤]\)|[4٤])\s*مرتبات/,
    code: 'PY04',
    labelAr: 'نموذج 4 (مرتبات ربع سنوي)',
    shortLabelAr: 'نموذج 4 مرتبات',
  },
  {
    category: 'payroll_a',
    cadence: 'annual',
    codes: /^PYA6$/,
    texts: /نموذج\s*[6٦]\s*تسويات|تسوية.*سنوية.*مرتبات/s,
    code: 'PYA6',
    labelAr: 'نموذج 6 (تسوية المرتبات السنوية)',
    shortLabelAr: 'نموذج 6 تسويات',
  },
];

/** Classifies a row of the portal's returns or obligations. */
export function classifySapForm(row: Fields, period?: SapPeriod | null): SapFormClass {
  // `Fbtype` counts only when `FormBundleTypeID` is empty. With both empty the code is '', and
  // each branch below puts in its own default.
  const code = (trimmed(row.FormBundleTypeID) || trimmed(row.Fbtype)).toUpperCase();
  const description = cut(trimmed(row.FormBundleTypeDescription) || trimmed(row.DescForm), LONGEST_TEXT);
  const revenueType = trimmed(row.RevenueType).toUpperCase();
  const process = trimmed(row.FormProcess).toUpperCase();

  if (process === 'TAX_REGISTRATION' || code.startsWith('ZR') || REGISTRATION.test(description))
    return registration(code, description);

  // One fitting test is enough, so a description that fits an earlier entry wins over a code that
  // fits a later one. "نموذج 101" is income tax: VAT's pattern refuses a 10 that is followed by
  // another digit. Revenue type VT01 makes a row VAT even if its code and text say nothing.
  const found = RETURNS.find(
    ({ category, codes, texts }) =>
      codes.test(code) || texts.test(description) || (category === 'vat10' && revenueType === 'VT01'),
  );
  if (found)
    return {
      category: found.category,
      subKind: 'tax_return',
      quorvaKeyPrefix: found.category,
      cadence:
        found.category === 'vat10' && period?.granularity === 'quarterly' ? 'quarterly' : found.cadence,
      isTaxReturn: true,
      code: code || found.code,
      labelAr: description || found.labelAr,
      shortLabelAr: found.shortLabelAr,
    };

  if (code === 'TPP1' || /شاشة\s*سداد|سداد\s*الممول/.test(description))
    return {
      category: 'payment',
      subKind: 'payment',
      quorvaKeyPrefix: `pay_${code.toLowerCase() || 'tpp'}`,
      cadence: 'one_time',
      isTaxReturn: false,
      code: code || 'TPP1',
      labelAr: description || 'سداد الممول',
      shortLabelAr: 'سداد ضريبي',
    };

  const cadence = period?.granularity ?? 'one_time';
  const words = [code, description, revenueType, trimmed(row.RevenueTypeDescription)].join(' ');
  // A period that recurs is enough to make an unknown form a return, unless تسجيل occurs in its
  // words; the process TAX_RETURN overrides both. Code ABC1 with a monthly period gets the
  // category `sap_abc1`; without a period or that process it is `other`, though its prefix stays
  // `sap_abc1`.
  const isTaxReturn = process === 'TAX_RETURN' || (cadence !== 'one_time' && !words.includes('تسجيل'));
  const quorvaKeyPrefix = `sap_${code.toLowerCase() || 'form'}`;
  return {
    category: isTaxReturn ? quorvaKeyPrefix : 'other',
    subKind: isTaxReturn ? 'tax_return' : 'other',
    quorvaKeyPrefix,
    cadence,
    isTaxReturn,
    code: code || 'OTHER',
    labelAr: description || code || 'نموذج ضريبي',
    shortLabelAr: description.slice(0, 26) || code || 'نموذج',
  };
}

/** Tax cards, certificates and notices to collect them: never returns. */
function registration(code: string, description: string): SapFormClass {
  // Validity is asked first: a notice that names both an expiry and a collection is kept as a
  // certificate, whose date matters to its reminder.
  const subKind = VALIDITY.test(description)
    ? 'certificate_validity'
    : TO_COLLECT.test(description)
      ? 'admin_reminder'
      : 'registration';
  const shortLabels = {
    certificate_validity: 'صلاحية شهادة',
    admin_reminder: 'تذكير إداري',
    registration: 'تسجيل / شهادات',
  };
  return {
    category: 'registration',
    subKind,
    quorvaKeyPrefix: `reg_${code.toLowerCase() || 'sap'}`,
    cadence: 'one_time',
    isTaxReturn: false,
    code: code || 'REG',
    labelAr: description || 'التسجيل والبطاقة الضريبية',
    shortLabelAr: shortLabels[subKind],
  };
}
