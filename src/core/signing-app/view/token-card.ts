import { openDeviceDrawer } from '../../../navigation/view/device-drawer';
import { howToLink } from '../../../navigation/view/links';
import { KEY_Q_APPROVE_WAIT } from '../../../queue/records';
import { isPhone } from '../../../shared/host-os';
import { quietly } from '../../../shared/quietly';
import { isRecent } from '../../../shared/recent';
import { fieldsOf } from '../../../shared/records';
import { cardHead } from '../../../shared/view/card';
import { follow, onLocalChange } from '../../../shared/view/follow';
import { icon } from '../../../shared/view/icon';
import { keepFocus } from '../../../shared/view/keep-focus';
import { dot, type Tone } from '../../../shared/view/pill';
import { createPinEntry } from '../../../shared/view/pin-entry';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { deliver, send } from '../../../shared/view/send';
import { KEY_RUN } from '../../../submissions/records';
import { needsInstallByHand } from '../../host-update/by-hand';
import { type HostRecords, type UpdateLine, updateLine } from '../../host-update/update-line';
import type { HaltRecord } from '../../sign-gate/halt';
import { followArmedPin, PIN_SAVED, type WaitingPin } from '../../sign-gate/view/armed-pin';
import { latestTries } from '../latest-tries';
import { tokenObstacle } from '../obstacle';
import type { TokenStatus } from '../token-status';
import { type TokenView, tokenView } from '../token-view';
import { watchToken } from '../token-watch';
import { downloadBlock } from './download-block';
import { type ReadyStep, tellReadiness } from './readiness';
import '../../../navigation/view/device-drawer.css';
import './token-card.css';

const STORED = [
  'quorvalen_halted',
  'quorvalen_host_state',
  'quorvalen_host_policy',
  'quorvalen_host_updating',
  'quorvalen_host_update',
  'quorvalen_token_status',
  'quorvalen_focus_pin_at',
] as const;

/** How long an owner who came from the portal to type the PIN may take to the field. */
const PIN_WANTED_MS = 2 * 60_000;

const LOOK_EVERY_MS = 60_000;

const WAITING: readonly TokenView['state'][] = ['app-off', 'not-plugged'];
const HOW_TO = 'صفحة الشرح';
const NOTE_TOO_OLD = 'مش بتتحدّث لوحدها. نزّل الجديدة من صفحة الشرح وثبّتها.';
const APP_TONES: Record<TokenView['app']['tone'], Tone> = { on: 'ok', wait: 'wait', off: 'muted' };

