/*
 * Renders the sample documents in two forms: list entries with controls for approving and for
 * assigning an item code, and a table without controls in the style of a portal. Both use the same
 * status pill and amount, so a document reads alike in each. The controls change no document
 * themselves but hand its id, and the code where there is one, to the callbacks they were given.
 */
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { DOCUMENT, inArabic, STATUS } from '../demo-words';
import type { SampleItem } from '../sample-engine';

const EXAMPLE_CODE = 'EG-SAMPLE-001';

interface DocumentActions {
  approve(id: string): unknown;
  assignCode(id: string, code: string): unknown;
}

const statusPill = ({ status }: SampleItem) => pill(STATUS[status].text, STATUS[status].tone);
const amount = (item: SampleItem) => html`<bdi class="amount">${item.amount} <small>EGP</small></bdi>`;

/** One document as the owner reviews it. */
export function sampleDocument(item: SampleItem, actions: DocumentActions): TemplateResult {
  const { id, status, reason, signature } = item;
  // These are the two statuses that the engine's approve accepts, so the button appears only where
  // approval can succeed. The two conditions have to change together.
  const isOpen = status === 'ready' || status === 'waiting';
  // The data-id is how the page finds this entry again after an action, and a tabindex of -1 lets
  // script focus it without adding a tab stop.
  return html`<li class="sample-document" data-id=${id} tabindex="-1">
    <div>
      <p class="row"><code><strong>${id}</strong></code>${statusPill(item)}</p>
      <p>${DOCUMENT[item.doc]} · <bdi>${inArabic(item.buyer)}</bdi> · ${amount(item)}</p>
      ${reason ? html`<p class="note"><bdi>${inArabic(reason)}</bdi></p>` : nothing}
      ${signature ? html`<p class="signature" data-tone="ok"><code>${signature}</code></p>` : nothing}
      ${item.kind === 'missing_code' && !item.item_code ? codeForm(id, actions) : nothing}
    </div>
    ${
      isOpen
        ? html`<button type="button" aria-label="موافقة على ${id}" @click=${() => actions.approve(id)}>
          موافقة · <bdi>${id}</bdi>
        </button>`
        : nothing
    }
  </li>`;
}

function codeForm(id: string, actions: DocumentActions): TemplateResult {
  const assign = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const input = (event.currentTarget as HTMLFormElement).querySelector('input');
    // An emptied field falls back to the example code. Blanks alone are not empty here, so they
    // are passed on and the engine refuses them.
    return actions.assignCode(id, input?.value || EXAMPLE_CODE);
  };
  return html`<form class="row" @submit=${assign}>
    <input dir="ltr" aria-label="كود صنف تجريبي" value=${EXAMPLE_CODE} />
    <button>ربط كود الصنف</button>
  </form>`;
}

/** The same documents as a tax portal would list them. */
export function portalTable(items: readonly SampleItem[]): TemplateResult {
  // The tabindex of 0 lets keyboard users reach the region and scroll a table wider than the
  // screen.
  return html`<div class="card table-scroll" tabindex="0" role="region" aria-label="جدول مستندات البوابة الافتراضية">
    <table>
      <thead>
        <tr>${COLUMNS.map((title) => html`<th scope="col">${title}</th>`)}</tr>
      </thead>
      <tbody id="demo-portal-rows">
        ${items.map(
          (item) => html`<tr>
            <td class="code"><code>${item.id}</code></td>
            <td>${DOCUMENT[item.doc]}</td>
            <td>${statusPill(item)}</td>
            <td class="code"><code>${item.item_code || '—'}</code></td>
            <td class="amount">${amount(item)}</td>
            <td><code class="signature">${item.signature || '—'}</code></td>
          </tr>`,
        )}
      </tbody>
    </table>
  </div>`;
}

/**
 * Must keep the order of the cells in portalTable's rows. It may stand below that function because
 * it is read only when a table is rendered.
 */
const COLUMNS = ['رقم المستند', 'النوع', 'الحالة', 'كود الصنف', 'القيمة', 'توقيع المحاكاة'];
