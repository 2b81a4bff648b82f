import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { detailView, type Fact } from '../detail-view';
import { portalReasons } from '../portal-reason';
import type { QueueItem } from '../records';

export function invoiceDetail(item: QueueItem): TemplateResult {
  const { facts, lines, totals, missing } = detailView(item);
  const reasons = portalReasons(item);
  return html`<div class="invoice-detail">
    ${
      reasons.length
        ? html`<div class="portal-reasons">
            <p>سبب رفض البوابة:</p>
            <ul>${reasons.map(({ text }) => html`<li dir="auto">${text}</li>`)}</ul>
          </div>`
        : nothing
    }
    ${factList(facts)}
    ${missing ? html`<p class="note">تفاصيل الفاتورة بتظهر بعد أول تحديث للجدول.</p>` : nothing}
    ${
      lines.length
        ? html`<ol>
            ${lines.map(
              ({ title, code, facts: amounts }) => html`<li>
                <p><bdi>${title}</bdi>${code ? html` <bdi class="line-code">${code}</bdi>` : nothing}</p>
                ${factList(amounts, 'facts amounts')}
              </li>`,
            )}
          </ol>`
        : nothing
    }
    ${totals.length ? html`<div class="invoice-totals">${factList(totals, 'facts amounts')}</div>` : nothing}
  </div>`;
}

function factList(facts: readonly Fact[], shape = 'facts'): TemplateResult {
  return html`<dl class=${shape}>
    ${facts.map(
      ({ label, value, mono }) =>
        html`<div><dt>${label}</dt><dd>${mono ? html`<bdi dir="ltr">${value}</bdi>` : html`<bdi>${value}</bdi>`}</dd></div>`,
    )}
  </dl>`;
}
