/*
 * Draws single steps for the wide list, for the phone's current card and for the phone's other
 * steps, and the bars that sum them up. A step's state decides its tone, its mark, its text and
 * what stands at its side; the words come from stepCopy. Only the current step opens a panel. It
 * also carries data-next and a tabindex of -1, by which a script can find and focus it.
 */
import { icon } from '../../shared/view/icon';
import { pill, type Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { Step, StepState } from '../checklist';
import { stepCopy } from '../step-texts';
import { pointOutPinCard } from './pin-card';
import { stepPanel } from './step-panel';
import type { WelcomeActions, WelcomeModel } from './welcome-model';

const TONES: Record<StepState, Tone> = { done: 'ok', current: 'ready', pending: 'wait', todo: 'muted' };

/** A step on wide windows; the current one opens into what it takes. */
export function stepRow(step: Step, model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  const { id, state } = step;
  const copy = stepCopy(id, model.labels);
  // Attributes given nothing are removed altogether, so aria-current exists on one row and is not
  // left empty on the others.
  return html`<li
    class="step"
    data-step=${id}
    data-state=${state}
    data-tone=${TONES[state]}
    ?data-next=${state === 'current'}
    aria-current=${state === 'current' ? 'step' : nothing}
    tabindex="-1"
  >
    ${mark(step)}
    <div class="step-text">
      <h3>${copy.title}</h3>
      <p>${state === 'done' ? copy.done : copy.desc}</p>
      ${state === 'current' ? stepPanel(id, model, actions) : nothing}
    </div>
    ${side(step, model)}
  </li>`;
}

function side({ state }: Step, { view }: WelcomeModel): unknown {
  // The waiting state offers a button that leads to the pin card, so it suits only the pin step. A
  // step still to come names the current one: with step 2 open, steps 3 and 4 both say after step
  // 2.
  switch (state) {
    case 'done':
      return pill('تم', 'ok');
    case 'pending':
      return html`<button type="button" class="small" data-key="how" @click=${pointOutPinCard}>ورّيني إزاي</button>`;
    case 'todo':
      return pill(`بعد الخطوة ${view.current}`, 'muted');
    default:
      return nothing;
  }
}

/** The current step on phones, in a card of its own. */
export function currentStep(step: Step, model: WelcomeModel, actions: WelcomeActions): TemplateResult {
  const copy = stepCopy(step.id, model.labels);
  // State and tone are written out because the caller passes only the step whose state is current.
  return html`<div class="step" data-step=${step.id} data-state="current" data-tone="ready" data-next tabindex="-1">
    ${mark(step)}
    <div class="step-text">
      ${pill('الخطوة الحالية', 'ready')}
      <h2>${copy.mTitle}</h2>
      <p>${step.id === 4 ? copy.desc : copy.mDesc}</p>
    </div>
    ${stepPanel(step.id, model, actions)}
  </div>`;
}

/** Any other step on phones. */
export function otherStep(step: Step, { labels }: WelcomeModel): TemplateResult {
  const copy = stepCopy(step.id, labels);
  const isDone = step.state === 'done';
  // A finished step falls back to the wide text where no phone text for it exists. The first step,
  // if open, says that it belongs on a computer.
  return html`<li class="step" data-step=${step.id} data-state=${step.state} data-tone=${TONES[step.state]}>
    ${mark(step)}
    <div class="step-text">
      <h2>${copy.mTitle}</h2>
      <p>${isDone ? (copy.mDone ?? copy.done) : copy.mDesc}</p>
    </div>
    ${isDone ? pill('تم', 'ok') : step.id === 1 ? pill('على الكمبيوتر', 'muted') : nothing}
  </li>`;
}

function mark({ id, state }: Step): TemplateResult {
  return html`<span class="step-mark">${state === 'done' ? icon('check') : id}</span>`;
}

/** One bar for each step; the words beside them tell the same. */
export function progressBars(
  id: string,
  { count, steps }: WelcomeModel['view'],
  tone: Tone = 'ready',
): TemplateResult {
  // Lights as many bars from the start as steps are done, not the bars of those steps: with steps
  // 1 and 3 done, count is 2 and the first two light up. The bars are hidden from screen readers,
  // which get the count as text.
  return html`<div id=${id} class="bars" data-tone=${tone} aria-hidden="true">
    ${steps.map((_, index) => html`<span data-on=${index < count ? '1' : '0'}></span>`)}
  </div>`;
}
