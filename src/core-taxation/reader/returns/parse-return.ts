import { fieldsOf, textOf } from '../../../shared/records';
import type { SapParsedSummary } from '../../position/form-summaries';
import { parseAnnualFormData } from './annual';
import { parseGenericTaxFormData } from './generic';
import type { ReturnMeta } from './return-meta';
import { parseVat10FormData } from './vat10';

/** The form's data in the portal's answer; empty when there are none. */
export function formDataOf(answer: unknown): string {
  const { FormData, GetFormData } = fieldsOf(answer);
  return textOf(FormData) || textOf(fieldsOf(GetFormData).FormData);
}

/** The figures of a return of any kind; null for what is no return, or has no data. */
export function parseReturn(
  formData: string,
  meta: ReturnMeta & { category: string; isTaxReturn: boolean },
): SapParsedSummary | null {
  // "[]" and the like hold nothing.
  if (formData.length < 4) return null;
  if (meta.category === 'vat10') return parseVat10FormData(formData, meta);
  if (meta.category === 'annual') return parseAnnualFormData(formData, meta);
  return meta.isTaxReturn ? parseGenericTaxFormData(formData, meta) : null;
}
