import { live } from 'lit-html/directives/live.js';
import { formatMoney } from '../../../queue/amounts';
import { cut, isolated } from '../../../shared/text';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import { startersFor } from '../../composer/starters';
import type { ComposerActions, Composing } from './composing';

const NAME_LENGTH = 28;

/** Most documents are like an earlier one. */
export function copyBar(
  { work, help, form, notice, toCheck, left }: Composing,
  actions: ComposerActions,
): TemplateResult {
  const { examples, offered } = help;
  const starters = startersFor(form.direction, work.books.records.prefs);
  const choose = ({ currentTarget }: Event) => {
    const doc = offered[(currentTarget as HTMLSelectElement).selectedIndex - 1];
    if (doc)
      void actions.copy(
        doc,
        (number) => `✓ تم نسخ بيانات الفاتورة «${doc.internalId}» وتوليد الرقم الجديد «${number}» تلقائياً.`,
      );
  };
  return html`<section id="acc-man-clone-bar" class="qvn-clone-bar" aria-labelledby="acc-man-copy">
    <h3 id="acc-man-copy">اختصار الوقت: انسخ من فاتورة سابقة مشابهة أو قالب جاهز بضغطة واحدة</h3>
    <p class="note">بيملأ بيانات العميل والأصناف والضرائب تلقائياً ويعطيها رقماً تسلسلياً جديداً — إنت بس عدّل الكمية أو السعر واعتمدها!</p>
    ${
      left
        ? html`<p class="note" data-tone="wait">عندك مستند كتبته ولسه متحفظش.
            <button type="button" class="as-link" @click=${actions.takeUpLeft}>ارجع له</button>
          </p>`
        : nothing
    }
    ${
      offered.length
        ? html`<select id="acc-man-prev" aria-labelledby="acc-man-copy" @change=${choose}>
            <option value="" .selected=${live(!notice)}>اختر من فواتيرك السابقة (المحفوظة: ${offered.length})…</option>
            ${offered.map((doc) => html`<option value=${doc.uuid}>${labelOf(doc)}</option>`)}
          </select>`
        : nothing
    }
    <div class="acc-clones">
      ${examples.map(({ badge, doc }) => {
        const name = doc.counterpartyName || 'مستهلك نهائي';
        return html`<button
          type="button"
          @click=${() =>
            actions.copy(
              doc,
              (number) =>
                `✓ تم نسخ «${doc.counterpartyName || doc.internalId}» وإعطاؤها الرقم الجديد «${number}» — عدّل السعر أو الكمية فقط!`,
            )}
        ><small>${badge}</small><span dir="auto">${cut(name, NAME_LENGTH)}</span>${ltr(`${doc.internalId} · ${amountOf(doc)}`)}</button>`;
      })}
      ${starters.slice(0, examples.length >= 4 ? 2 : 4).map(
        ({ badge, title, doc }) => html`<button
          type="button"
          class="is-starter"
          @click=${() =>
            actions.copy(
              doc,
              (number) =>
                `✓ تم تحميل القالب الجاهز ورقم الفاتورة الجديد «${number}» — اكتب اسم العميل والمبلغ واعتمد فوراً!`,
            )}
        ><small>${badge}</small><span>${title}</span></button>`,
      )}
    </div>
    <p class="note qvn-clone-notice" data-tone="ok" role="status" ?hidden=${!notice}>${notice}</p>
    <p class="note" data-tone="wait" role="status">${toCheck}</p>
  </section>`;
}

function labelOf(doc: LedgerDocument): string {
  const parts = [doc.internalId || 'بدون رقم', doc.counterpartyName || 'مستهلك', amountOf(doc)];
  return `${parts.map(isolated).join(' · ')} (${isolated(doc.dateIssued.slice(0, 10))})`;
}

/** In the currency that it was made out in. */
function amountOf({ currency, foreignTotalAmount, totalAmount, netAmount }: LedgerDocument): string {
  const isForeign = currency && currency !== 'EGP' && foreignTotalAmount !== undefined;
  return isForeign
    ? formatMoney(foreignTotalAmount, currency)
    : formatMoney(totalAmount || netAmount || 0, 'EGP');
}
