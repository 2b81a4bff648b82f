import { nothing, render } from 'lit-html';
import { isFields } from '../../shared/records';
import { send } from '../../shared/view/send';
import { type PortalHudState, sanitizePortalHud } from '../../submissions/portal-hud';
import { isOldNews, isPassing, resolveHudDisplay } from '../hud-display';
import { isUnderWay, type Press, pressDisplay } from '../press';
import { createPanelFocus } from './panel-focus';
import { createPanelPin } from './panel-pin';
import { createPanelPlace } from './panel-place';
import { type PanelFace, panelTemplate } from './panel-template';
import { keepEventsPrivate } from './private-events';

const PASSING_MS = 15_000;

/** What a page that got at the PIN field is answered with. */
const PIN_ELSEWHERE = {
  message: 'الصفحة دي ممكن تاخد اللي بتكتبه، فاكتب الرقم السري في كورفالين نفسه.',
  remedy: 'open',
} as const;

const PIN_NO_LONGER_NEEDED: PanelFace = {
  title: 'مش محتاجين الرقم السري',
  tone: 'wait',
  message: 'مفيش توقيع مستني الرقم السري دلوقتي، فمتكتبوش هنا.',
};

/** The panel on the portal's page: what a run does, and what became of each press of the sign button. */
export interface StatusPanel {
  /** Draws a run's state as the worker sent it. */
  showRun(state: unknown): void;
  showPress(press: Press): void;
  /** What the owner has put right elsewhere since a press failed. */
  showReadiness(now: { isPinArmed: boolean; isHalted: boolean }): void;
}

export function createStatusPanel(): StatusPanel {
  const place = createPanelPlace();
  const { host, root } = place;

  let run: PortalHudState | null = null;
  let press: Press | null = null;
  let closedAt = 0;
  let passing: ReturnType<typeof setTimeout> | undefined;
  /** Where the owner was on the page before he came to the panel. */
  let cameFrom: EventTarget | null = null;
  /** The page got at the PIN field: until it is loaded anew, no PIN is typed here. */
  let isUnsafe = false;
  let endWatch: (() => void) | undefined;

  const focus = createPanelFocus(host, root, {
    comeBack() {
      pin.focus();
      if (!root.activeElement) focusCard();
    },
    onLost: takePinAway,
    onRelease: () => paint(),
  });
  const pin = createPanelPin(root, {
    repaint: () => paint(),
    onEntry: focus.hold,
    leave,
    onCovered: () => takePinAway(),
  });
  const isPrivate = keepEventsPrivate(focus.owns, (event) => {
    if (event.type === 'focus' && !focus.held) cameFrom = (event as FocusEvent).relatedTarget;
    focus.watch(event);
    pin.handle(event);
  });

  const asksForPin = () => run?.phase === 'waiting_pin';
  const focusCard = () => root.querySelector('section')?.focus({ preventScroll: true });

  function face(): PanelFace | null {
    const pinBox = !asksForPin() ? {} : isUnsafe || !isPrivate() ? PIN_ELSEWHERE : { pin };
    if (press) return { ...pressDisplay(asksForPin() ? behindRun(press) : press), ...pinBox };
    // The run's own sentence speaks of what stands on the main page.
    if (run?.phase === 'halted') return pressDisplay({ state: 'failed', error: 'HALTED', at: run.at });
    const display = run && resolveHudDisplay(run);
    if (run && display) return { ...display, message: run.text || display.title, ...pinBox, run };
    // Whoever is still typing must not go on in the portal's page.
    return focus.held ? PIN_NO_LONGER_NEEDED : null;
  }

  function paint() {
    const next = face();
    if (next && !place.take()) return;
    const hadFocus = root.activeElement !== null;
    render(panelTemplate(next, { close, openApp, reload: () => location.reload() }), root);
    const lostFocus = !root.activeElement || root.activeElement.matches(':disabled');
    if (next && (hadFocus || focus.held) && lostFocus) focusCard();
    if (!next?.pin) endWatch?.();
    endWatch = next?.pin ? (endWatch ?? place.watch(isPrivate, () => takePinAway())) : undefined;
  }

  function takePinAway(inFrame = false) {
    if (isUnsafe || !asksForPin()) return;
    isUnsafe = true;
    const isTyping = pin.begun;
    // Drawing puts it back to its place.
    host.remove();
    // With a page's `document.open` the panel's own listeners are gone, too: it is drawn from scratch.
    if (!isPrivate()) render(nothing, root);
    paint();
    // Nothing on the page could keep the rest of the PIN from it, but the browser's own dialog does.
    if (isTyping && (inFrame || !isPrivate())) alert(PIN_ELSEWHERE.message);
  }

  /** Draws what is new, and lets a success go by itself. */
  function tell() {
    paint();
    clearTimeout(passing);
    const shown = face();
    if (!shown || !isPassing(shown)) return;
    passing = setTimeout(() => {
      if (press) press = null;
      else run = null;
      tell();
    }, PASSING_MS);
  }

  function leave() {
    const focused = root.activeElement;
    focus.release();
    if (!(focused instanceof HTMLElement)) return;
    focused.blur();
    if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
  }

  function close() {
    closedAt = Date.now();
    run = null;
    press = null;
    leave();
    tell();
  }

  return {
    showRun(state) {
      if (!isFields(state)) return;
      const next = sanitizePortalHud(state);
      const display = resolveHudDisplay(next);
      const isShown = display && !isOldNews(display, next.at, Date.now());
      if (isShown && next.at <= closedAt) return;
      const askedForPin = asksForPin();
      run = isShown ? next : null;
      // A run that moves on is newer than a press that has ended.
      if (run && press && !isUnderWay(press) && run.at > press.at) press = null;
      tell();
      // The focus stays with the page: what its owner is typing there would be shown to the token.
      if (asksForPin() && !askedForPin) pin.start();
    },
    showPress(next) {
      press = next;
      tell();
    },
    showReadiness({ isPinArmed, isHalted }) {
      if (press?.state !== 'failed') return;
      if (isPinArmed) press = { state: 'ready', at: Date.now() };
      // The halt took the PIN.
      else if (press.halted && !isHalted) press = { state: 'failed', error: 'NOT_ARMED', at: Date.now() };
      else return;
      tell();
    },
  };
}

/** A press that lacks a PIN while a run waits for one: whatever is typed now is the run's. */
function behindRun(press: Press): Press {
  const lacksPin = press.state === 'failed' && ['NOT_ARMED', 'PIN_REQUIRED'].includes(press.error);
  return lacksPin ? { ...press, error: 'RUN_FIRST' } : press;
}

const openApp = () => void send('portal-open-app');
