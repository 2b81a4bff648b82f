import { moneyText } from '../../shared/money-text';
import { type SapAlertState, unreadAlerts } from './alert-state';
import { isExpiring } from './alerts';
import type { SapObligation } from './obligations';
import { daysSinceReading, isOutdated } from './reading-age';
import type { SapSnapshot } from './snapshot';
import { stalePartNames } from './stale-parts';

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
 * The worst that was found decides, in a position as it stands today. What couldn't be read, or was read long
 * ago, keeps it from saying that all is well.
 */
export function computeExecutiveStatus(
  snapshot: SapSnapshot | null | undefined,
  alertState: SapAlertState,
  now: Date,
): SapVerdict {
  if (!snapshot) return WAITING;
  const open = snapshot.obligations.filter(({ isClosed }) => !isClosed);
  const missing = stalePartNames(snapshot);
  const letters = unreadAlerts(snapshot.alerts, alertState).filter(({ downloadablePdf }) => downloadablePdf);
  const verdict =
    needsAction(snapshot, open) ??
    dueSoon(open[0], missing) ??
    certificateExpires(snapshot.certificateReminders.find(isExpiring)) ??
    notAllRead(missing) ??
    (isOutdated(snapshot, now) ? OUTDATED : settled(snapshot.summary.closedPeriodsCount, letters.length));
  const days = daysSinceReading(snapshot, now);
  if (days === 0) return verdict;
  const known = verdict.sublineAr.replace(/\.$/, '');
  return {
    ...verdict,
    sublineAr: `${known} · آخر قراءة من ساب منذ ${days} يوم، حدّث إن تغيّر شيء بعدها.`,
  };
}

const WAITING: SapVerdict = {
  tone: 'muted',
  badgeAr: 'بانتظار المزامنة',
  headlineAr: 'اربط بوابة الضرائب (ساب) لعرض موقفك الضريبي الكامل تلقائياً',
  sublineAr:
    'بضغطة واحدة فقط نسحب كل إقراراتك السابقة، الأرصدة، المدفوعات الفعلية، ونضبط إعدادات 2026 بالكامل.',
  ctaLabelAr: 'تحديث من ساب الآن ↻',
  ctaAction: 'sync',
};

const OUTDATED: SapVerdict = {
  tone: 'wait',
  badgeAr: 'بيانات قديمة',
  headlineAr: 'موقفك الضريبي غير مؤكد: مرّ أكثر من شهر على آخر قراءة من ساب',
  sublineAr: 'لم تظهر وقتها إقرارات متأخرة أو مطالبات مفتوحة — حدّث للتأكد.',
  ctaLabelAr: 'تحديث من ساب الآن ↻',
  ctaAction: 'sync',
};

function nameOf({ shortLabelAr, formName, periodLabelAr }: SapObligation): string {
  return (shortLabelAr || formName) + (periodLabelAr && ` (${periodLabelAr})`);
}

function needsAction(
  { summary, taxpayer }: SapSnapshot,
  open: readonly SapObligation[],
): SapVerdict | undefined {
  const overdue = open.filter(({ urgency }) => urgency === 'overdue');
  const { openClaimsAmount } = summary;
  const found = [
    overdue.length > 0 && `${overdue.length} إقرار متأخر`,
    openClaimsAmount > 0 && `مطالبات مفتوحة بقيمة ${moneyText(openClaimsAmount)} ج.م`,
    taxpayer.subscActive === false && 'اشتراك البوابة يحتاج تجديد',
  ].filter((part) => part !== false);
  if (found.length === 0) return undefined;
  const [oldest] = overdue;
  return {
    tone: 'bad',
    badgeAr: 'يحتاج إجراء فوري',
    headlineAr: `تنبيه هام: لديك ${found.join(' · ')}`,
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

function dueSoon(next: SapObligation | undefined, missing: readonly string[]): SapVerdict | undefined {
  if (!next) return undefined;
  const { dueDate, daysLeft } = next;
  const left = daysLeft === null ? '' : ` (متبقي ${Math.max(daysLeft, 0)} يوم)`;
  return {
    ...DUE,
    headlineAr: `${missing.length > 0 ? '' : 'الموقف الضريبي منتظم — '}الإقرار القادم: ${nameOf(next)}`,
    sublineAr: `الموعد النهائي: ${dueDate || 'راجع ساب'}${left} · ${
      missing.length > 0 ? `تعذرت قراءة: ${missing.join('، ')}` : 'كل الفترات السابقة مغلقة بالكامل ✓'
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

function notAllRead(missing: readonly string[]): SapVerdict | undefined {
  if (missing.length === 0) return undefined;
  return {
    tone: 'wait',
    badgeAr: 'قراءة غير مكتملة',
    headlineAr: 'موقفك الضريبي غير مؤكد: بوابة الضرائب لم ترد بكل البيانات',
    sublineAr: `تعذرت قراءة: ${missing.join('، ')} — أعد التحديث للتأكد.`,
    ctaLabelAr: 'تحديث من ساب الآن ↻',
    ctaAction: 'sync',
  };
}

function settled(closedPeriods: number, letters: number): SapVerdict {
  if (letters > 0)
    return {
      tone: 'ok',
      badgeAr: 'الالتزامات سليمة ✓',
      headlineAr: `لا توجد إقرارات متأخرة أو مطالبات مفتوحة — لديك ${letters} خطاب رسمي غير مقروء`,
      sublineAr: `تم إغلاق ${closedPeriods} فترة سابقة · راجع الخطابات الرسمية (PDF) للاطمئنان على مراسلات المأمورية.`,
      ctaLabelAr: 'مراجعة الخطابات الرسمية ←',
      ctaAction: 'tab:alerts',
    };
  return {
    tone: 'ok',
    badgeAr: 'سليم 100% ✓',
    headlineAr: 'وضعك الضريبي سليم ومنتظم بالكامل — لا توجد إقرارات متأخرة أو مطالبات مفتوحة',
    sublineAr: `مغلق ${closedPeriods} فترة ضريبية سابقة · كل الأوعية السارية محدثة وإعدادات 2026 مضبوطة تلقائياً من ساب.`,
    ctaLabelAr: 'عرض سجل الإقرارات بالأرقام ←',
    ctaAction: 'tab:returns',
  };
}
