import { TAX_NAMES, TAX_SUBTYPES } from '../../../documents/codes/taxes';

type Choice = readonly [value: string, text: string];

/** The subtypes of VAT that have a name of their own; the general rate comes first. */
const VAT: Readonly<Record<string, string>> = {
  V009: 'السعر العام 14%',
  V001: 'تصدير للخارج',
  V002: 'تصدير مناطق حرة',
  V003: 'سلعة معفاة',
  V004: 'خدمة معفاة',
  V005: 'إعفاءات اتفاقيات دولية',
  V006: 'إعفاءات دبلوماسية وقنصلية',
  V007: 'إعفاءات تسليح ودفاع',
  V008: 'إعفاءات أخرى',
  V010: 'سلع وخدمات 5%',
};

const named = (names: Readonly<Record<string, string>>) =>
  Object.entries(names).map(([code, name]): Choice => [code, `${code} — ${name}`]);

export const TAX_TYPE_CHOICES = named(TAX_NAMES);
const VAT_CHOICES = named(VAT);

export function subtypeChoices(taxType: string): readonly Choice[] {
  if (taxType === 'T1') return VAT_CHOICES;
  return (TAX_SUBTYPES[taxType] ?? ['V009']).map((code) => [code, code]);
}

export const SOURCE_CHOICES: readonly Choice[] = [
  ['odoo', 'Odoo'],
  ['woocommerce', 'WooCommerce'],
  ['excel', 'ملفات Excel / CSV'],
  ['api', 'API / Webhook'],
];

export const RULE_KIND_CHOICES: readonly Choice[] = [
  ['auto', 'تلقائي (شركات فاتورة · أفراد إيصال)'],
  ['invoice', 'فاتورة إلكترونية (B2B)'],
  ['receipt', 'إيصال إلكتروني (B2C)'],
];

/** A tax type and its subtype. */
export const RULE_TAX_CHOICES: readonly Choice[] = [
  ['T1:V009', 'ضريبة القيمة المضافة 14% (T1/V009)'],
  ['T1:V010', 'ضريبة القيمة المضافة 5% (T1/V010)'],
  ['T1:V001', 'تصدير 0% (T1/V001)'],
  ['T1:V004', 'خدمة معفاة (T1/V004)'],
  ['T1:V003', 'سلعة معفاة (T1/V003)'],
];

export const DOC_KIND_CHOICES: readonly (readonly ['invoice' | 'receipt' | 'auto', string, string])[] = [
  ['invoice', 'فاتورة إلكترونية (B2B)', 'فاتورة إلكترونية (B2B)'],
  ['receipt', 'إيصال إلكتروني (B2C)', 'إيصال إلكتروني (B2C)'],
  ['auto', 'تلقائي ذكي (شركات فاتورة · أفراد إيصال)', 'تلقائي ذكي (شركات + أفراد)'],
];
