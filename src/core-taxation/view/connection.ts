/*
 * Keeps what is known of the connection to the portal and draws it as a pill and a guide. The
 * state lives in this module and not in the workspace, so after a change an empty
 * `changeWorkspace` call has the page drawn again. `followConnection` starts the checks and
 * repeats them when the owner comes back to the page.
 */
import { changeWorkspace } from '../../accounting/view/workspace';
import { CORE_TAX_PORTAL } from '../../shared/settings';
import type { Tone } from '../../shared/tone';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import type { SapStatus } from '../messages';

const WORKSPACE = new URL(CORE_TAX_PORTAL.workspaceOrigin).host;

/**
 * Undefined until the first good answer; the pill then says that the connection is being checked.
 */
let status: SapStatus | undefined;
let isGuideAsked = false;
let isFollowed = false;

/** Asks whether the portal can be read now. */
export async function refreshConnection(): Promise<void> {
  const answer = await send('sap-sync-status');
  // A failed check keeps the last known status instead of clearing it.
  if (!answer?.ok) return;
  status = answer;
  // An open SAP tab answers what the guide was asked for, so the request for it ends here.
  if (answer.hasSapTab) isGuideAsked = false;
  changeWorkspace({});
}

/** The owner logs in in another tab, and comes back to a page that knows of it. */
export function followConnection(): void {
  void refreshConnection();
  // Each call checks anew, but the listener is added once, or every return to the page would send
  // several checks.
  if (isFollowed) return;
  isFollowed = true;
  document.addEventListener('visibilitychange', () => {
    // The pill stands for the view being on the page; without it there is nothing to refresh.
    if (!document.hidden && document.getElementById('acc-sap-conn-pill')) void refreshConnection();
  });
}

/** A reading has failed for want of a login. */
export function showGuide(): void {
  isGuideAsked = true;
  changeWorkspace({});
}

export function connectionPill(hasPosition: boolean): TemplateResult {
  const [text, tone] = stateOf(hasPosition);
  return html`<span id="acc-sap-conn-pill" data-tone=${tone}>${text}</span>`;
}

/**
 * The first case that fits wins, so the order is the ranking: an open tab outweighs the login
 * settings, and a failed login outweighs an open workspace.
 */
function stateOf(hasPosition: boolean): [string, Tone] {
  if (!status) return ['جاري فحص اتصال ساب…', 'muted'];
  if (status.hasSapTab) return ['متصل ببوابة ساب ✓', 'ok'];
  if (status.autoLoginEnabled && status.hasAuthPermission)
    return ['الدخول التلقائي لساب مفعّل ✓ — اضغط «تحديث من ساب»', 'ok'];
  if (status.autoLoginFailed)
    return ['الدخول التلقائي لساب متوقف — راجع كلمة المرور من «إعدادات الفلاشة والدخول التلقائي»', 'bad'];
  if (status.hasWorkspaceTab) return ['البوابة مفتوحة — افتح الإقرارات ← الخدمات الضريبية', 'wait'];
  return hasPosition
    ? ['البيانات محفوظة محلياً — افتح البوابة للتحديث', 'muted']
    : [`افتح بوابة ساب (${WORKSPACE}) أو فعّل الدخول التلقائي لساب`, 'muted'];
}

/** How the portal is connected: for whoever has never done it, and after a reading that found no login. */
export function connectionGuide(hasPosition: boolean) {
  const isReady = status?.hasSapTab || (status?.autoLoginEnabled && status.hasAuthPermission);
  // A guide that was asked for is shown in any case. Otherwise it is only for someone with no
  // position, once the status is known and neither an open tab nor automatic login is ready.
  if (!isGuideAsked && (hasPosition || !status || isReady)) return nothing;
  return html`<div id="acc-sap-guide" class="acc-sap-guide">
    <strong>طريقة الربط السريع لأي شركة أو مكتب محاسبة (مرة واحدة في الجلسة):</strong>
    <ol>
      <li>اضغط «فتح بوابة ساب»، وسجّل الدخول على <bdi dir="ltr">${WORKSPACE}</bdi> واختر الشركة.</li>
      <li>اضغط «الإقرارات» ← «الخدمات الضريبية» حتى تفتح صفحة ساب الرئيسية.</li>
      <li>ارجع هنا واضغط «تحديث من ساب ↻» — تُسحب كل الإقرارات والمدفوعات والأرصدة بدون أي خطوة أخرى.</li>
    </ol>
  </div>`;
}
