/*
 * Takes one registration from the portal login to the closed tab and reports its progress on the
 * way. Items are handed to `sendItems` once a logged-in tab, a readable tax number and the company
 * of the account are established, since codes bind the company that is logged in. Expected
 * obstacles come back as replies with an error code, while unexpected failures are thrown on after
 * the tab has been dealt with.
 */
import { normalizeRin } from '../../documents/catalog/item-codes';
import { closeTempPortalTab, ensureLoggedInPortal, type NoPortalTab } from '../../logins/logged-in-tab';
import { portalProgress } from '../../portal/tasks/activity';
import { invoiceQueue } from '../../queue/chosen-queue';
import { otherSeller } from '../../queue/other-seller';
import type { Failure } from '../../shared/messages';
import { storedRecord } from '../../shared/storage';
import { RunStop } from '../../submissions/stop';
import { KEY_CODE_REQUESTS, type PortalCodesState } from '../requests/records';
import { scanItemCodes } from '../scan/scan-codes';
import { type Outcome, type RegisterOptions, sendItems } from './send-items';

export interface CodeRegisterResult extends Outcome {
  /** False when every item was refused. */
  ok: boolean;
  taxRin: string;
  closedTempTab: boolean;
  portalState: PortalCodesState | null;
}

export type RegisterReply = CodeRegisterResult | { ok: true; alreadyRunning: true } | NoPortalTab | Failure;

/**
 * `progress.at` names these steps by number from 1; `sendItems` reports steps 2 and 3 itself.
 */
const progress = portalProgress('codes-register', 'تسجيل أكواد الأصناف على بوابة الفاتورة الإلكترونية', [
  'جلسة البوابة',
  'منع التكرار',
  'إرسال الأكواد',
  'الحفظ والإغلاق',
]);

/**
 * Shared by all calls in this module. It is set before the first await, so a second call can't
 * slip in between check and set.
 */
let underWay = false;

/** Asks the tax authority for the items' codes, each once: what the portal already has is passed over. */
export async function registerPortalItemCodes(
  items: readonly unknown[],
  options: RegisterOptions,
): Promise<RegisterReply> {
  if (!items.length) return { ok: false, error: 'EMPTY_ITEMS' };
  if (underWay) return { ok: true, alreadyRunning: true };
  underWay = true;
  try {
    return await register(items, options);
  } finally {
    // Runs after a throw as well; otherwise one failure would block later registrations.
    underWay = false;
  }
}

async function register(items: readonly unknown[], options: RegisterOptions): Promise<RegisterReply> {
  progress.at(1, 10, 'جاري التحقق من جلسة البوابة…');
  const tab = await ensureLoggedInPortal({ mayOpen: true, onStep: (text) => progress.at(1, 18, text) });
  if (!tab.ok) {
    progress.failed('سجّل دخولك في البوابة ثم أعد المحاولة.');
    return tab;
  }
  try {
    const taxRin = normalizeRin(tab.session.taxRin);
    if (!taxRin) {
      await closeTempPortalTab(tab);
      progress.failed('تعذر قراءة الرقم الضريبي من البوابة.');
      return { ok: false, error: 'PORTAL_PROFILE_MISSING' };
    }
    // Anything but null means another seller, and the run ends before a single request goes out.
    if ((await otherSeller({ tabId: tab.tabId, taxRin }, await invoiceQueue())) !== null) {
      await closeTempPortalTab(tab);
      progress.failed('البوابة مفتوحة بشركة تانية غير شركة الحساب.');
      return { ok: false, error: 'OTHER_COMPANY' };
    }
    const result = await sendItems(tab.tabId, taxRin, items, options, progress.at);
    // Needs the tab, so it comes before closing. The codes are already sent and kept, so a failed
    // scan must not turn the run into a failure.
    if (result.submitted.length) await scanItemCodes(tab.tabId, 'register').catch(() => undefined);
    const closedTempTab = await closeTempPortalTab(tab);
    // One sent and two failed is still ok, and so is a run that skipped everything; none sent and
    // one failed is not.
    const ok = result.failed.length === 0 || result.submitted.length > 0;
    progress.done(summary(result, closedTempTab), closedTempTab, ok ? 'ok' : 'bad');
    // Read after the sending, so that it includes the requests just kept.
    const portalState = (await storedRecord(KEY_CODE_REQUESTS)) ?? null;
    return { ok, taxRin, ...result, closedTempTab, portalState };
  } catch (failure) {
    await closeTempPortalTab(tab);
    progress.failed('حدث خطأ أثناء تسجيل الأكواد على البوابة.');
    if (failure instanceof RunStop) return { ok: false, error: failure.code };
    throw failure;
  }
}

function summary({ submitted, skipped, failed }: Outcome, closedTempTab: boolean): string {
  // The count of new codes is shown even at 0; the other parts appear when they apply.
  return [
    `تم الإرسال ✓ — جديد: ${submitted.length}`,
    ...(skipped.length ? [`تم تجاوز المكرر: ${skipped.length}`] : []),
    ...(failed.length ? [`فشل: ${failed.length}`] : []),
    ...(closedTempTab ? ['تم إغلاق تبويب البوابة المؤقت تلقائياً.'] : []),
  ].join(' · ');
}