/** The plugged-in token and whether it may sign, here and in the readiness strip. */
export function install(page: Document): boolean {
  const region = page.getElementById('token-card');
  if (!region) return false;
  let halt: HaltRecord | undefined;
  let host: HostRecords = {};
  /** The last status that showed a token, whoever asked for it. */
  let token: (TokenStatus & { at: number }) | undefined;
  /** The application is too old, and only the owner can install a newer one. */
  let needsInstall = false;
  let armed: WaitingPin | null = null;
  /** When the owner came from the portal, where a press of the sign button may have asked for the PIN; 0 for never. */
  let pinWantedAt = 0;
  let cameAt = 0;
  let forget = { busy: false, problem: '' };
  /** The owner asked to read the token anew: what was known of it is not shown meanwhile. */
  let reading = false;

  const paint = () => {
    const status = reading ? undefined : withTries(watch.status, latestTries(halt, token));
    const view = tokenView(status, halt);
    const update = updateLine(host, watch.status, Date.now());
    region.dataset.state = view.state;
    show(region, card(view, { pin: pin.template(), armed, forget, forgetPin, read }));
    tellReadiness({
      host: hostStep(view, update, needsInstall && !isPhone(status)),
      token: tokenStep(view),
      obstacle: tokenObstacle(status, halt, needsInstall),
      lookAgain: read,
    });
    if (pinWantedAt && isRecent(pinWantedAt, PIN_WANTED_MS)) bringToPin();
  };
  const watch = watchToken({
    askWorker: () => deliver('token-status'),
    isWaiting: () => !page.hidden && !halt && WAITING.includes(tokenView(watch.status, halt).state),
    onAnswer() {
      reading = false;
      pin.setToken(watch.status);
      paint();
    },
  });
  const pin = createPinEntry({
    ids: { field: 'token-pin-input', save: 'token-pin-save', error: 'token-pin-err' },
    label: 'الرقم السري للفلاشة (للتوقيع الجاي)',
    placeholder: 'PIN (English)…',
    saveText: 'تجهيز وحفظ',
    repaint: paint,
  });
  /** Unless he types elsewhere by now, or the run asks for the PIN in its own card. */
  const bringToPin = () => {
    const field = page.getElementById('token-pin-input');
    if (!field || armed || page.getElementById('run-pin')) return;
    pinWantedAt = 0;
    if (page.activeElement?.matches('input, select, textarea') || page.querySelector('dialog[open]')) return;
    openDeviceDrawer();
    field.focus();
  };
  const read = () => {
    reading = true;
    paint();
    watch.ask();
  };
  const forgetPin = async () => {
    forget = { busy: true, problem: '' };
    paint();
    const answer = await send('forget-pin');
    forget = { busy: false, problem: answer?.ok ? '' : notForgotten(answer?.error) };
    read();
    keepFocus(page.getElementById('token-refresh'));
  };

  paint();
  watch.ask();
  follow(STORED, (stored) => {
    halt = stored.quorvalen_halted;
    token = stored.quorvalen_token_status;
    const { quorvalen_focus_pin_at: latest = 0 } = stored;
    if (latest !== cameAt) pinWantedAt = latest;
    cameAt = latest;
    host = {
      state: stored.quorvalen_host_state,
      policy: stored.quorvalen_host_policy,
      lease: stored.quorvalen_host_updating,
    };
    paint();
    watch.plan();
    quietly(async () => {
      needsInstall = await needsInstallByHand();
      paint();
    });
  });
  // A run, or the automatic approval, met a missing or useless token first: the strip must not go on calling it ready.
  onLocalChange([KEY_RUN, KEY_Q_APPROVE_WAIT], ({ [KEY_RUN]: run, [KEY_Q_APPROVE_WAIT]: wait }) => {
    if (wait || run?.phase === 'waiting_token' || run?.phase === 'blocked') watch.ask();
  });
  // Nor for long when nobody else meets it.
  setInterval(() => {
    if (!page.hidden && !halt) watch.askWhenStale();
  }, LOOK_EVERY_MS);
  followArmedPin((next) => {
    // The signature that it was for may have changed what the token and the application say.
    if (armed && !next) watch.ask();
    armed = next;
    paint();
  });
  page.addEventListener('visibilitychange', () => {
    if (!page.hidden) watch.askWhenStale();
    watch.plan();
  });
  addEventListener('focus', watch.askWhenStale);
  return true;
}

/** An application that doesn't answer has to run before anything else matters. */
function hostStep(view: TokenView, update: UpdateLine, needsInstall: boolean): ReadyStep {
  const isOff = view.state === 'app-off';
  if (needsInstall && !isOff) return { text: 'نسخة قديمة', tone: 'wait', more: noteText(NOTE_TOO_OLD) };
  return {
    text: view.state === 'loading' ? 'جاري الفحص…' : view.app.text,
    tone: APP_TONES[view.app.tone],
    more: html`${isOff ? noteText(view.note) : nothing}
      <span id="host-update-status" data-tone=${update.required ? 'wait' : nothing} ?hidden=${isOff}>${update.text}</span>`,
  };
}

function tokenStep({ state, pill, sub, note }: TokenView): ReadyStep {
  const tone = state === 'app-off' ? 'muted' : pill.tone === 'ready' ? 'ok' : pill.tone;
  const more =
    state === 'ready'
      ? html`${sub} <button type="button" id="ready-pin" class="as-link">الرقم السري</button>`
      : sub;
  return { text: pill.text, tone, more: state === 'not-plugged' ? note : more };
}

