/*
 * Turns a snapshot into the one message and button to show for it. computeExecutiveStatus asks a
 * chain of functions, each of which gives a verdict or undefined, and the first verdict wins.
 * Later ones rely on what earlier ones ruled out, so their texts hold only in this order.
 * Urgencies and the summary are taken as stored, so a snapshot from an earlier day should have
 * been through positionOn.
 */
import { counted, DAYS_AFTER, LATE_RETURNS } from '../../shared/arabic-count';
import { moneyText } from '../../shared/money-text';
import { timeOr } from '../../tax-engine/periods';
import { type SapAlertState, unreadAlerts } from './alert-state';
import { isExpiring } from './alerts';
import { timeLeft } from './days';
import { type Doubt, doubtAbout } from './doubts';
import type { SapObligation } from './obligations';
import { daysSinceReading } from './reading-age';
import type { SapSnapshot } from './snapshot';

/**
 * The noun for one, two, a few and many, as Arabic grammar wants it.
 */
const LETTERS = [
  'خطاب رسمي غير مقروء',
  'خطابان رسميان غير مقروءين',
  'خطابات رسمية غير مقروءة',
  'خطاباً رسمياً غير مقروء',
] as const;

/** Where the company stands, in one sentence with one button. */
export interface SapVerdict {
  tone: 'muted' | 'bad' | 'wait' | 'ok';
  badgeAr: string;
  headlineAr: string;
  sublineAr: string;
  ctaLabelAr: string;
  /** `sync`, or the hub's tab that helps. */
  ctaAction: 'sync' | 'tab:action' | 'tab:payments' | 'tab:alerts' | 'tab:returns';
}

/**
 * The worst that was found decides, in a position as it stands today. That all is well is never found: it is what
 * remains when everything else was ruled out.
 */
export function computeExecutiveStatus(
  snapshot: SapSnapshot | null | undefined,
  alertState: SapAlertState | null = {},
  givenNow?: Date,
): SapVerdict {
  const now = timeOr(givenNow);
  if (!snapshot) return waiting(now);
  // The filter keeps the order, which matters: open[0] passes for the next return and the first
  // overdue one for the oldest.
  const open = snapshot.obligations.filter(({ isClosed }) => !isClosed);
  const doubt = doubtAbout(snapshot, now);
  // dueSoon answers for any open return, however far off, so certificates, doubt and letters get a
  // turn only when nothing is open. Until then dueSoon works the doubt into its own text. The
  // parameter's default covers undefined only, hence the ?? for a null alertState.
  const verdict =
    needsAction(snapshot, open) ??
    dueSoon(open[0], doubt) ??
    certificateExpires(snapshot.certificateReminders.find(isExpiring)) ??
    unsure(doubt) ??
    lettersWait(snapshot, alertState ?? {}) ??
    settled(snapshot, now);
  // An older reading adds its age to the subline, whose final full stop is dropped first to let
  // the line run on.
  const days = daysSinceReading(snapshot, now);
  if (days === 0) return verdict;
  const known = verdict.sublineAr.replace(/\.$/, '');
  return {
    ...verdict,
    sublineAr: `${known} · آخر قراءة من ساب منذ ${counted(days, DAYS_AFTER)}، حدّث إن تغيّر شيء بعدها.`,
  };
}

const waiting = (now: Date): SapVerdict => ({
  tone: 'muted',
  badgeAr: 'بانتظار التحديث',
  headlineAr: 'اربط بوابة ساب لعرض موقفك الضريبي الكامل تلقائياً',
  sublineAr: `بضغطة واحدة فقط نسحب كل إقراراتك السابقة، الأرصدة، المدفوعات الفعلية، ونضبط إعدادات ${now.getFullYear()} بالكامل.`,
  ctaLabelAr: 'تحديث من ساب الآن ↻',
  ctaAction: 'sync',
});

/**
 * An empty period label adds nothing, not even brackets.
 */
function nameOf({ shortLabelAr, formName, periodLabelAr }: SapObligation): string {
  return (shortLabelAr || formName) + (periodLabelAr && ` (${periodLabelAr})`);
}

/**
 * Late returns, open claims and an inactive subscription share one headline, but a late return
 * decides the subline and the button.
 */
