import { live } from 'lit-html/directives/live.js';
import { formatMoney } from '../../queue/amounts';
import { counted, INVOICES } from '../../shared/arabic-count';
import { isolated } from '../../shared/text';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { CONSUMER } from '../quick-form';
import type { ComposerTemplate } from '../template';
import type { ComposerActions, Composing } from './composing';

let isStepping = false;
const notePress = ({ type, key }: KeyboardEvent) => {
  isStepping = type === 'keydown' && key !== 'Enter';
};

/** Most invoices are like an earlier one: copied, they take a new figure and nothing else. */
export function copyBar(
  { context, form, number, notice, toCheck, touched, left, copied }: Composing,
  actions: ComposerActions,
): TemplateResult {
  const { allDocs, diverse, starters } = context;
  const chosen = (event: Event) => {
    const list = event.currentTarget as HTMLSelectElement;
    const doc = allDocs[list.selectedIndex - 1];
    if (!doc) return;
    actions.copy(doc, '✓ تم نسخ بيانات الفاتورة السابقة — عدّل الكمية أو السعر أو العميل فقط');
    // Who goes through the list by its keys is not done with it.
    if (isStepping) list.focus();
  };
  return html`<section class="composer-copy" aria-labelledby="qvn-qi-copy">
    <p class="note" ?hidden=${notice}>
      اختر فاتورة سابقة مشابهة لتعبئة كل الخانات تلقائياً برقم جديد — أو أنشئ فاتورة في ثوانٍ بدون إكسل
    </p>
    <p id="qvn-qi-clone-notice" class="note" data-tone="ok" role="status" ?hidden=${!notice}>
      ${notice}${copied && number ? ` · ${form.kind === 'credit' ? 'رقم الإشعار' : 'رقم الفاتورة الجديد'}: ${number}` : ''}
      ${touched ? html`<button type="button" class="as-link" @click=${actions.startAfresh}>ابدأ فاتورة جديدة</button>` : nothing}
    </p>
    ${
      left
        ? html`<p class="note" data-tone="wait">عندك فاتورة كتبتها ولسه مبعتتهاش.
            <button type="button" class="as-link" @click=${actions.takeUpLeft}>ارجع لها</button>
          </p>`
        : nothing
    }
    <p id="qvn-qi-clone-check" class="note" data-tone="wait" role="status">${toCheck}</p>
    <h3 id="qvn-qi-copy">1. اختصار الوقت: اختر فاتورة سابقة مشابهة أو قالب جاهز (تعبئة تلقائية + رقم جديد)</h3>
    <select
      id="qvn-qi-prev-select"
      aria-labelledby="qvn-qi-copy"
      @keydown=${notePress}
      @pointerdown=${notePress}
      @change=${chosen}
    >
      <option value="" .selected=${live(!allDocs.some((doc) => doc === copied))}>
        ${promptOf(number !== '', allDocs.length)}
      </option>
      ${allDocs.map(
        (doc) =>
          html`<option value=${numberOf(doc)} .selected=${live(doc === copied)}>${[numberOf(doc), doc.counterpartyName || 'مستهلك', totalOf(doc)].map(isolated).join(' · ')}</option>`,
      )}
    </select>
    <div id="qvn-qi-clone-chips">
      ${diverse.map(({ badge, doc }) => {
        const name = doc.counterpartyName || '';
        return chip(
          badge,
          html`${(name || CONSUMER).slice(0, 30)}<bdi dir="ltr">${numberOf(doc)} · ${totalOf(doc)}</bdi>`,
          () => actions.copy(doc, `✓ تم نسخ «${name || numberOf(doc)}»`),
        );
      })}
      ${starters
        .slice(0, diverse.length >= 4 ? 2 : 4)
        .map(({ badge, title, doc }) =>
          chip(badge, title, () => actions.copy(doc, '✓ تم تحميل القالب الجاهز')),
        )}
    </div>
  </section>`;
}

function promptOf(isRead: boolean, invoices: number): string {
  if (!isRead) return 'بنقرا فواتيرك السابقة…';
  return invoices
    ? `اختر أي فاتورة سابقة لتعبئة كل الخانات تلقائياً (${counted(invoices, INVOICES)})…`
    : 'اختر قالب فاتورة جاهز أدناه للتعبئة السريعة…';
}

function chip(badge: string, text: unknown, copy: () => void): TemplateResult {
  return html`<button type="button" @click=${copy}><small>${badge}</small><span>${text}</span></button>`;
}

function numberOf({ internalId }: ComposerTemplate): string {
  return internalId || 'فاتورة';
}

/** In pounds: so are the books, and every document that can be copied. */
function totalOf({ totalAmount, netAmount }: ComposerTemplate): string {
  return formatMoney(totalAmount || netAmount || 0, 'EGP');
}
