import { isNote } from '../../documents/note';
import { isRefused } from '../../portal/calls/guard-portal';
import { faultText } from '../../shared/not-on-phone';
import { quietly } from '../../shared/quietly';
import { fieldsOf, numberOf } from '../../shared/records';
import { localArea, storageSet } from '../../shared/storage';
import { keepFocus } from '../../shared/view/keep-focus';
import { send } from '../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import { canRetry, canSelect, isAsSeen, isReadyForReview } from '../item';
import { mayBeSentAlready } from '../portal-reason';
import { type Reason, refusalText, undecidedText } from '../reasons';
import { KEY_MODE, type QueueItem } from '../records';
import type { FilterKey } from '../status';
import { itemsOf, type QueueRecords, type QueueRow } from '../table';

/** The chip that the owner pressed last. */
export const KEY_Q_FILTER = 'quorvalen_q_filter';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_Q_FILTER]: FilterKey;
  }
}

const NO_PORTAL = 'مقدرناش نوصل للبوابة. سجّل دخول عليها وبعدين جرّب تاني.';
const CANCEL_REASON = 'إلغاء بطلب المستخدم';

/** The portal may list a second copy meanwhile, which is then the one to cancel. */
const cancellationOf = ({ item, cancellable }: QueueRow) => `${item.id} ${cancellable}`;

/** What the owner has in hand in the queue view, and what he does with it. */
export class QueueControl {
  records: QueueRecords = {};
  filter: FilterKey = 'all';
  /** The row and the document on the portal whose cancellation waits for its second press. */
  private cancelling = '';
  /** The invoice that the owner looks for on the portal, and whether its id there is asked for. */
  lookedFor = '';
  asksForId: boolean = false;
  /** What the automatic mode leaves lying, by its source or for want of a saved PIN, is for the owner. */
  isReviewing: boolean = true;
  /** One action at a time. */
  busy: boolean = false;
  /** What the last action came to. */
  outcome: Reason | null = null;
  private readonly selected = new Set<string>();
  private readonly open = new Set<string>();

  constructor(private readonly paint: () => void) {}

  /**
   * An invoice that moved on since it was ticked is left alone, also when it comes back. So is one whose
   * source has put another content in its place: the owner hasn't seen that.
   */
  take(records: QueueRecords): void {
    const seen = itemsOf(this.records);
    this.records = records;
    this.isReviewing = !this.isAutomatic || this.items.some(isReadyForReview);
    const items = itemsOf(records);
    for (const id of this.selected) {
      const [before, now] = [seen[id], items[id]];
      const isSame = before && now && canSelect(now) && isAsSeen(before, now);
      if (!isSame) this.selected.delete(id);
    }
  }

  get items() {
    return Object.values(itemsOf(this.records));
  }

  get isAutomatic(): boolean {
    return this.records[KEY_MODE] === 'auto';
  }

  get ticked(): string[] {
    return [...this.selected];
  }

  get retryable(): string[] {
    return this.items.filter((item) => canRetry(item) && !mayBeSentAlready(item)).map(({ id }) => id);
  }

  isTicked(id: string): boolean {
    return this.selected.has(id);
  }

  isOpen(id: string): boolean {
    return this.open.has(id);
  }

  show(filter: FilterKey): void {
    this.filter = filter;
    this.paint();
    quietly(() => storageSet(localArea(), { [KEY_Q_FILTER]: filter }));
  }

  tick(id: string): void {
    toggle(this.selected, id);
    this.paint();
  }

  /** Without those that somebody may have decided about already. */
  tickAllNew(): void {
    for (const item of this.items) if (isReadyForReview(item) && !item.unlisted) this.selected.add(item.id);
    this.paint();
  }

  toggleDetail(id: string): void {
    toggle(this.open, id);
    this.paint();
  }

  askToCancel(row: QueueRow): void {
    this.cancelling = this.isAskedToCancel(row) ? '' : cancellationOf(row);
    this.paint();
  }

  isAskedToCancel(row: QueueRow): boolean {
    return this.cancelling === cancellationOf(row);
  }

  lookFor(id: string): void {
    this.lookedFor = this.lookedFor === id ? '' : id;
    this.asksForId = false;
    this.paint();
  }

  /** What the owner found on the portal of an invoice whose answer was lost. */
  async settle(id: string, found: boolean, uuid = ''): Promise<void> {
    await this.act(async () => {
      const answer = await send('q-attention', { id, found, uuid });
      if (answer?.ok) this.lookedFor = '';
      else this.asksForId = answer?.error === 'NOT_LISTED' || answer?.error === 'OTHER_DOCUMENT';
      return answer?.ok ? null : bad(faultText(answer, lostText(answer?.error)));
    });
  }

  /** The owner knows of a change in the invoice's own system. */
  async seeChange(id: string): Promise<void> {
    await this.act(async () => {
      const answer = await send('local-source-seen', { id });
      return answer?.ok ? null : bad('مقدرناش ننفّذ الطلب دلوقتي. جرّب تاني بعد شوية.');
    });
  }

