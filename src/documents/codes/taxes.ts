import { codeList, isCodeOf } from './code-list';

/** The subtypes that each tax type may carry. */
export const TAX_SUBTYPES: Readonly<Record<string, readonly string[]>> = {
  T1: codeList('V001 V002 V003 V004 V005 V006 V007 V008 V009 V010'),
  T2: codeList('Tbl01'),
  T3: codeList('Tbl02'),
  T4: codeList('W001 W002 W003 W004 W005 W006 W007 W008 W009 W010 W011 W012 W013 W014 W015 W016'),
  T5: codeList('ST01'),
  T6: codeList('ST02'),
  T7: codeList('Ent01 Ent02'),
  T8: codeList('RD01 RD02'),
  T9: codeList('SC01 SC02'),
  T10: codeList('Mn01 Mn02'),
  T11: codeList('MI01 MI02'),
  T12: codeList('OF01 OF02'),
  T13: codeList('ST03'),
  T14: codeList('ST04'),
  T15: codeList('Ent03 Ent04'),
  T16: codeList('RD03 RD04'),
  T17: codeList('SC03 SC04'),
  T18: codeList('Mn03 Mn04'),
  T19: codeList('MI03 MI04'),
  T20: codeList('OF03 OF04'),
};

/** What the owner reads for a tax type. */
export const TAX_NAMES: Readonly<Record<string, string>> = {
  T1: 'ضريبة القيمة المضافة',
  T2: 'ضريبة الجدول (نسبية)',
  T3: 'ضريبة الجدول (القطعية)',
  T4: 'الخصم تحت حساب الضريبة',
  T5: 'ضريبة الدمغة (نسبية)',
  T6: 'ضريبة الدمغة (قطعية)',
  T7: 'ضريبة الملاهي',
  T8: 'رسم تنمية الموارد',
  T9: 'رسم خدمة',
  T10: 'رسم محلية',
  T11: 'رسم تأمين صحي',
  T12: 'رسوم أخرى',
  T13: 'دمغة نسبية غير خاضعة',
  T14: 'دمغة قطعية غير خاضعة',
  T15: 'ملاهي غير خاضعة',
  T16: 'تنمية موارد غير خاضعة',
  T17: 'رسم خدمة غير خاضع',
  T18: 'محليات غير خاضعة',
  T19: 'تأمين صحي غير خاضع',
  T20: 'رسوم أخرى غير خاضعة',
};

/** Taxes given as an amount; their rate is 0. */
export const FIXED_AMOUNT_TAXES: readonly string[] = codeList('T3 T6');
export const FIXED_AMOUNT_SUBTYPES: readonly string[] = codeList(
  'Tbl02 ST02 ST04 Ent02 Ent04 RD02 RD04 SC02 SC04 Mn02 Mn04 MI02 MI04 OF02 OF04',
);

/** Fees that enter the base of the taxes T2 and T1. */
export const TAXABLE_FEES: readonly string[] = codeList('T5 T6 T7 T8 T9 T10 T11 T12');
/** Fees that do not. */
export const NON_TAXABLE: readonly string[] = codeList('T13 T14 T15 T16 T17 T18 T19 T20');

export function isValidTaxSubtype(taxType: unknown, subType: unknown): boolean {
  if (typeof taxType !== 'string' || !Object.hasOwn(TAX_SUBTYPES, taxType)) return false;
  return isCodeOf(TAX_SUBTYPES[taxType]!, subType);
}

/** A subtype as the authority spells it: the books write all codes in capitals. */
export function spelledSubtype(taxType: string, subType: string): string {
  const written = subType.toLowerCase();
  return TAX_SUBTYPES[taxType]?.find((known) => known.toLowerCase() === written) ?? subType;
}
