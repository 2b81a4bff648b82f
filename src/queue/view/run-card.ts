import { companyOf } from '../../company/company';
import { KEY_TAX_NUMBERS } from '../../company/tax-numbers';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { blockActions } from '../../core/account/broadcast-view';
import { followBroadcasts } from '../../core/account/view/follow-broadcasts';
import { followArmedPin, PIN_SAVED } from '../../core/sign-gate/view/armed-pin';
import { followObstacle, type ShownObstacle } from '../../portal/view/ready-strip';
import { counted, INVOICES } from '../../shared/arabic-count';
import { noteLine } from '../../shared/view/field';
import { keepFocus } from '../../shared/view/keep-focus';
import { pill } from '../../shared/view/pill';
import { createPinEntry } from '../../shared/view/pin-entry';
import { html, nothing, show } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { KEY_RUN, type RunPhase } from '../../submissions/records';
import { RUN_TEXT } from '../../submissions/run-text';
import { mustWait, namedSeller } from '../item';
import { KEY_MODE, KEY_Q_SKIPPED, type QueueItem } from '../records';
import { type RunCardView, runView } from '../run-view';
import { isPutOff, skippedOf } from '../skipped';
import { isLeftToServer, NOT_PREPARED } from '../status';
import { itemsOf, type QueueRecords } from '../table';
import { runHelp } from './run-help';
import './run-card.css';

const NOTHING_APPROVED =
  'مفيش فواتير معتمدة للإدخال دلوقتي. اختار الفواتير من الجدول واضغط «اعتماد المختار».';
const PIN_TAKEN = html`<span id="pin-taken" class="pill" data-tone="ok">اتاخد ✓</span>`;
const SAVED_SHOWN_MS = 8000;

/** Phases in which nothing goes on until the owner or a new invoice starts it. */
const RESTING: readonly RunPhase[] = ['idle', 'halted'];

export interface RunCard {
  paint(records: QueueRecords): void;
  asksForPin(): boolean;
  /** Brings the PIN field into view and puts the focus on it. */
  focusPin(): void;
}

