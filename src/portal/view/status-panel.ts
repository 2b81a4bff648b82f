import { render } from 'lit-html';
import { isFields } from '../../shared/records';
import { send } from '../../shared/view/send';
import { type PortalHudState, sanitizePortalHud } from '../../submissions/portal-hud';
import { isOldNews, isPassing, resolveHudDisplay } from '../hud-display';
import { type Press, pressDisplay } from '../press';
import { createPanelFocus } from './panel-focus';
import { dress } from './panel-look';
import { createPanelPin } from './panel-pin';
import { type PanelFace, panelTemplate } from './panel-template';
import { keepEventsPrivate } from './private-events';

const PASSING_MS = 15_000;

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
  /** The owner has typed the PIN elsewhere: the press that failed can be tried again. */
  showArmed(): void;
}

export function createStatusPanel(): StatusPanel {
  const host = document.createElement('div');
  host.id = 'quorvalen-portal-hud-host';
  const root = host.attachShadow({ mode: 'closed' });

  let run: PortalHudState | null = null;
  let press: Press | null = null;
  let closedAt = 0;
  let passing: ReturnType<typeof setTimeout> | undefined;
  let cameFrom: Element | null = null;

  const focus = createPanelFocus(host, root, {
    comeBack() {
      place();
      pin.focus();
      if (!root.activeElement) focusCard();
    },
    onRelease: () => paint(),
  });
  const pin = createPanelPin(root, { repaint: () => paint(), onEntry: focus.hold, leave });
  const isPrivate = keepEventsPrivate(focus.owns, (event) => {
    focus.watch(event);
    pin.handle(event);
  });

  const asksForPin = () => run?.phase === 'waiting_pin';
  const focusCard = () => root.querySelector('section')?.focus({ preventScroll: true });

  function face(): PanelFace | null {
    const pinBox = asksForPin() ? pin : undefined;
    if (press) return { ...pressDisplay(press), pin: pinBox };
    const display = run && resolveHudDisplay(run);
    if (run && display) return { ...display, message: run.text || display.title, pin: pinBox, run };
    // Whoever is still typing must not go on in the portal's page.
    return focus.held ? PIN_NO_LONGER_NEEDED : null;
  }

  function paint() {
    const next = face();
    if (next && !host.isConnected && !place()) return;
    const hadFocus = root.activeElement !== null;
    render(panelTemplate(next, { close, openApp, reload: () => location.reload() }), root);
    const lostFocus = !root.activeElement || root.activeElement.matches(':disabled');
    if (next && (hadFocus || focus.held) && lostFocus) focusCard();
  }

  function place(): boolean {
    const parent = document.body ?? document.documentElement;
    if (!parent || !isPrivate()) return false;
    if (root.adoptedStyleSheets.length === 0) dress(root);
    if (!host.isConnected) parent.append(host);
    return true;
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
      if (run && press && press.state !== 'signing' && run.at > press.at) press = null;
      const startsPin = asksForPin() && !askedForPin;
      if (startsPin) cameFrom = document.activeElement;
      tell();
      if (startsPin) pin.start();
    },
    showPress(next) {
      press = next;
      tell();
    },
    showArmed() {
      if (press?.state !== 'failed') return;
      press = { state: 'ready', at: Date.now() };
      tell();
    },
  };
}

const openApp = () => void send('portal-open-app');