function needsAction(
  { summary, taxpayer }: SapSnapshot,
  open: readonly SapObligation[],
): SapVerdict | undefined {
  const overdue = open.filter(({ urgency }) => urgency === 'overdue');
  const { openClaimsAmount } = summary;
  // A condition that fails leaves false, which the filter drops. A subscActive of null isn't
  // false, so an unknown subscription raises nothing.
  const found = [
    overdue.length > 0 && `لديك ${counted(overdue.length, LATE_RETURNS)}`,
    openClaimsAmount > 0 && `لديك مطالبات مفتوحة بقيمة ${moneyText(openClaimsAmount)} ج.م`,
    taxpayer.subscActive === false && 'اشتراك البوابة يحتاج إلى تجديد',
  ].filter((part) => part !== false);
  if (found.length === 0) return undefined;
  const [oldest] = overdue;
  return {
    tone: 'bad',
    badgeAr: 'يحتاج إجراء فوري',
    headlineAr: `تنبيه هام: ${found.join(' · ')}`,
    sublineAr: oldest
      ? `أقدم إقرار متأخر: ${nameOf(oldest)}${oldest.dueDate && ` — موعده كان ${oldest.dueDate}`}.`
      : 'راجع قسم المطلوب عمله والمدفوعات لتفادي أي غرامات تأخير.',
    ctaLabelAr: oldest ? 'عرض الإقرارات المتأخرة ←' : 'عرض المطالبات والأرصدة ←',
    ctaAction: oldest ? 'tab:action' : 'tab:payments',
  };
}

const DUE = {
  tone: 'wait',
  badgeAr: 'إقرار قادم قريباً',
  ctaLabelAr: 'عرض المطلوب عمله ←',
  ctaAction: 'tab:action',
} as const;

/**
 * Overdue returns were caught by needsAction, so this one is still to come. With a doubt, the
 * claim of a regular position is left out and the doubt's reason replaces the words that all
 * earlier periods are closed.
 */
function dueSoon(next: SapObligation | undefined, doubt: Doubt | null): SapVerdict | undefined {
  if (!next) return undefined;
  const { dueDate, daysLeft } = next;
  const left = daysLeft === null ? '' : ` (${timeLeft(daysLeft)})`;
  return {
    ...DUE,
    headlineAr: `${doubt ? '' : 'الموقف الضريبي منتظم — '}الإقرار القادم: ${nameOf(next)}`,
    sublineAr: `الموعد النهائي: ${dueDate || 'راجع ساب'}${left} · ${
      doubt?.reasonAr ?? 'كل الفترات السابقة مغلقة بالكامل ✓'
    }`,
  };
}

function certificateExpires(certificate: SapObligation | undefined): SapVerdict | undefined {
  return (
    certificate && {
      ...DUE,
      headlineAr: `تنبيه صلاحية شهادة: ${certificate.formName}`,
      sublineAr: `تنتهي بتاريخ ${certificate.dueDate || '—'} — يُنصح بالتجديد مبكراً.`,
    }
  );
}

function unsure(doubt: Doubt | null): SapVerdict | undefined {
  if (!doubt) return undefined;
  return {
    tone: 'wait',
    badgeAr: doubt.badgeAr,
    headlineAr: `موقفك الضريبي غير مؤكد: ${doubt.headlineAr}`,
    sublineAr: `${doubt.reasonAr} — حدّث للتأكد.`,
    ctaLabelAr: 'تحديث من ساب الآن ↻',
    ctaAction: 'sync',
  };
}

function lettersWait({ alerts, summary }: SapSnapshot, alertState: SapAlertState): SapVerdict | undefined {
  // Unread alerts without a PDF don't count here. The headline can deny late returns and open
  // claims because needsAction found none.
  const letters = unreadAlerts(alerts, alertState).filter(({ downloadablePdf }) => downloadablePdf).length;
  if (letters === 0) return undefined;
  return {
    tone: 'ok',
    badgeAr: 'الالتزامات سليمة ✓',
    headlineAr: `لا توجد إقرارات متأخرة أو مطالبات مفتوحة — لديك ${counted(letters, LETTERS)}`,
    sublineAr: `فترات سابقة مغلقة: ${summary.closedPeriodsCount} · راجع الخطابات الرسمية (PDF) للاطمئنان على مراسلات المأمورية.`,
    ctaLabelAr: 'مراجعة الخطابات الرسمية ←',
    ctaAction: 'tab:alerts',
  };
}

/**
 * Has no undefined case, so the chain always ends in a verdict.
 */
function settled({ summary }: SapSnapshot, now: Date): SapVerdict {
  return {
    tone: 'ok',
    badgeAr: 'سليم 100% ✓',
    headlineAr: 'وضعك الضريبي سليم ومنتظم بالكامل — لا توجد إقرارات متأخرة أو مطالبات مفتوحة',
    sublineAr: `فترات سابقة مغلقة: ${summary.closedPeriodsCount} · كل الأوعية السارية محدثة وإعدادات ${now.getFullYear()} مضبوطة تلقائياً من ساب.`,
    ctaLabelAr: 'عرض سجل الإقرارات بالأرقام ←',
    ctaAction: 'tab:returns',
  };
}
