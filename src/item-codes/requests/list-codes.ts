/*
 * Rereads the taxpayer's activities, item codes and requests from the portal for one caller at a
 * time. A module-wide flag guards the read, which gets a logged-in tab, fetches the activities,
 * passes them to the sync that stores the result, and then has a temporary tab closed. Progress is
 * reported only when the caller allows the portal to be opened.
 */
import { closeTempPortalTab, ensureLoggedInPortal, type NoPortalTab } from '../../logins/logged-in-tab';
import { portalProgress } from '../../portal/tasks/activity';
import type { Failure } from '../../shared/messages';
import { type CodesRead, syncPortalCodeRequestStatuses } from './sync-requests';
import { taxpayerActivities } from './taxpayer-activities';

export type CodesListReply =
  | (CodesRead & { closedTempTab: boolean })
  /** Another read is under way; its outcome reaches the pages by the stored records. */
  | { ok: true; alreadyRunning: true }
  | NoPortalTab
  | Failure;

const PROGRESS = portalProgress('codes-list', 'قراءة الأنشطة والأكواد من بوابة الفاتورة الإلكترونية', [
  'جلسة البوابة',
  'قراءة الأنشطة',
  'قراءة الأكواد والطلبات',
  'الحفظ والإغلاق',
]);
const UNSEEN = { at: () => undefined, failed: () => undefined, done: () => undefined };

let underWay = false;

/** The owner wants to see his codes and requests as the portal has them now. */
export async function listPortalCodesAndRequests(openIfNeeded: boolean): Promise<CodesListReply> {
  if (underWay) return { ok: true, alreadyRunning: true };
  underWay = true;
  try {
    // The await matters: returning the bare promise would run the finally block at once and clear
    // the flag while the portal is still being read.
    return await read(openIfNeeded);
  } finally {
    underWay = false;
  }
}

async function read(openIfNeeded: boolean): Promise<CodesListReply> {
  const progress = openIfNeeded ? PROGRESS : UNSEEN;
  progress.at(1, 15, 'جاري فتح/فحص جلسة البوابة…');
  const tab = await ensureLoggedInPortal({
    mayOpen: openIfNeeded,
    onStep: (text) => progress.at(1, 25, text),
  });
  if (!tab.ok) {
    progress.failed(
      tab.error === 'AUTO_LOGIN_CAPTCHA'
        ? 'البوابة طلبت رمز تحقق (CAPTCHA) — أكمله في التبويب المفتوح.'
        : 'سجّل دخولك في البوابة ثم أعد المحاولة.',
    );
    return tab;
  }
  try {
    progress.at(2, 45, 'جاري قراءة أنشطة الرقم الضريبي من البوابة…');
    const { taxRin } = tab.session;
    const activities = await taxpayerActivities(tab.tabId, tab.session);
    progress.at(3, 75, 'جاري قراءة الأكواد المعتمدة وطلبات الانتظار من البوابة…');
    const found = await syncPortalCodeRequestStatuses(tab.tabId, { taxRin, activities });
    const closedTempTab = await closeTempPortalTab(tab);
    // These counts come from the whole lists, while storage keeps at most 250 of each: with 300
    // codes the message says 300.
    const counts = `تم التحديث ✓ — أكواد معتمدة: ${found.codes.length} · طلبات: ${found.requests.length}`;
    progress.done(
      closedTempTab ? `${counts} · تم إغلاق تبويب البوابة المؤقت تلقائياً.` : counts,
      closedTempTab,
    );
    return { ...found, closedTempTab };
  } catch (failure) {
    // The tab is closed on failure as well, and the error is rethrown so that the caller learns of
    // it.
    await closeTempPortalTab(tab);
    progress.failed('تعذر قراءة الأكواد من البوابة.');
    throw failure;
  }
}
