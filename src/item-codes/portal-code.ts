import { docField } from '../portal/calls/answers';
import { fieldsOf } from '../shared/records';

/** An item code that the taxpayer has registered on the tax portal. What the portal left out is an empty text. */
export interface PortalCode {
  code: string;
  /** "EGS" for the taxpayer's own, "GS1" for one of the worldwide classification. */
  type: string;
  name_en: string;
  name_ar: string;
  desc_en: string;
  desc_ar: string;
  parent_code: string;
  parent_name_en: string;
  parent_name_ar: string;
  parent_level: string;
  /** Null: the portal did not say. */
  active: boolean | null;
  active_to: string;
  status: string;
}

/** An entry of the taxpayer's codes or of his requests, which name the same things differently. */
export function normalizePortalCode(entry: unknown): PortalCode {
  const fields = fieldsOf(entry);
  const first = (...names: string[]) => docField(fields, names);
  const code = first('codeLookupValue', 'itemCode').trim();
  return {
    code,
    type: first('codeTypeNamePrimaryLang', 'codeTypeName') || (/^EG-/i.test(code) ? 'EGS' : ''),
    name_en: first('codeNamePrimaryLang', 'codeName'),
    name_ar: first('codeNameSecondaryLang', 'codeNameAr'),
    desc_en: first('codeDescriptionPrimaryLang', 'descriptionPrimaryLang', 'description'),
    desc_ar: first('codeDescriptionSecondaryLang', 'descriptionSecondaryLang', 'descriptionAr'),
    parent_code: first('parentCodeLookupValue', 'parentItemCode'),
    parent_name_en: first('parentCodeNamePrimaryLang'),
    parent_name_ar: first('parentCodeNameSecondaryLang'),
    parent_level: first('parentLevelName'),
    active: typeof fields.active === 'boolean' ? fields.active : null,
    active_to: first('activeTo'),
    status: first('status'),
  };
}

/** Codes are the same whatever their letter case. */
export function codeKey(code: string): string {
  return code.trim().toLowerCase();
}

/** The first of each code, in order; entries without a code are dropped. */
export function eachCodeOnce<C extends { code: string }>(codes: readonly C[]): C[] {
  const first = new Map<string, C>();
  for (const entry of codes) {
    const key = codeKey(entry.code);
    if (key && !first.has(key)) first.set(key, entry);
  }
  return [...first.values()];
}
