import { repeat } from 'lit-html/directives/repeat.js';
import { counted, INVOICES } from '../../shared/arabic-count';
import { icon } from '../../shared/view/icon';
import { keepFocus } from '../../shared/view/keep-focus';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { RtPendingApproval } from '../records';
import type { RemoteControl, RemoteState } from './control';

/** What waits for the owner: who asks, and for how much. The newest stands first. */
export function requestCards(state: RemoteState, control: RemoteControl): TemplateResult {
  const requests = state.status?.pendingApprovals ?? [];
  return html`<section id="rt-pending-box" aria-label="طلبات التوقيع الواردة" ?hidden=${requests.length === 0}>
    ${repeat(
      requests,
      ({ req_id }) => req_id,
      (request, index) => requestCard(request, index === 0, state, control),
    )}
  </section>`;
}

function requestCard(
  { req_id, client_label, digests, taxRin }: RtPendingApproval,
  isFirst: boolean,
  { busy, refusals }: RemoteState,
  control: RemoteControl,
): TemplateResult {
  const isBusy = busy.has(req_id);
  // The account server chooses the ids, "constructor" too.
  const refusal = Object.hasOwn(refusals, req_id) && refusals[req_id];
  const decide = (approve: boolean) => async (event: Event) => {
    const button = event.currentTarget as HTMLElement;
    await control.decide(req_id, approve);
    keepFocus(button.isConnected ? button : document.getElementById('rt-title'));
  };
  return html`<article class="card rt-request" data-tone="wait" aria-busy=${isBusy}>
    <span class="place-mark">${icon('usb')}</span>
    <div>
      <strong>طلب توقيع مشفّر وارد الآن من «<bdi>${client_label}</bdi>»</strong>
      <p>
        عدد بصمات ${ltr('SHA-256')} المطلوبة للتوقيع: <b>${counted(digests.length, INVOICES)}</b> · الرقم الضريبي: ${ltr(taxRin || '—')}
      </p>
      <p class="mono">${ltr(`SHA-256 Digest #1: ${digests[0]?.slice(0, 32)}…`)}</p>
    </div>
    <div class="row">
      <button type="button" class=${isFirst ? 'primary' : ''} ?disabled=${isBusy} @click=${decide(true)}>
        ✓ موافقة وتوقيع محلي بالفلاشة
      </button>
      <button type="button" ?disabled=${isBusy} @click=${decide(false)}>✕ رفض الطلب</button>
    </div>
    ${refusal ? html`<p class="rt-refusal" data-tone="bad" role="alert">${refusal}</p>` : nothing}
  </article>`;
}