  /** The fresh table shows for itself; only a failure needs a word. */
  async refresh(): Promise<void> {
    const answer = await send('q-sync');
    this.outcome = answer?.ok ? null : bad(refreshFault(answer?.error));
    this.paint();
    if (this.outcome) announce(this.outcome.text, this.outcome.tone);
  }

  approve(): Promise<void> {
    return this.judge('q-approve');
  }

  reject(ids: readonly string[] = this.ticked): Promise<void> {
    return this.judge('q-reject', ids);
  }

  async retry(ids: readonly string[]): Promise<void> {
    if (!ids.length) return;
    const seen = itemsOf(this.records);
    await this.act(async () => {
      const answer = await send('q-approve', { ids });
      return bad(answer?.ok ? refusalText(answer, seen) : undecidedText(answer));
    });
  }

  async cancel(id: string, uuid: string, reason: string): Promise<void> {
    await this.act(async () => {
      this.cancelling = '';
      const answer = await send('q-cancel', { id, uuid, confirmed: true, reason: reason || CANCEL_REASON });
      // The portal's word counts: the queue catches up by itself.
      const { portalCancelled, status } = fieldsOf(answer);
      if (answer?.ok || portalCancelled === true) return { text: 'اتلغت الفاتورة على البوابة.', tone: 'ok' };
      const code = numberOf(status) ?? 0;
      if (isRefused({ status: code })) return bad(notCancelled(itemsOf(this.records)[id]));
      return bad(faultText(answer, code ? 'مقدرناش نلغي الفاتورة على البوابة دلوقتي.' : NO_PORTAL));
    });
  }

  /** What was done outside this table came to this. */
  tell(text: string): void {
    this.outcome = { text, tone: 'ok' };
    this.paint();
    announce(text, 'ok');
  }

  private async judge(type: 'q-approve' | 'q-reject', ids: readonly string[] = this.ticked): Promise<void> {
    if (!ids.length) return;
    const seen = itemsOf(this.records);
    await this.act(async () => {
      const answer = await send(type, { ids });
      if (!answer?.ok) return bad(undecidedText(answer));
      // What was refused, and what the owner ticked meanwhile, stays ticked.
      const refused = new Set(answer.results.filter(({ ok }) => !ok).map(({ id }) => id));
      for (const id of ids) if (!refused.has(id)) this.selected.delete(id);
      // The table may not know yet what stands in the way; the invoice's row then says it.
      if (refused.size) void send('q-sync');
      return bad(refusalText(answer, seen));
    });
  }

  private async act(action: () => Promise<Reason | null>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    const pressed = document.activeElement;
    const invoice = pressed?.closest('tr');
    const outcome = action();
    this.paint();
    this.outcome = await outcome.catch(() => bad(UNEXPECTED_ERROR));
    this.busy = false;
    this.paint();
    // The line with the outcome may be out of sight, far above the invoice.
    if (this.outcome) announce(this.outcome.text, this.outcome.tone);
    keepFocus(pressed);
    keepFocus(invoice?.querySelector('.acts > [popovertarget]'));
    keepFocus(document.querySelector('#q-filters [aria-pressed="true"]'));
  }
}

/** It takes no cancellation after some days: asking again later helps nobody. */
function notCancelled(item?: QueueItem): string {
  const refused = 'البوابة رفضت الإلغاء، وغالباً عشان وقته فات.';
  return isNote(item?.document) ? refused : `${refused} اعمل للفاتورة إشعار دائن.`;
}

const LOST: Record<string, string> = {
  PORTAL_LOGIN_REQUIRED: 'سجّل دخول على بوابة الفاتورة الإلكترونية بالشركة صاحبة الفاتورة، وبعدين جرّب تاني.',
  NOT_LISTED: 'البوابة مش بتلاقي الفاتورة برقمها. انسخ رقم المستند (UUID) من صفحته على البوابة.',
  OTHER_DOCUMENT: 'المستند ده على البوابة لفاتورة تانية، أو لمحاولة قديمة اترفضت. راجع رقم المستند (UUID).',
  PORTAL_TAB_STUCK: 'تاب البوابة مش بيرد. اقفله وبعدين جرّب تاني.',
};

function lostText(error = ''): string {
  return LOST[error] ?? 'مقدرناش ننفّذ الطلب دلوقتي. جرّب تاني بعد شوية.';
}

function refreshFault(error: string | undefined): string {
  return error === 'NOT_LINKED'
    ? 'اربط حسابك على كورفالين الأول عشان فواتيرك تظهر هنا.'
    : 'مقدرناش نحدّث الفواتير دلوقتي. جرّب تاني بعد شوية.';
}

function bad(text: string): Reason | null {
  return text ? { text, tone: 'bad' } : null;
}

function toggle(set: Set<string>, id: string): void {
  if (!set.delete(id)) set.add(id);
}
