/*
 * Gathers what the owner should know into one shape, SapAlert, from the portal's own alerts,
 * notifications and letters and from warnings worked out of obligations, certificates, the
 * subscription and open claims. Each builder puts its own prefix before the id, so equal portal
 * ids from two sources stay apart. The lists are then offered together to alertFeed, which drops
 * repeats and sorts them. Whether an alert was read is not known here; that is kept elsewhere by
 * id, so changing an id's form makes read alerts unread again.
 */
import { counted, DAYS_AFTER } from '../../shared/arabic-count';
import { moneyText } from '../../shared/money-text';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { compareText, trimmed } from '../../tax-engine/reading';
import { lateBy, timeLeft } from './days';
import type { SapObligation } from './obligations';
import { parseSapDate } from './values';

/** A letter of the tax office; its PDF is only read when the owner asks for it. */
export interface SapCorrespondence {
  documentId: string;
  typeId: string;
  description: string;
  createdDate: string;
  mimeType: string;
  contractAccountId: string;
}

/**
 * The order is the ranking: alertFeed sorts by the position in this list, so a new severity must
 * be put in its place and not just at the end.
 */
const SEVERITIES = ['critical', 'high', 'medium', 'info'] as const;

/** Something that the owner should know: told by the portal, or found in what it told. */
export interface SapAlert {
  /** The same at every sync, so that what was read stays read. */
  id: string;
  source: string;
  sourceLabelAr: string;
  severity: (typeof SEVERITIES)[number];
  title: string;
  message: string;
  date: string;
  referenceId: string;
  documentId?: string;
  downloadablePdf?: boolean;
}

/**
 * Limits each list of raw rows by itself, not the finished feed, which may hold more than this in
 * total.
 */
const MOST_ALERTS = 250;

export function correspondencesFrom(rows: unknown): SapCorrespondence[] {
  // A letter without an id is named by its position, as "doc-0" for the first row, so that
  // letterAlert still gets an id of its own for each.
  return firstRows(rows).map((row, index) => ({
    documentId: trimmed(row.DocumentID) || `doc-${index}`,
    typeId: trimmed(row.CorrespondenceTypeID),
    description: trimmed(row.Description || 'خطاب / إخطار ضريبي'),
    createdDate: parseSapDate(row.CreatedDate) ?? '',
    mimeType: trimmed(row.MimeType) || 'PDF',
    contractAccountId: trimmed(row.ContractAccountID),
  }));
}

function firstRows(rows: unknown): Fields[] {
  return listOf(rows).slice(0, MOST_ALERTS).map(fieldsOf);
}

export function accountAlertsFrom(rows: unknown): SapAlert[] {
  // Expects an id already in capitals. E and H are critical, W and M high, and everything else, an
  // empty id included, is only info.
  const severityOf = (id: string) => (/^[EH]$/.test(id) ? 'critical' : /^[WM]$/.test(id) ? 'high' : 'info');
  return firstRows(rows).map((row, index) => ({
    id: `sap_alert:${trimmed(row.AlertID) || index}`,
    source: 'sap_account_alert',
    sourceLabelAr: 'تنبيه ساب',
    severity: severityOf(trimmed(row.AlertSeverityID).toUpperCase()),
    title: trimmed(row.Subject) || 'تنبيه من بوابة ساب',
    message: trimmed(row.Message),
    date: parseSapDate(row.CreatedDate) ?? parseSapDate(row.Date) ?? '',
    referenceId: trimmed(row.ReferenceID),
  }));
}

export function notificationsFrom(rows: unknown): SapAlert[] {
  // Expects lower case. Notifications never go above high, even when the portal calls them
  // critical, and an unknown or missing priority is info.
  const severityOf = (priority: string) =>
    /^(high|critical)$/.test(priority) ? 'high' : priority === 'medium' ? 'medium' : 'info';
  return firstRows(rows).map((row, index) => ({
    id: `sap_trm:${trimmed(row.ID) || index}`,
    source: 'sap_trm_notification',
    sourceLabelAr: 'إشعار المنظومة الضريبية',
    severity: severityOf(trimmed(row.Priority).toLowerCase()),
    title: trimmed(row.Title) || 'إشعار ضريبي',
    message: trimmed(row.Description),
    date: parseSapDate(row.Date) ?? '',
    referenceId: trimmed(row.ID),
  }));
}

/**
 * The documentId goes along with downloadablePdf, so the PDF can be asked for later; building the
 * alert loads nothing.
 */
export function letterAlert({ documentId, description, createdDate }: SapCorrespondence): SapAlert {
  return {
    id: `sap_corr:${documentId}`,
    source: 'sap_correspondence',
    sourceLabelAr: 'خطاب / إخطار رسمي (PDF)',
    severity: 'medium',
    title: description,
    message: `إخطار مسجل في مركز مراسلات ساب بتاريخ ${createdDate || 'غير محدد'} — يمكنك تنزيله كملف PDF عند الطلب.`,
    date: createdDate,
    referenceId: documentId,
    documentId,
    downloadablePdf: true,
  };
}

