import { failureText } from '../../../shared/text';
import type { PortalPage } from '../../reader/page-runtime';
import { whoseLogin } from '../../reader/whose-login';
import type { Mode } from '../mappings';
import type { DraftEntered, DraftOrder, Form10RunResult } from '../outcome';
import { assertSafeAction } from '../safe-action';
import { loadFault } from './form-load';
import type { Form10RunOptions } from './run';
import { runForm } from './run';
import { keysNow } from './save-checked';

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
    const fault = await faultOf(page, order);
    if (fault) return nothingEntered(fault);
    const stood = keysNow();
    const salesResult = await enter('sales', order.salesRows);
    // Nothing will be saved, and the purchases might follow the sale that stays away.
    const isStuck = salesResult?.validationIssues.some(({ reason }) => reason === 'ROW_UNSEEN');
    const purchasesResult = isStuck ? null : await enter('purchases', order.purchaseRows);
    const failed = [salesResult, purchasesResult].filter((result) => result?.ok === false);
    const reason = failed.map((result) => result?.reason).find(Boolean) ?? 'VALIDATION_ISSUES';
    return {
      ok: failed.length === 0,
      ...(failed.length > 0 && { reason }),
      submitted: false,
      expected: {
        sales: [...stood.sales, ...(salesResult?.appeared ?? [])],
        purchases: [...stood.purchases, ...(purchasesResult?.appeared ?? [])],
      },
      salesResult,
      purchasesResult,
    };
  } finally {
    page.__quorvaSapDraftRunning = false;
  }
}

async function enter(mode: Mode, rows: readonly unknown[]): Promise<Form10RunResult | null> {
  return rows.length > 0 ? runForm(mode, {}, rows, OPTIONS) : null;
}

function nothingEntered(error: string): DraftEntered {
  const expected = { sales: [], purchases: [] };
  return { ok: false, error, submitted: false, expected, salesResult: null, purchasesResult: null };
}

/** Why nothing may be entered here now. */
async function faultOf(page: PortalPage, { taxRin, accountId, period }: DraftOrder): Promise<string> {
  try {
    const login = await whoseLogin(page);
    if (!login.accountId) return 'SAP_COMPANY_UNKNOWN';
    const isAnother =
      login.tin.length === 9 ? login.tin !== taxRin : accountId !== '' && login.accountId !== accountId;
    // One company's invoices must not get into another's return.
    if (isAnother && /^\d{9}$/.test(taxRin)) return 'SAP_COMPANY_MISMATCH';
    return await loadFault(page, login.accountId, period);
  } catch (failure) {
    return failureText(failure) === 'SAP_SESSION_EXPIRED' ? 'SAP_SESSION_EXPIRED' : 'SAP_COMPANY_UNKNOWN';
  }
}
