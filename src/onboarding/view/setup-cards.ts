/*
 * Lays out the steps of the setup twice, as one checklist for wide windows and as a current step
 * with the rest below it for phones. Both read the same view and leave the drawing of a step to
 * the functions of steps, so a change of state reaches both. Presses go out through the actions;
 * nothing is stored here. Since both layouts may be on the page together, their ids differ.
 */
import { cardHead } from '../../shared/view/card';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { minutesLeft, minutesShort } from '../time-texts';
import { currentStep, otherStep, progressBars, stepRow } from './steps';
import { appButton, DEMO_LINK } from './ways';
import type { WelcomeActions, WelcomeModel } from './welcome-model';

export const INTRO = html`<header class="intro setup wide">
  <span class="pill" data-tone="ready">أهلاً بيك في كورفالين</span>
  <h1>جهّز التوقيع في أربع خطوات</h1>
  <p>كل خطوة بتتعلّم لوحدها أول ما تخلص. تقدر تقفل الصفحة وترجع تكمّل من نفس المكان.</p>
</header>`;

/** The whole list on wide windows. */
export function checklist(model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  const { view, copied } = model;
  // An empty text stands for no estimate; the line below then ends after the count, without the
  // separating dot.
  const left = minutesLeft(view.minutes);
  return html`<section class="card checklist setup wide" aria-labelledby="steps-title">
    ${cardHead({
      title: html`<span id="steps-title">خطوات التجهيز</span>`,
      actions: html`<span id="progress-text" role="status">${view.count} من 4 خلصت${left && ` · ${left}`}</span>`,
    })}
    ${progressBars('progress-bars', view)}
    <ol id="steps-desktop">${view.steps.map((step) => stepRow(step, model, actions))}</ol>
    <footer class="row">
      <button type="button" id="copy-diag" class="quiet" aria-label="نسخ بيانات التشخيص للدعم" @click=${actions.copyDiagnostics}>
        ${icon('copy')}<span id="copy-diag-label" role="status">${COPY_LABELS[copied ?? 'ready']}</span>
      </button>
      <button type="button" id="later" class="quiet" @click=${actions.closePage}>كمّل بعدين</button>
      ${appButton('افتح كورفالين ←', 'quiet')}
    </footer>
  </section>`;
}

/**
 * The keys yes and no are the outcomes of a copy that the model reports; before any attempt copied
 * is missing, and the ready label stands in for it.
 */
const COPY_LABELS = { ready: 'نسخ بيانات التشخيص للدعم', yes: 'اتنسخت', no: 'مقدرناش ننسخ' };

/** On phones the current step stands in front of the others. */
export function phoneSteps(model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  const { view } = model;
  // Missing when no step has the state current. The section for it is then hidden and left empty,
  // and the filter below, which compares by identity, lets every step through to the other list.
  const current = view.steps.find(({ state }) => state === 'current');
  // A step is in one of the two lists and never in both: with step 2 current, the card holds 2 and
  // the list 1, 3 and 4.
  return html`<div class="phone-steps setup narrow">
    <section class="card progress-card">
      <h1>جهّز التوقيع في أربع خطوات</h1>
      <p class="row">
        <strong id="m-progress-count">${view.count} من 4 خلصت</strong>
        <span id="m-progress-eta">${minutesShort(view.minutes)}</span>
      </p>
      ${progressBars('m-progress-bars', view)}
      <div class="row">${appButton('افتح كورفالين الآن ←', 'small')} ${DEMO_LINK}</div>
    </section>
    <section id="m-current" class="card" aria-label="الخطوة الحالية" ?hidden=${!current}>
      ${current && currentStep(current, model, actions)}
    </section>
    <section id="m-others-card" class="card" aria-label="باقي الخطوات">
      <ol id="m-others">
        ${view.steps.filter((step) => step !== current).map((step) => otherStep(step, model))}
      </ol>
    </section>
  </div>`;
}
