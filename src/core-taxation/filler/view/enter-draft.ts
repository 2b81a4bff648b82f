import { failureText } from '../../../shared/text';
import type { PortalPage } from '../../reader/page-runtime';
import { whoseLogin } from '../../reader/whose-login';
import type { Mode } from '../mappings';
import type { DraftEntered, DraftOrder, Form10RunResult } from '../outcome';
import { assertSafeAction } from '../safe-action';
import { isTaken, settled } from '../taken';
import type { Form10RunOptions } from './run';
import { runForm } from './run';
import { keysNow } from './save-checked';
import { hasTabNavigationControls } from './tabs';

interface DraftPage extends PortalPage {
  __quorvaSapDraftRunning?: boolean;
}

const OPTIONS: Form10RunOptions = { saveDraft: false, draftOnly: true, switchTab: true, awaitNetwork: true };

const JUST_OPENED_MS = 10_000;
/** The application draws its form after the page has loaded. */
const FORM_WAIT_MS = 15_000;
/** Then it fetches what was saved. */
const LOADED_MS = 4000;
const QUIET_MS = 1000;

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
    // The owner, too, may press as soon as he has opened or loaded the page.
    const isLoading = order.isNewTab || performance.now() < JUST_OPENED_MS;
    if (isLoading) await isTaken(() => hasTabNavigationControls({}), FORM_WAIT_MS);
    // What an earlier draft holds may still be on its way here: it would be entered anew, or saved over.
    await settled(() => JSON.stringify(keysNow()), isLoading ? LOADED_MS : QUIET_MS);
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