/** Warns of returns that are late or due within a week. */
export function returnWarnings(obligations: readonly SapObligation[]): SapAlert[] {
  return obligations
    .filter(({ isClosed, urgency }) => !isClosed && (urgency === 'overdue' || urgency === 'urgent'))
    .map(({ id, urgency, shortLabelAr, formName, periodLabelAr, daysLeft, dueDate, ...obligation }) => {
      // The filter has let through only overdue and urgent, so whatever isn't late here is urgent.
      const isLate = urgency === 'overdue';
      // Late returns have negative days, and the wording needs a plain count: -3 becomes 3. An
      // unknown number of days is worded as 0.
      const days = Math.abs(daysLeft ?? 0);
      return {
        id: `ob_warn:${id}`,
        source: 'obligation_tracker',
        sourceLabelAr: isLate ? 'إقرار متأخر' : 'إقرار عاجل',
        severity: isLate ? 'critical' : 'high',
        title: [shortLabelAr || formName, periodLabelAr].filter(Boolean).join(' — '),
        message: isLate
          ? `${lateBy(days)} (تاريخ الاستحقاق ${dueDate}). راجع ساب لتفادي الغرامات.`
          : `${timeLeft(days)} (الموعد النهائي ${dueDate}).`,
        date: dueDate,
        referenceId: obligation.bundleId || obligation.filingObligationId || '',
      };
    });
}

/** Whether a certificate has expired or will within 30 days. */
export function isExpiring({ kind, daysLeft }: SapObligation): boolean {
  // Has no lower limit, so certificates that ran out long ago count as well: -200, 0 and 30 pass,
  // 31 does not. A null is no known expiry and never passes.
  return kind === 'certificate_validity' && daysLeft !== null && daysLeft <= 30;
}

export function certificateWarnings(reminders: readonly SapObligation[]): SapAlert[] {
  return reminders.filter(isExpiring).map(({ id, formName, dueDate, daysLeft, filingObligationId }) => {
    // The null was ruled out by isExpiring. A certificate with 0 days left still holds today, so
    // it is medium and worded as ending today; from -1 on it has expired and is high.
    const hasExpired = daysLeft! < 0;
    return {
      id: `cert_warn:${id}`,
      source: 'certificate_tracker',
      sourceLabelAr: hasExpired ? 'شهادة منتهية' : 'تجديد شهادة قريب',
      severity: hasExpired ? 'high' : 'medium',
      title: formName,
      message: hasExpired
        ? `انتهت صلاحيتها بتاريخ ${dueDate} — يلزم التجديد.`
        : `تنتهي الصلاحية ${daysLeft ? `خلال ${counted(daysLeft, DAYS_AFTER)}` : 'اليوم'} (${dueDate}).`,
      date: dueDate,
      referenceId: filingObligationId ?? '',
    };
  });
}

/**
 * The id holds no date, though the date shown is that of the current reading, so an owner who has
 * read it isn't told again each day.
 */
export function subscriptionAlert(today: string): SapAlert {
  return {
    id: 'sap_subsc:expired',
    source: 'sap_subscription',
    sourceLabelAr: 'اشتراك البوابة',
    severity: 'high',
    title: 'اشتراك بوابة ساب يحتاج إلى تجديد',
    message: 'أفادت بوابة ساب بأن حالة الاشتراك غير مفعّلة حالياً — جدّد الاشتراك لاستكمال تقديم الإقرارات.',
    date: today,
    referenceId: '',
  };
}

/**
 * With a count of 0 the title speaks of an open debit balance instead of a number of claims; the
 * message gives the amount either way.
 */
export function claimsAlert(count: number, amount: number, today: string): SapAlert {
  return {
    id: 'sap_claims:open',
    source: 'sap_balance',
    sourceLabelAr: 'مطالبات مالية مفتوحة',
    severity: 'critical',
    title: count > 0 ? `توجد مطالبات ضريبية غير مسددة (عددها ${count})` : 'يوجد رصيد مدين مفتوح على حسابك',
    message: `إجمالي المتبقي للسداد على حسابك في ساب: ${moneyText(amount)} ج.م.`,
    date: today,
    referenceId: '',
  };
}

/** Each alert once, the gravest first, and of those alike the newest. */
export function alertFeed(offered: readonly SapAlert[]): SapAlert[] {
  const byId = new Map<string, SapAlert>();
  // The first alert offered under an id wins, so the order in which the caller joins the lists
  // decides which text is kept.
  for (const alert of offered) if (!byId.has(alert.id)) byId.set(alert.id, alert);
  // Severity outweighs date: a high alert from January stands before a medium one from December.
  // Alerts with an empty date come last among those of their severity.
  return [...byId.values()].sort(
    (a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity) || compareText(b.date, a.date),
  );
}
