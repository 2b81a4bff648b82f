import type { SapEntityType } from './form-summaries';

/** Which kind of taxpayer files an annual return, by the form's code and name: a company where they don't tell. */
export function detectEntityTypeFromAnnualMeta(...form: Parameters<typeof entityTypeOfForm>): SapEntityType {
  return entityTypeOfForm(...form) ?? 'corp_106';
}

export function entityTypeOfForm(
  formTypeId: string,
  formName: string,
  formId = '',
  keepsBooks = false,
): SapEntityType | undefined {
  const code = (formTypeId || formId).toUpperCase();
  const isNamed = (pattern: RegExp) => pattern.test(formName);
  if (isNamed(/105|١٠٥/) || /^[PI]TF5/.test(code)) return 'natural_105';
  if (isNamed(/101|١٠١/) || code === 'PTF1') return keepsBooks ? 'natural_105' : 'natural_101';
  if (isNamed(/102|١٠٢/) || code.startsWith('CTF2')) return 'corp_102';
  if (isNamed(/106|١٠٦|شركات\s*الأموال|الأشخاص\s*الاعتبارية/) || /^(CTF|CIT)/.test(code)) return 'corp_106';
  if (isNamed(/الأشخاص\s*الطبيعي|الدخل\s*الشخصي/) || code.startsWith('PTF')) return 'natural_101';
  return undefined;
}

/** The kind that a registration for income tax names; many are called "ضريبة الدخل" and no more. */
export function entityTypeOfRegistration(description: string): SapEntityType | undefined {
  if (/شركات|اعتباري|corporat|compan/i.test(description)) return 'corp_106';
  return /أشخاص|شخصي|طبيعي|personal|individual/i.test(description) ? 'natural_101' : undefined;
}
