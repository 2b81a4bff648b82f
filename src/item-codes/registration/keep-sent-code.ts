import { docField } from '../../portal/calls/answers';
import type { Fields } from '../../shared/records';
import { changeRecord } from '../../shared/storage';
import { changeItemMap } from '../item-map';
import { codeKey } from '../portal-code';
import { mergePortalCodeRequests } from '../requests/merge-requests';
import { KEY_CODE_REQUESTS, keptRequests, stateOf } from '../requests/records';

/** A code that the authority was asked for. */
export interface SentCode {
  itemCode: string;
  codeType: string;
  parentCode: string;
  name_ar: string;
  name_en: string;
  /** The use of a published code was asked for. */
  reuse: boolean;
}

/**
 * Keeps a code as soon as it is sent, so that it is followed and its invoices find it even when the next
 * one never goes out.
 */
export async function keepSentCode(code: SentCode, taxRin: string, item: Fields): Promise<void> {
  const { itemCode, codeType, parentCode, name_ar, name_en } = code;
  await changeRecord(KEY_CODE_REQUESTS, (held) => {
    const stored = stateOf(held, taxRin);
    const sent = { itemCode, codeNameAr: name_ar, codeName: name_en, parentCode, status: 'Submitted' };
    const requests = mergePortalCodeRequests(stored.requests, [sent], []).map((request) =>
      codeKey(request.itemCode) === codeKey(itemCode) ? { ...request, local: true } : request,
    );
    return { ...stored, taxRin, requests: keptRequests(requests), at: Date.now() };
  });
  const first = (...names: string[]) => docField(item, names).trim();
  await changeItemMap(() => [
    {
      external_code: first('external_code') || name_ar || itemCode,
      egs_code: itemCode,
      item_type: codeType,
      parent_code: parentCode,
      name_ar,
      name_en,
      unit_type: first('unit', 'unit_type') || 'EA',
      tax_type: first('tax_type') || 'T1',
      tax_subtype: first('tax_subtype') || 'V009',
      doc_kind: item.doc_kind === 'receipt' ? 'receipt' : 'invoice',
      portal_status: 'submitted',
      updated_at: new Date().toISOString(),
    },
  ]);
}