/** Where a note names the how-to page, it leads there. */
function noteText(note: string): unknown {
  const [before, after] = note.split(HOW_TO);
  return after === undefined ? note : html`${before}${howToLink(HOW_TO)}${after}`;
}

function notForgotten(code: string | undefined): string {
  return `مقدرناش نمسح الرقم السري المحفوظ${code ? ` (${code})` : ''}.`;
}

function withTries(status: unknown, tries: number | null): unknown {
  return tries === null || !fieldsOf(status).cert_sha256
    ? status
    : { ...fieldsOf(status), tries_left: tries };
}

interface CardParts {
  pin: TemplateResult;
  armed: WaitingPin | null;
  forget: { busy: boolean; problem: string };
  forgetPin(): unknown;
  read(): unknown;
}

function card(view: TokenView, parts: CardParts): TemplateResult {
  const isWaiting = WAITING.includes(view.state);
  return html`${cardHead({
    title: 'الفلاشة',
    state: html`<span id="token-pill" class="pill" data-tone=${view.pill.tone}>${view.pill.text}</span>`,
    note: html`<span id="token-sub">${view.sub}</span>`,
    actions: html`<button type="button" id="token-refresh" @click=${parts.read}>
        ${icon('refresh')}تعرّف على الفلاشة
      </button>`,
  })}
    <div class="card-body token-body">
      <dl class="facts" ?hidden=${isWaiting}>
        ${fact('الرقم الضريبي', 'token-tax', html`<bdi>${view.tax}</bdi>`)}
        ${fact('الشهادة صالحة حتى', 'token-exp', view.exp, view.expBad)}
        ${fact('محاولات الرقم السري', 'token-tries', view.tries, view.triesBad)}
        <div>
          <dt>تطبيق التوقيع</dt>
          <dd class="row">${dot(APP_TONES[view.app.tone])}<span id="token-app">${view.app.text}</span></dd>
        </div>
      </dl>
      <p
        id="token-note"
        class=${isWaiting ? nothing : 'note'}
        data-bad=${view.noteBad ? '1' : '0'}
        data-tone=${view.noteBad ? 'bad' : nothing}
        ?hidden=${!view.note}
      >${noteText(view.note)}</p>
      ${view.pinSaved ? savedPin(parts) : nothing}
      ${view.state === 'ready' ? pinEntry(parts, view.pinSaved) : nothing}
      ${view.state === 'app-off' ? downloadBlock() : nothing}
    </div>`;
}

function fact(term: string, id: string, value: unknown, isBad = false): TemplateResult {
  return html`<div><dt>${term}</dt><dd id=${id} data-tone=${isBad ? 'bad' : nothing}>${value}</dd></div>`;
}

function pinEntry({ pin, armed }: CardParts, isSaved: boolean): TemplateResult {
  return html`<div id="token-pin-entry">
    ${pin}
    <p id="token-pin-ok" class="note" data-tone="ok" role="status">${
      armed ? armedText(armed, isSaved) : nothing
    }</p>
  </div>`;
}

function armedText({ until, forRun }: WaitingPin, isSaved: boolean): unknown {
  if (forRun) return PIN_SAVED;
  return html`اتجهّز الرقم السري ✓ لتوقيع واحد لحد الساعة <bdi>${clock(until)}</bdi>. اضغط توقيع على البوابة${isSaved ? '.' : '، وهيتحفظ تلقائياً على جهازك مع التوقيع.'}`;
}

function clock(time: number): string {
  return new Date(time).toTimeString().slice(0, 5);
}

function savedPin({ forget, forgetPin }: CardParts): TemplateResult {
  return html`<div id="pin-saved" class="row">
    <span class="pill" data-tone="ok">الرقم السري محفوظ</span>
    <button type="button" id="pin-forget" class="small" ?disabled=${forget.busy} @click=${forgetPin}>
      انسَ الرقم السري
    </button>
    <p id="pin-forget-msg" class="note" data-tone="bad" role="status">${forget.problem}</p>
  </div>`;
}