/** What the unattended run is doing, with the one thing that it may need of the owner. */
export function createRunCard(region: HTMLElement): RunCard {
  let records: QueueRecords = {};
  /** The system's maker holds back new runs for a while. */
  let isBlocked = false;
  let obstacle: ShownObstacle | null = null;
  let isPinArmed = false;
  let taken = false;
  let confirmation = '';
  let clearing: ReturnType<typeof setTimeout> | undefined;

  const pin = createPinEntry({
    ids: { field: 'run-pin-input', save: 'run-pin-save', error: 'run-pin-err' },
    label: 'الرقم السري للفلاشة',
    saveText: 'حفظ ومتابعة',
    repaint() {
      if (pin.taken !== taken) {
        taken = pin.taken;
        confirm(taken ? PIN_SAVED : '');
      }
      paint();
      // The run may have taken the field away before the answer came.
      if (taken) queueMicrotask(() => keepFocus(region));
    },
  });
  const confirm = (text: string) => {
    confirmation = text;
    clearTimeout(clearing);
    if (text)
      clearing = setTimeout(() => {
        confirm('');
        paint();
      }, SAVED_SHOWN_MS);
  };

  const paint = () => {
    const stored = records[KEY_RUN];
    // Nothing goes on with a PIN that was refused.
    if (stored?.phase === 'halted') confirmation = '';
    // Once the owner has let signing go on, a run that it stopped can be started again.
    const run = stored?.phase === 'halted' && !obstacle ? { ...stored, phase: undefined, text: '' } : stored;
    const view = runView(run, records[KEY_MODE]);
    const { phase = 'idle' } = run ?? {};
    // Approving comes first: until then the way on isn't here.
    if (phase === 'idle' && view.button && !hasApproved()) view.button.primary = false;
    const asked = asksForPin();
    const hasInvoices = Object.keys(itemsOf(records)).length > 0;
    // In the automatic mode nobody approves.
    const needsPortal = hasApproved() || (hasInvoices && records[KEY_MODE] === 'auto');
    // A run that is under way tells by itself what it waits for.
    const isResting = RESTING.includes(phase) || (phase === 'done' && isHalt(obstacle));
    const inTheWay = isResting && (needsPortal || obstacle?.help !== 'open-portal') ? obstacle : null;
    region.dataset.tone = (inTheWay ?? view).pill.tone;
    const isInHand = region.contains(document.activeElement);
    if (inTheWay) show(region, obstacleFace(inTheWay));
    else show(region, phase === 'idle' && !hasInvoices ? nothing : face(view));
    if (isInHand) keepFocus(region);
    if (view.pin && !asked) {
      void send('token-status').then(pin.setToken);
      if (!isOwnerAtWork()) focusPin();
    }
  };

  const obstacleFace = ({ pill: state, text, button }: ShownObstacle) => html`
    <div class="run-state">
      <span id="run-pill">${pill(state.text, state.tone)}</span>
      <p id="run-text" role="status">${text}</p>
    </div>
    <div class="run-step">${button}</div>`;

  const face = ({ pill: state, text, issuer, button, progress, pin: needsPin }: RunCardView) => {
    const help = runHelp(records[KEY_RUN] ?? {}, obstacle);
    return html`
    <div class="run-state">
      <span id="run-pill">${pill(state.text, state.tone)}</span>
      <p id="run-text" role="status">${text}</p>
    </div>
    <div class="run-step">
      ${needsPin ? html`<div id="run-pin" class="row">${isPinArmed ? PIN_TAKEN : nothing}${pin.template()}</div>` : nothing}
      <button
        type="button"
        id="run-now"
        class=${button?.primary && help === nothing ? 'primary' : nothing}
        ?hidden=${!button}
        ?disabled=${isBlocked}
        @click=${() => press(button?.taxNumber)}
      >${button?.text}</button>
      ${help}
    </div>
    ${
      progress
        ? html`<div class="run-progress">
            <progress max=${progress.total} value=${progress.done} aria-labelledby="run-done"></progress>
            <bdi id="run-done" dir="ltr">${progress.done} / ${progress.total}</bdi>
          </div>`
        : nothing
    }
    ${noteLine({ id: 'run-pin-ok', text: confirmation, tone: confirmation === PIN_SAVED ? 'ok' : 'muted' })}
    ${button?.taxNumber ? goesOutAs(button.taxNumber) : nothing}
    ${issuer ? html`<p id="run-issuer" class="note">${issuer}</p>` : nothing}`;
  };

  /** What was approved for the company before goes out, too. One that names its seller waits for him. */
  const goesOutAs = (taxNumber: string) => {
    const sellers = approved().map(namedSeller);
    const { length } = sellers.filter((seller) => !seller || seller === taxNumber);
    const name = records[KEY_TAX_NUMBERS]?.[taxNumber]?.name ?? '';
    return length === 0
      ? nothing
      : html`<p id="run-goes-out" class="note">لو أكّدت، المعتمد دلوقتي (${counted(length, INVOICES)}) هيتدخل كله باسم <bdi>${name}</bdi> ${taxNumber}. ارفض الأول أي فاتورة مش بتاعة الشركة دي.</p>`;
  };

  /** One that a stopped run had begun with is entered by the next. */
  const approved = () =>
    Object.values(itemsOf(records)).filter(
      (item) => (item.status === 'approved' && !isLeftToServer(item)) || item.status === 'signing',
    );
  /** Also after the press, which has what the portal couldn't prepare tried at once. */
  const isWaiting = (item: QueueItem) => {
    const skipped = skippedOf(records[KEY_Q_SKIPPED], companyOf(records[KEY_ACCOUNT]));
    const isTriedNow = skipped[item.id]?.code === NOT_PREPARED;
    return mustWait(item) || (!isTriedNow && isPutOff(skipped, item.id));
  };
  const hasApproved = () => approved().length > 0;
  const start = () => {
    if (!hasApproved()) confirm(NOTHING_APPROVED);
    else if (approved().every(isWaiting)) confirm(RUN_TEXT.ALL_WAIT);
    paint();
    return send('run-now');
  };

  const press = (taxNumber?: string) => (taxNumber ? send('run-for-company', { taxNumber }) : start());

  const asksForPin = () => region.querySelector('#run-pin') !== null;
  const focusPin = () => {
    region.scrollIntoView({ block: 'center', behavior: 'smooth' });
    region.querySelector<HTMLElement>('#run-pin-input')?.focus({ preventScroll: true });
  };

  followBroadcasts((visible) => {
    isBlocked = blockActions(visible);
    paint();
  });

  followObstacle((next) => {
    obstacle = next;
    paint();
  });
  followArmedPin((waiting) => {
    isPinArmed = waiting !== null;
    paint();
  });

  return {
    paint(next) {
      records = next;
      paint();
    },
    asksForPin,
    focusPin,
  };
}

/** It outlives the run that it stopped, and its own card has the button. */
function isHalt(obstacle: ShownObstacle | null): boolean {
  return obstacle !== null && !obstacle.help;
}

/** The owner types somewhere or has a dialog open: the field waits for him. */
function isOwnerAtWork(): boolean {
  const field = document.activeElement?.matches('input, select, textarea');
  return field === true || document.querySelector('dialog[open]') !== null;
}
