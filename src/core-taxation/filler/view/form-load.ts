import type { PortalPage } from '../../reader/page-runtime';
import { hasSavedVatDraft } from '../../reader/saved-draft';
import { MODES } from '../mappings';
import { isTaken, SLOW_MS } from '../taken';
import { keysNow } from './save-checked';
import { readBackFormRows } from './table-check';

const FORM_ROUTE = '#/Form/';
const BUSY_MARKS = '[aria-busy="true"], #sapUiBusyIndicator';
const QUIET_MS = 1000;
/** A draft may hold sales alone, but its purchases may also come some time after them. */
const SECOND_TABLE_MS = 4000;

/**
 * Waits until the form shows what was saved of it, and tells why it can't be filled in otherwise. A save holds the
 * whole form: rows that are still on their way to it would be lost.
 */
export async function loadFault(page: PortalPage, accountId: string, period: string): Promise<string> {
  const start = Date.now();
  const end = start + SLOW_MS;
  const isOpen = () => MODES.some((mode) => readBackFormRows(mode, {}) !== null);
  const isOpening = location.hash.startsWith(FORM_ROUTE);
  if (!(await isTaken(isOpen, isOpening ? SLOW_MS : 0))) return 'SAP_FORM_NOT_OPEN';
  if (!(await isAtRest(page, end))) return 'SAP_FORM_NOT_LOADED';
  if (MODES.every(hasRows)) return '';

  const isSaved = await hasSavedVatDraft(page, accountId, period);
  if (isSaved === null) return 'SAP_DRAFT_UNKNOWN';
  if (!isSaved) return '';
  if (!(await isTaken(() => MODES.some(hasRows), end - Date.now()))) return 'SAP_DRAFT_NOT_SHOWN';
  // The second table may take as long as the first.
  await isTaken(() => MODES.every(hasRows), Math.max(SECOND_TABLE_MS, Date.now() - start));
  return (await isAtRest(page, end)) ? '' : 'SAP_FORM_NOT_LOADED';
}

function hasRows(mode: (typeof MODES)[number]): boolean {
  return keysNow()[mode].length > 0;
}

/** Whether the application does nothing and its tables stay the same for a moment, before the end. */
async function isAtRest(page: PortalPage, end: number): Promise<boolean> {
  while (await isTaken(() => !isAtWork(page), end - Date.now())) {
    const seen = JSON.stringify(keysNow());
    const moves = () => isAtWork(page) || JSON.stringify(keysNow()) !== seen;
    if (!(await isTaken(moves, QUIET_MS))) return true;
  }
  return false;
}

/** Whether the application shows that it is busy, or waits for an answer of its server. */
function isAtWork(page: PortalPage): boolean {
  const application = page.sap?.ui?.getCore?.().getComponent?.('AppComponent');
  return (
    application?.getDataProvider?.().ERP?.hasPendingRequests?.() === true ||
    [...document.querySelectorAll(BUSY_MARKS)].some((mark) =>
      mark.checkVisibility({ visibilityProperty: true }),
    )
  );
}
