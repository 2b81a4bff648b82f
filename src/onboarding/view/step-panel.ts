/*
 * Draws the working part of the current step: instructions for the pin, downloads for the app, the
 * certificate on the token, or the sign-in. stepPanel picks one by the step's id, and the panel
 * picks its content from the host, certificate and portal states in the model. Nothing is decided
 * or kept here; each button reports to an action, and a changed model brings the next picture.
 */
import { LINKS as OUTSIDE } from '../../shared/settings';
import { icon } from '../../shared/view/icon';
import { pill, type Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { CertSummary, StepId } from '../checklist';
import {
  NOTE_APP,
  NOTE_EXPIRED,
  NOTE_LINK,
  NOTE_LOCKED,
  NOTE_NEVER_PIN,
  NOTE_NOT_PLUGGED,
  NOTE_ON_COMPUTER,
  NOTE_WRONG,
  PIN_HOW,
} from '../step-texts';
import { LINKS } from '../welcome-links';
import { certCard } from './cert-card';
import { outsideButton } from './ways';
import type { WelcomeActions, WelcomeModel } from './welcome-model';

type Panel = (model: WelcomeModel, actions: WelcomeActions) => TemplateResult;

/** What the owner needs to do the current step. */
export function stepPanel(id: StepId, model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  return html`<div class="step-panel">${PANELS[id](model, actions)}</div>`;
}

/**
 * Typed by StepId, so a new step does not compile until it has a panel. The panels are function
 * declarations, which are hoisted and may therefore be named here above their code.
 */
const PANELS: Record<StepId, Panel> = { 1: pinPanel, 2: appPanel, 3: tokenPanel, 4: accountPanel };

function pinPanel(): TemplateResult {
  return html`<ol class="how">${PIN_HOW.map((text) => html`<li>${text}</li>`)}</ol>`;
}

function appPanel(model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  const { labels, view } = model;
  // An app that answers shows the checking note too, not a warning. Leaving early also narrows
  // host to the states for which NOTE_APP has a text.
  if (view.host === 'loading' || view.host === 'ok') return note(labels.checking);
  const { isChecking, recheckCount } = model;
  // The line with the count appears only after a recheck has ended: it is absent before the first
  // one and vanishes while another runs.
  return html`${warning(NOTE_APP[view.host], 'wait')}
    <div class="row">
      ${outsideButton(labels.downloadUrl, labels.downloadBtn, 'primary')}
      ${outsideButton(labels.altDownloadUrl, labels.altDownloadBtn)}
      ${recheckButton(model, actions)}
    </div>
    ${
      recheckCount > 0 && !isChecking
        ? note(`تم الفحص (${recheckCount}) — ثبّت أو شغّل التطبيق ثم سيقترن تلقائياً خلال ثوانٍ.`)
        : nothing
    }
    ${note(labels.otherOsNote)}`;
}

function tokenPanel(model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  // The cases go from the strongest obstacle to the weakest, and the first that holds wins. A
  // locked token that is also marked wrong shows only the locked warning, with neither a recheck
  // nor a choice.
  const { cert, certWrong, onPhone } = model.view;
  if (onPhone) return note(NOTE_ON_COMPUTER);
  if (!cert) return html`${note(NOTE_NOT_PLUGGED)}<div class="row">${recheckButton(model, actions)}</div>`;
  if (cert.locked) return html`${certCard(cert)}${warning(NOTE_LOCKED, 'bad')}`;
  if (certWrong) {
    return html`${certCard(cert)}${warning(NOTE_WRONG, 'wait')}<div class="row">${recheckButton(model, actions)}</div>`;
  }
  // An expired certificate still gets both buttons, but the confirming one is disabled, so the
  // owner can only say that it is the wrong token.
  return html`${certCard(cert)}${cert.expBad ? warning(NOTE_EXPIRED, 'bad') : nothing}${tokenChoice(cert, actions)}
    ${note(NOTE_NEVER_PIN)}`;
}

function tokenChoice({ sha, expBad }: CertSummary, actions: WelcomeActions): TemplateResult {
  // Both answers carry the sha of the certificate shown, so they concern that certificate and not
  // whichever is plugged in later. Without a sha there is nothing to confirm.
  return html`<div class="row">
    <button
      type="button"
      class="primary"
      data-key="confirm"
      ?disabled=${expBad || !sha}
      @click=${() => actions.confirmToken(sha)}
    >تمام، الشهادة صح</button>
    <button type="button" data-key="wrong" @click=${() => actions.rejectToken(sha)}>دي مش الفلاشة الصح</button>
  </div>`;
}

function accountPanel({ portal }: WelcomeModel, actions: WelcomeActions): TemplateResult {
  // The sentence under the link states what a press agrees to. It belongs to the link and has to
  // stay next to it, as the sign-in records that consent on the press.
  return html`<div class="row">${pill('حساب جوجل: بانتظار الدخول', 'muted')}${portalState(portal)}</div>
    <p>${NOTE_LINK}</p>
    <div class="row">
      <a class="button primary" data-key="sign-in" href=${LINKS.login} target="_blank" rel="noopener noreferrer" @click=${actions.signIn}>
        تسجيل الدخول بجوجل
      </a>
      ${outsideButton(LINKS.portal, 'افتح بوابة الفاتورة الإلكترونية')}
    </div>
    <p class="note">
      لما تضغط «تسجيل الدخول بجوجل» تبقى موافق على
      <a href=${OUTSIDE.privacy} target="_blank" rel="noopener noreferrer">سياسة الخصوصية</a>
      ومعالجة بياناتك على جهازك.
    </p>`;
}

function portalState({ open, loggedIn }: WelcomeModel['portal']): TemplateResult {
  // Being logged in outranks open, so the portal counts as connected even if no page of it is open
  // now.
  if (loggedIn) return pill('✓ البوابة متصلة', 'ok');
  return open ? pill('البوابة مفتوحة (سجّل دخولك)', 'wait') : pill('البوابة: غير مفتوحة بعد', 'muted');
}

function recheckButton({ isChecking }: WelcomeModel, actions: WelcomeActions): TemplateResult {
  // Uses aria-disabled and not disabled, so the button keeps the focus during a check; a press
  // still reaches actions.recheck.
  return html`<button type="button" class="button" data-key="recheck" aria-disabled=${isChecking} @click=${actions.recheck}>
    ${icon('refresh')}${isChecking ? 'جارٍ الفحص…' : 'افحص تاني'}
  </button>`;
}

const note = (text: string) => html`<p class="note">${text}</p>`;
const warning = (text: string, tone: Tone) =>
  html`<p class="warning" data-tone=${tone}>${icon('alert')}${text}</p>`;
