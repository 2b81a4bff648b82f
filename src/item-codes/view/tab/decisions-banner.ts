/*
 * Lists decisions on item codes as approved or rejected, with a button that asks for the list to
 * be cleared.
 */
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import type { CodeEvent } from '../../requests/records';

/** What the tax authority decided since the owner last looked. */
export function decisionsBanner(events: readonly CodeEvent[]): TemplateResult | typeof nothing {
  // An empty list takes the whole section away. The button only sends its message, so the banner
  // stays until the caller passes no more events.
  if (!events.length) return nothing;
  // Any status other than 'Approved' is shown as a rejection, and the reason appears only when
  // there is one.
  return html`<section class="card codes-decisions" aria-labelledby="cx-events-title">
    <h3 id="cx-events-title">إشعارات موافقة ورفض الأكواد من الضرائب</h3>
    <button type="button" id="cx-code-events-dismiss" class="quiet" @click=${() => send('portal-code-events-clear')}>
      فهمت، إخفاء
    </button>
    <ul id="cx-code-events" class="codes-rows">
      ${events.map(
        ({ itemCode, name_ar, reason, status }) => html`<li>
          <bdi class="codes-number" dir="ltr">${itemCode}</bdi>
          <span>${name_ar}${reason ? ` — ${reason}` : ''}</span>
          ${status === 'Approved' ? pill('الضرائب وافقت ✓', 'ok') : pill('الضرائب رفضت ✕', 'bad')}
        </li>`,
      )}
    </ul>
  </section>`;
}
