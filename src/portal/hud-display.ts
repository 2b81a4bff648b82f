import type { PortalHudState } from '../submissions/portal-hud';
import { RUN_TITLES } from '../submissions/run-text';

/** `active` and `wait` go on or wait for something; the other two are final. */
export type HudTone = 'active' | 'wait' | 'ok' | 'bad';

export interface HudDisplay {
  title: string;
  tone: HudTone;
}

/** What the panel says in each phase of a run, and of a reason that changes it; in any other phase it is hidden. */
const HUD_LABELS: ReadonlyMap<string, HudDisplay> = new Map([
  ['waiting_login', { title: 'بانتظار تسجيل الدخول', tone: 'wait' }],
  ['waiting_token', { title: 'بانتظار الفلاشة', tone: 'wait' }],
  ['waiting_pin', { title: 'محتاج الرقم السري للفلاشة', tone: 'wait' }],
  ['updating', { title: 'جاري تحديث تطبيق التوقيع', tone: 'wait' }],
  ['OTHER_COMPANY', { title: RUN_TITLES.OTHER_COMPANY!, tone: 'bad' }],
  ['entering', { title: 'جاري التجهيز والتوقيع', tone: 'active' }],
  ['submitting', { title: 'جاري إرسال الفواتير', tone: 'active' }],
  ['verifying', { title: 'بنتأكد من حالة الفواتير', tone: 'active' }],
  ['done', { title: 'تم التقديم بنجاح', tone: 'ok' }],
  ['blocked', { title: 'الإدخال متوقف', tone: 'bad' }],
  ['halted', { title: 'التوقيع متوقف', tone: 'bad' }],
  ['error', { title: 'حصل خطأ مؤقت', tone: 'bad' }],
]);

/** A finished run shows the portal's verdict on its documents as soon as there is one. */
export function resolveHudDisplay(state: PortalHudState): HudDisplay | null {
  const { phase, code, portal_state, portal_pending, portal_valid, portal_invalid } = state;
  if (phase === 'done') {
    if (portal_state === 'submitted' || portal_pending > 0) return { title: 'قيد المراجعة', tone: 'wait' };
    if (portal_state === 'invalid' || (portal_invalid > 0 && portal_valid === 0))
      return { title: 'مرفوضة على البوابة', tone: 'bad' };
    if (portal_valid > 0 && portal_invalid > 0)
      return { title: `${portal_valid} مقبولة · ${portal_invalid} مرفوضة`, tone: 'bad' };
    if (portal_state === 'valid' || portal_valid > 0) return { title: 'مقبولة ✓', tone: 'ok' };
  }
  const label = HUD_LABELS.get(code) ?? HUD_LABELS.get(phase);
  return label ? { ...label, title: RUN_TITLES[code] ?? label.title } : null;
}

/** An old success is no news to somebody who opens the portal now. */
const NEWS_MS = 60_000;

/** Only a success leaves by itself; whatever may need the owner stays. */
export function isPassing(display: HudDisplay): boolean {
  return display.tone === 'ok';
}

export function isOldNews(display: HudDisplay, at: number, now: number): boolean {
  return isPassing(display) && now - at > NEWS_MS;
}

const COUNTED = ['entering', 'submitting', 'verifying', 'done'];

/** How far the run has come, as a percentage to fill; null while there is nothing to count. */
export function hudProgress({ phase, done, total }: PortalHudState): number | null {
  if (total <= 0 || !COUNTED.includes(phase)) return null;
  const percentage = Math.min(100, Math.max(0, Math.round((done / total) * 100)));
  // An empty bar would look as if nothing had begun.
  return percentage || (phase === 'done' ? 100 : 15);
}
