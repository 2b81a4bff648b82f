/*
 * Draws the strip of three steps, host, token and portal, and works out which single obstacle to
 * tell the page of. Two sources feed it: the shared `readiness` and the stored records followed
 * here, and a change in either redraws the whole strip. Each drawing also hands the first
 * obstacle, or null, to the callback left with `followObstacle`.
 */
import { KEY_PORTAL_RIN_VERIFIED } from '../../company/records';
import type { Obstacle } from '../../core/signing-app/obstacle';
import { onReadiness, type ReadyStep, readiness } from '../../core/signing-app/view/readiness';
import { KEY_TROUBLE_KEYS, keyTrouble } from '../../localfirst/company-key/key-trouble';
import { openDeviceDrawer } from '../../navigation/view/device-drawer';
import { KEY_RT_CLIENT_PAIR, type RtPair } from '../../remote-token/records';
import { HOW_TO_PAGE } from '../../shared/own-pages';
import { TAX_PORTAL } from '../../shared/settings';
import type { Stored } from '../../shared/storage';
import { follow } from '../../shared/view/follow';
import { dot } from '../../shared/view/pill';
import { html, nothing, show, type TemplateResult } from '../../shared/view/render';
import { KEY_RUN } from '../../submissions/records';
import { KEY_PORTAL_LIVE } from '../portal-presence';
import { portalStep } from '../portal-step';
import { KEY_PORTAL_ACTIVITY } from '../tasks/activity-record';
import './ready-strip.css';

/** An obstacle with the one button that helps. */
export interface ShownObstacle extends Obstacle {
  button: TemplateResult | typeof nothing;
}

/**
 * `portal` takes its type from this list, so a record that the drawing reads has to be named here;
 * its changes then cause a repaint, too.
 */
const PORTAL_KEYS = [
  KEY_RUN,
  KEY_PORTAL_LIVE,
  KEY_PORTAL_ACTIVITY,
  KEY_PORTAL_RIN_VERIFIED,
  KEY_RT_CLIENT_PAIR,
  ...KEY_TROUBLE_KEYS,
] as const;

/** The banner above has the button. */
const STANDS_APART: Obstacle = {
  pill: { text: 'الإدخال واقف', tone: 'bad' },
  text: 'مفيش فاتورة هتتدخل من الجهاز ده لحد ما تحل الرسالة اللي فوق.',
};

/** Of another company than the one that is logged in on the portal. */
const OTHERS_TOKEN = { text: 'فلاشة شركة تانية', tone: 'wait' } as const;

/**
 * Null means that storage has not answered yet, which is different from records that are empty:
 * `showStrip` holds back the login obstacle until then.
 */
let portal: Stored<(typeof PORTAL_KEYS)[number]> | null = null;
/**
 * Does nothing at first, so that a paint may come before anyone follows.
 */
let hear: (obstacle: ShownObstacle | null) => void = () => {};

export function install(page: Document): boolean {
  const region = page.getElementById('ready-strip');
  if (!region) return false;
  const paint = () => showStrip(region);
  onReadiness(paint);
  follow(PORTAL_KEYS, (records) => {
    // Has to be set before the paint, which reads it.
    portal = records;
    paint();
  });
  return true;
}

/** Calls back with the first thing that is in the way of signing, and whenever that changes. */
export function followObstacle(callback: typeof hear): void {
  // There is one listener at a time, and a later call replaces it. It is only stored here; the
  // next paint is what calls it.
  hear = callback;
}

function showStrip(region: HTMLElement): void {
  const { host, login, obstacle } = readiness;
  // Only a token that is otherwise fine is relabelled; one with trouble of its own keeps its own
  // text.
  const isOthers = readiness.token.tone === 'ok' && portal?.[KEY_RUN]?.code === 'TAX_MISMATCH';
  // The spread order matters: text and tone are replaced, while `more` stays as readiness gave it.
  const token = isOthers ? { ...readiness.token, ...OTHERS_TOKEN } : readiness.token;
  const reached = Boolean(portal?.[KEY_PORTAL_ACTIVITY] || portal?.[KEY_PORTAL_RIN_VERIFIED]);
  const { text, tone, obstacle: noLogin } = portalStep(login, portal?.[KEY_PORTAL_LIVE], reached);
  show(
    region,
    html`<ol class="ready">
      ${step('host', 'تطبيق التوقيع', host)} ${step('token', 'الفلاشة', token)}
      ${step('portal', 'البوابة', { text, tone, more: PORTAL_LINK })}
    </ol>`,
  );
  // Nothing is said to be missing before it was looked for.
  const apart = portal && keyTrouble(portal) ? STANDS_APART : null;
  const lacking = obstacle && besidePair(obstacle, portal?.[KEY_RT_CLIENT_PAIR]);
  // The order is the priority: key trouble hides a missing application, and that hides a missing
  // login. The login counts only once the records are read and the host's tone is no longer muted.
  const first = apart ?? lacking ?? (portal && host.tone !== 'muted' ? noLogin : null);
  hear(first && { ...first, button: first.help ? BUTTONS[first.help]() : nothing });
}

/** With a paired token only what is entered unattended needs the application here. */
function besidePair(obstacle: Obstacle, pair: RtPair | null | undefined): Obstacle {
  // Only the text changes, on a copy: `help` stays `install-app`, so the same button is offered.
  if (obstacle.help !== 'install-app' || pair?.state !== 'active') return obstacle;
  const text =
    'من صفحة البوابة بتوقّع بفلاشة الجهاز المقترن. الإدخال التلقائي بس هو اللي محتاج تطبيق التوقيع على الجهاز ده.';
  return { ...obstacle, text };
}

/**
 * The type demands an entry for each kind of help, so a new kind won't compile without its button.
 */
export const BUTTONS: Record<NonNullable<Obstacle['help']>, () => TemplateResult> = {
  'install-app': () => html`<a class="button primary" href=${HOW_TO_PAGE}>تنزيل التطبيق</a>`,
  'look-again': () =>
    html`<button type="button" class="primary" @click=${readiness.lookAgain}>افحص تاني</button>`,
  'open-portal': () =>
    html`<a class="button primary" href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح البوابة</a>`,
};

const PORTAL_LINK = html`<a href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح بوابة الفاتورة الإلكترونية</a>`;

/** The cards of both stand in the drawer. */
function openSettings({ target }: Event): void {
  // A step's `more` can hold a link; a click on it follows the link and leaves the drawer shut.
  if (!(target as Element).closest('a')) openDeviceDrawer();
}

function step(name: 'host' | 'token' | 'portal', title: string, { text, tone, more }: ReadyStep) {
  // `nothing` leaves the portal step without a click handler, as its own link leads on.
  return html`<li id="ready-step-${name}" data-tone=${tone} @click=${name === 'portal' ? nothing : openSettings}>
    ${dot(tone)}
    <span class="ready-what">${title}</span>
    <strong id="ready-${name}-state">${text}</strong>
    <small>${more}</small>
  </li>`;
}
