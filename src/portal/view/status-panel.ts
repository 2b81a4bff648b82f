import { render } from 'lit-html';
import { sanitizePortalHud } from '../../runner/portal-hud';
import { isFields } from '../../shared/records';
import { send } from '../../shared/view/send';
import { isOldNews, isPassing, resolveHudDisplay } from '../hud-display';
import { dress } from './panel-look';
import { createPanelPin } from './panel-pin';
import { type PanelFace, panelTemplate } from './panel-template';
import { keepEventsPrivate } from './private-events';

const PASSING_MS = 15_000;

/** The panel that shows a run on the portal's page; returns what draws a state that the worker sent. */
export function createStatusPanel(): (state: unknown) => void {
  const host = document.createElement('div');
  host.id = 'quorvalen-portal-hud-host';
  const root = host.attachShadow({ mode: 'closed' });
  const pin = createPanelPin(root, () => paint(face));
  const isPrivate = keepEventsPrivate(host, pin.handle);
  const parts = { pin, close, openApp: () => void send('portal-open-app') };

  let face: PanelFace | null = null;
  let closedAt = 0;
  let hiding: ReturnType<typeof setTimeout> | undefined;

  function paint(next: PanelFace | null) {
    face = next;
    const hadFocus = root.activeElement !== null;
    render(panelTemplate(face, parts), root);
    const lostFocus = !root.activeElement || root.activeElement.matches(':disabled');
    // Whoever is still typing must not go on in the portal's page.
    if (hadFocus && lostFocus) root.querySelector('section')?.focus({ preventScroll: true });
  }

  function hide() {
    if (face) paint(null);
  }

  function close() {
    closedAt = Date.now();
    hide();
  }

  return (state) => {
    if (!isFields(state)) return;
    const hud = sanitizePortalHud(state);
    const display = resolveHudDisplay(hud);
    if (!display || isOldNews(display, hud.at, Date.now())) return hide();
    const place = document.body ?? document.documentElement;
    if (hud.at <= closedAt || !place || !isPrivate()) return;

    clearTimeout(hiding);
    if (isPassing(display)) hiding = setTimeout(hide, PASSING_MS);
    if (root.adoptedStyleSheets.length === 0) dress(root);
    if (!host.isConnected) place.append(host);
    const asksForPin = hud.phase === 'waiting_pin' && face?.hud.phase !== 'waiting_pin';
    paint({ hud, display });
    if (asksForPin) pin.start();
  };
}
