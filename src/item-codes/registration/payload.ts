import { buildEgsItemCode } from '../../documents/catalog/item-codes';
import { docField } from '../../portal/calls/answers';
import type { Fields } from '../../shared/records';

const OWN_CODE = /^EG-(?=[0-9]{9}-)/i;

/** The new item's code: given whole, as the part after the taxpayer's number, or left to the numbering. */
export function newItemCode(given: string, taxRin: string, nextNumber: () => number): string {
  if (!given) return buildEgsItemCode(taxRin, String(nextNumber()));
  return OWN_CODE.test(given) ? given.replace(OWN_CODE, 'EG-') : buildEgsItemCode(taxRin, given);
}

/** What is asked of the portal for an item of the ready chains, or of the owner's form. */
export function payloadOf(item: Fields, reuse: boolean) {
  const first = (...names: string[]) => docField(item, names).trim();
  const codeName = first('codeName', 'name_en');
  const codeNameAr = first('codeNameAr', 'name_ar');
  return {
    codeType: reuse && first('codeType').toUpperCase() !== 'EGS' ? 'GS1' : 'EGS',
    parentCode: first('parentCode'),
    codeName,
    codeNameAr,
    description: first('description', 'desc_en') || codeName,
    descriptionAr: first('descriptionAr', 'desc_ar') || codeNameAr,
    activeFrom: docField(item, ['activeFrom']) || new Date().toISOString(),
    comment: first('comment'),
  };
}
