import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { UploadStep } from './upload-state';

const STEPS = ['رفع الملف', 'مطابقة الأعمدة', 'مراجعة وإضافة'];

/** Where the owner is on the way from a file to invoices; a narrow screen gets one line and a bar. */
export function stepper(step: UploadStep): TemplateResult {
  const stateOf = (n: number) => (n < step ? 'done' : n === step ? 'now' : 'later');
  return html`<ol id="cx-stepper" class="upload-steps">
      ${STEPS.map(
        (name, index) => html`<li
          data-state=${stateOf(index + 1)}
          aria-current=${index + 1 === step ? 'step' : nothing}
        ><span aria-hidden="true">${index + 1 < step ? '✓' : index + 1}</span>${name}</li>`,
      )}
    </ol>
    <div class="upload-step-line">
      <p id="cx-step-mobile">الخطوة ${step} من 3 · ${STEPS[step - 1]}</p>
      <progress id="cx-step-bar" max="3" value=${step} data-step=${step} aria-labelledby="cx-step-mobile"></progress>
    </div>`;
}
