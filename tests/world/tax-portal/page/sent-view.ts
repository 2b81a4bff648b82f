import { html, type TemplateResult } from 'lit-html';
import type { SentDocument } from '../gateway/sent-documents';
import { portal } from './state';
import { money, plainView } from './views';

/** The list of documents that were entered through the portal's interface. */
export function sentView(): TemplateResult {
  return plainView(
    'المستندات المُدخلة',
    html`<section class="card">
      <table>
        <thead>
          <tr>
            <th>رقم المستند</th>
            <th>المشتري</th>
            <th>رقم البوابة</th>
            <th class="number">الإجمالي (ج.م)</th>
            <th>الحالة</th>
          </tr>
        </thead>
        <tbody>${portal.sent.map(row)}</tbody>
      </table>
    </section>`,
  );
}

const row = ({ internalId, uuid, buyer, total, status }: SentDocument) => html`<tr data-status=${status}>
  <td><bdi>${internalId}</bdi></td>
  <td>${buyer}</td>
  <td><small><bdi>${uuid}</bdi></small></td>
  <td class="number">${money(total)}</td>
  <td><span class="status">${status}</span></td>
</tr>`;
