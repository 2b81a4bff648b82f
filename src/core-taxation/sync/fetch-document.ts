/*
 * Fetches a single document through the reader in the portal's tab and hands back its answer
 * unchanged. Permission comes first, then a logged-in tab, then the reader's script, since each
 * step needs the one before it. It does not go through asOnlyJob, so it neither waits for a whole
 * reading nor blocks one.
 */
import { ensureLoggedInSapTab } from '../../logins/sap-tab';
import type { Incoming, ReplyOf } from '../../shared/messages';
import { asText, failureText } from '../../shared/text';
import type { DocumentRequest } from '../reader/single-document';
import { callReader, loadReader } from './in-tab';
import { hasSapPermission } from './portal-access';

/** Reads one return or letter for the owner. It may run beside a whole reading. */
export async function runSapFetchDoc(request: Incoming<'sap-fetch-doc'>): Promise<ReplyOf<'sap-fetch-doc'>> {
  if (!(await hasSapPermission())) return { ok: false, error: 'SAP_PERMISSION_REQUIRED' };
  const tab = await ensureLoggedInSapTab();
  if (!tab.ok) return { ok: false, error: tab.error, detail: tab.detail ?? '' };
  const text = (field: keyof DocumentRequest) => asText(request[field]).trim();
  try {
    await loadReader(tab.tabId);
    // The await matters: without it a rejected call would pass by the catch below and reach the
    // caller as an exception.
    return await callReader(tab.tabId, 'fetchSingleFormDetail', {
      bundleId: text('bundleId'),
      kind: (text('kind') || 'form_detail') as DocumentRequest['kind'],
      formTypeId: text('formTypeId'),
      periodId: text('periodId'),
      formName: text('formName'),
      statusText: text('statusText'),
      receiptDate: text('receiptDate'),
      accountId: text('accountId'),
      erpServiceUrl: text('erpServiceUrl'),
      zgwServiceUrl: text('zgwServiceUrl'),
    });
  } catch (failure) {
    return { ok: false, error: failureText(failure) };
  }
}
