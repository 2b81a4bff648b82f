import { docField } from '../../portal/calls/answers';
import type { Fields } from '../../shared/records';
import { changeRecord } from '../../shared/storage';
import { changeItemMap, type ItemMapEntry } from '../item-map';
import { entryOf, isUsable } from '../line-codes';
import { codeKey } from '../portal-code';
import { mergePortalCodeRequests, normalizeCodeRequestStatus } from '../requests/merge-requests';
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
  const names = { item_type: codeType, parent_code: parentCode, name_ar, name_en };
  const link = {
    ...linkOf(item, name_ar || itemCode, itemCode),
    ...names,
    portal_status: 'submitted' as const,
  };
  await changeItemMap((map) => {
    const held = entryOf(map, link.external_code);
    // Invoices go on with the code that they have.
    const works = held && isUsable(held) && codeKey(held.egs_code) !== codeKey(itemCode);
    return [works ? { ...held, requested: link } : link];
  });
}

/** The portal has a code for this product already: its invoices wait for that one, not for a new one. */
export async function linkKnownCode(itemCode: string, status: string, item: Fields): Promise<void> {
  const isApproved = normalizeCodeRequestStatus(status) === 'Approved';
  const link = linkOf(item, '', itemCode);
  await changeItemMap((map) =>
    !link.external_code || (entryOf(map, link.external_code)?.portal_status ?? 'rejected') !== 'rejected'
      ? []
      : [{ ...link, portal_status: isApproved ? 'approved' : 'submitted' }],
  );
}

function linkOf(item: Fields, fallback: string, egs_code: string): ItemMapEntry {
  const first = (...names: string[]) => docField(item, names).trim();
  return {
    external_code: first('external_code') || fallback,
    egs_code,
    unit_type: first('unit', 'unit_type') || 'EA',
    tax_type: first('tax_type') || 'T1',
    tax_subtype: first('tax_subtype') || 'V009',
    doc_kind: item.doc_kind === 'receipt' ? 'receipt' : 'invoice',
    updated_at: new Date().toISOString(),
  };
}
