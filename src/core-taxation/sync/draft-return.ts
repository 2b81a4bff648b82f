import { ensureLoggedInSapTab } from '../../logins/sap-tab';
import type { Incoming, ReplyOf } from '../../shared/messages';
import { quietly } from '../../shared/quietly';
import { listOf } from '../../shared/records';
import { SAP_FORM_URL } from '../../shared/settings';
import { sessionArea, storageRemove, storageSet } from '../../shared/storage';
import { loadTab, waitForTabComplete } from '../../shared/tabs';
import { asText, failureText } from '../../shared/text';
import type { DraftEntered, DraftOrder } from '../filler/outcome';
import { type DraftStep, KEY_SAP_DRAFT_STEP } from '../records';
import { callFiller, loadFiller } from './in-tab';
import { hasSapPermission } from './portal-access';
import { positionRecord } from './store-position';

type Request = Incoming<'sap-draft-execute'>;
type Reply = ReplyOf<'sap-draft-execute'>;

const FORBIDDEN_SAP_RE = /^(f5|submit|تقديم|مركز\s*الرسائل)$/i;
const TAB_WAIT_MS = 18_000;

let isRunning = false;

/** Enters a period's rows into the VAT return that is open at the portal, and saves it as a draft. Never submits. */
export async function runSapDraftExecute(request: Request): Promise<Reply> {
  if (request.submit === true || FORBIDDEN_SAP_RE.test(asText(request.actionLabel).trim()))
    return { ok: false, error: 'FORBIDDEN_SUBMIT_ACTION' };
  if (isRunning) return { ok: false, error: 'SAP_DRAFT_ALREADY_RUNNING' };
  isRunning = true;
  try {
    if (!(await hasSapPermission())) return { ok: false, error: 'SAP_PERMISSION_REQUIRED' };
    const tab = await formTab();
    return tab.ok ? await draftIn(tab.tabId, request) : tab;
  } finally {
    isRunning = false;
    const session = sessionArea();
    if (session) await storageRemove(session, [KEY_SAP_DRAFT_STEP]);
  }
}

/** A tab that is open stays on the screen that the owner left it on. */
async function formTab() {
  const found = await ensureLoggedInSapTab({ targetUrl: SAP_FORM_URL, openWithoutAutoLogin: true });
  if (!found.ok) return { ...found, detail: found.detail ?? '' };
  await waitForTabComplete(found.tabId, TAB_WAIT_MS);
  // A login leads to the application's first screen.
  if (found.autoLoggedIn) await loadTab(found.tabId, SAP_FORM_URL);
  return found;
}

async function draftIn(tabId: number, request: Request): Promise<Reply> {
  try {
    await loadFiller(tabId);
  } catch (failure) {
    return { ok: false, tabId, error: 'SAP_INJECT_FAILED', detail: failureText(failure) };
  }
  const taxRin = asText(request.taxRin);
  const position = await positionRecord(taxRin).read();
  let entered: DraftEntered | null = null;
  try {
    const order: DraftOrder = {
      taxRin,
      accountId: position?.taxpayer.accountId ?? '',
      salesRows: listOf(request.salesRows),
      purchaseRows: listOf(request.purchaseRows),
      period: asText(request.monthKey),
    };
    entered = await during('entering', () => callFiller(tabId, 'enterDraft', order));
    const result = { ...entered, draftSave: null };
    if (!entered.ok)
      return { ok: false, tabId, result, error: entered.error ?? entered.reason ?? 'SAP_EXECUTION_FAILED' };
    if (request.saveDraft === false) return { ok: true, tabId, result };

    const { expected, salesResult, purchasesResult } = entered;
    const watchMs = Math.max(salesResult?.slowestMs ?? 0, purchasesResult?.slowestMs ?? 0);
    const draftSave = await during('saving', () => callFiller(tabId, 'saveChecked', { expected, watchMs }));
    return draftSave.saved
      ? { ok: true, tabId, result: { ...entered, draftSave } }
      : {
          ok: false,
          tabId,
          result: { ...entered, ok: false, draftSave },
          error: draftSave.reason ?? 'DRAFT_SAVE_FAILED',
        };
  } catch (failure) {
    // The page was left, and what it held unsaved with it. A save may have been under way.
    return { ok: false, tabId, error: failureText(failure), isSaveUnknown: entered !== null };
  }
}

const NOTED_EVERY_MS = 20_000;

/**
 * Notes the step for whoever waits for an answer that a worker which was cut off can't give any more. Again and again,
 * since the browser ends a worker that calls nothing for half a minute, and a slow form takes longer.
 */
async function during<T>(step: DraftStep, task: () => Promise<T>): Promise<T> {
  const note = async () => {
    const session = sessionArea();
    if (session) await storageSet(session, { [KEY_SAP_DRAFT_STEP]: step });
  };
  await note();
  const timer = setInterval(() => quietly(note), NOTED_EVERY_MS);
  return task().finally(() => clearInterval(timer));
}
