/*
 * Decides which broadcast messages are shown, whether one of them blocks actions, and how each is
 * presented. Messages are first filtered by title, dismissal and end; blocking is then asked of
 * the visible ones only, so a message that is hidden or over no longer blocks. The view turns the
 * loose fields of a message into ready texts, tones and a link, and changes nothing in the message
 * itself.
 */
import { textOf } from '../../shared/records';
import { type Broadcast, broadcastEnd } from './broadcasts-record';

/** Which of the maker's messages the owner has hidden, and when. */
export type DismissedBroadcasts = Record<string, number>;

export const KEY_DISMISSED = 'quorvalen_dismissed_broadcasts';

/**
 * Adds the key to the shared type of stored records, so that reading and writing it is checked
 * against DismissedBroadcasts.
 */
declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_DISMISSED]: DismissedBroadcasts;
  }
}

export interface BroadcastView {
  id: string;
  severity: string;
  badge: { text: string; tone: 'bad' | 'wait' | 'ready' | 'ok' };
  title: string;
  body: string;
  /** Facts under the text; `value` reads left to right. */
  facts: { text: string; value?: string }[];
  /**
   * Null when the message has no https address.
   */
  link: { address: string; label: string; primary: boolean } | null;
  offersUpdateCheck: boolean;
  dismissible: boolean;
}

const BLOCKED =
  'تم إيقاف التوقيع وسحب الفواتير مؤقتاً لحماية حسابك — دفاترك ونسخك الاحتياطية متاحة للقراءة بأمان.';

/** Those that the owner should see now, in their order. */
export function visibleBroadcasts(items: readonly Broadcast[], dismissed: object, now: number): Broadcast[] {
  return items.filter((item) => {
    // Hiding counts only while the message may be dismissed, so one that later loses this right
    // comes back. Only the presence of the id matters, not the time stored with it.
    const hidden = Boolean(item.dismissible) && Object.hasOwn(dismissed, item.id);
    // An end that cannot be read is NaN, and any comparison with NaN is false; written this way
    // round, such a message stays visible instead of vanishing.
    return item.id && item.title_ar && !hidden && !(now > broadcastEnd(item));
  });
}

/** While one of the visible messages says so, no run may be started by hand. */
export function blockActions(visible: readonly Broadcast[]): boolean {
  return visible.some((item) => item.block_actions);
}

export function broadcastView(item: Broadcast, ownVersion: string): BroadcastView {
  const blocks = Boolean(item.block_actions);
  // A severity sent with the message wins; without one, a blocking message is critical and any
  // other is info.
  const severity = textOf(item.severity) || (blocks ? 'critical' : 'info');
  const badge = broadcastKindBadge(item.kind, blocks);
  const asksForUpdate = item.kind === 'update_required';
  const address = textOf(item.cta_url);
  return {
    id: item.id,
    severity,
    badge: severity === 'success' ? { ...badge, tone: 'ok' } : badge,
    title: item.title_ar,
    body: textOf(item.body_ar),
    facts: factsOf(item, blocks, ownVersion),
    link: /^https:\/\//i.test(address)
      ? {
          address,
          label: textOf(item.cta_label) || (asksForUpdate ? 'تحديث الإضافة الآن ←' : 'تفاصيل أكثر ←'),
          primary: asksForUpdate || severity === 'critical',
        }
      : null,
    offersUpdateCheck: asksForUpdate,
    dismissible: Boolean(item.dismissible),
  };
}

/**
 * Blocking is tested along with maintenance before the other kinds, so an update_required message
 * that blocks carries the maintenance badge, though it still offers the update check.
 */
function broadcastKindBadge(kind: unknown, blocks: boolean): BroadcastView['badge'] {
  if (kind === 'maintenance' || blocks) return { text: 'وضع الصيانة', tone: 'bad' };
  if (kind === 'eta_outage') return { text: 'تحديث ببوابة الفاتورة الإلكترونية', tone: 'wait' };
  if (kind === 'update_required') return { text: 'تحديث متاح للإضافة', tone: 'ready' };
  if (kind === 'incident') return { text: 'تنبيه / اعتذار', tone: 'wait' };
  return { text: 'معلومة هامة', tone: 'ready' };
}

function factsOf(item: Broadcast, blocks: boolean, ownVersion: string): BroadcastView['facts'] {
  const facts: BroadcastView['facts'] = [];
  const latest = textOf(item.latest_ext_version);
  // The own version is only worth telling beside a newer one, and is left out when it is empty.
  if (latest && ownVersion) facts.push({ text: 'إصدارك الحالي: ', value: `v${ownVersion}` });
  if (latest) facts.push({ text: 'الإصدار الجديد: ', value: `v${latest}` });
  if (blocks) facts.push({ text: BLOCKED });
  if (item.ends_at) facts.push({ text: 'متوقع حتى: ', value: `${endText(item)} UTC` });
  return facts;
}

function endText(item: Broadcast): string {
  const end = broadcastEnd(item);
  // toISOString throws on an invalid date, so an end that cannot be read is shown as the text that
  // was sent.
  const text = Number.isNaN(end) ? textOf(item.ends_at) : new Date(end).toISOString();
  // Cuts to the minute: 2026-12-24T10:00:00.000Z becomes 2026-12-24 10:00.
  return text.slice(0, 16).replace('T', ' ');
}
