import { failureText } from '../../../shared/text';
import type { PortalPage } from '../../reader/page-runtime';
import { whoseLogin } from '../../reader/whose-login';
import type { DraftEntered, DraftOrder } from '../outcome';
import { assertSafeAction } from '../safe-action';
import { isTaken } from '../taken';
import type { Form10RunOptions } from './run';
import { runForm } from './run';
import { hasTabNavigationControls } from './tabs';

interface DraftPage extends PortalPage {
  __quorvaSapDraftRunning?: boolean;
}

const OPTIONS: Form10RunOptions = { saveDraft: false, draftOnly: true, switchTab: true, awaitNetwork: true };

/** Enters both sides of the return into the form that is open here, if the page's login is the company's. */
export async function enterDraft(order: DraftOrder): Promise<DraftEntered> {
  const page = globalThis as DraftPage;
  // A worker that was cut off has left its run behind: two at once would enter rows twice.
  if (page.__quorvaSapDraftRunning) return nothingEntered('SAP_DRAFT_ALREADY_RUNNING');
  page.__quorvaSapDraftRunning = true;
  try {
    assertSafeAction('حفظ مسودة');
    const fault = await companyFault(page, order);
    if (fault) return nothingEntered(fault);
    await isTaken(() => hasTabNavigationControls({}), order.formWaitMs);
    const { salesRows, purchaseRows } = order;
    const salesResult = salesRows.length > 0 ? await runForm('sales', {}, salesRows, OPTIONS) : null;
    const purchasesResult =
      purchaseRows.length > 0 ? await runForm('purchases', {}, purchaseRows, OPTIONS) : null;
    const failed = [salesResult, purchasesResult].filter((result) => result?.ok === false);
    const reason = failed.map((result) => result?.reason).find(Boolean) ?? 'VALIDATION_ISSUES';
    return {
      ok: failed.length === 0,
      ...(failed.length > 0 && { reason }),
      submitted: false,
      salesResult,
      purchasesResult,
    };
  } finally {
    page.__quorvaSapDraftRunning = false;
  }
}

function nothingEntered(error: string): DraftEntered {
  return { ok: false, error, submitted: false, salesResult: null, purchasesResult: null };
}

/** One company's invoices must not get into another's return. */
async function companyFault(page: PortalPage, { taxRin, accountId }: DraftOrder): Promise<string> {
  if (!/^\d{9}$/.test(taxRin)) return '';
  try {
    const login = await whoseLogin(page);
    const isAnother =
      login.tin.length === 9
        ? login.tin !== taxRin
        : accountId && login.accountId && login.accountId !== accountId;
    return isAnother ? 'SAP_COMPANY_MISMATCH' : '';
  } catch (failure) {
    return failureText(failure) === 'SAP_SESSION_EXPIRED' ? 'SAP_SESSION_EXPIRED' : 'SAP_COMPANY_UNKNOWN';
  }
}
