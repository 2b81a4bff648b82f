import { formatMoney } from '../../queue/amounts';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { type PrintableInvoice, VOID } from '../printable';
import { CONSUMER } from '../quick-form';
import './invoice-sheet.css';

/** The invoice on paper: who sold what to whom, and what it comes to. */
export function invoiceSheet(invoice: PrintableInvoice): TemplateResult {
  const { title, invNo, date, uuid, sellerName, sellerRin, buyerName, buyerRin, buyerAddr, lines } = invoice;
  const { text, tone } = stateOf(invoice);
  return html`<header class="sheet-head">
      <div>
        <h2>${legible(title === 'فاتورة ضريبية' ? `${title} إلكترونية` : title)} · <bdi>${invNo}</bdi></h2>
        <p>
          ${legible('تاريخ الإصدار: ')}<bdi>${date}</bdi>${
            uuid ? html` · UUID: <bdi>${uuid}</bdi>` : legible(' · جاهزة للتوقيع')
          }
        </p>
      </div>
      <span class="pill" data-tone=${tone}>${legible(text)}</span>
    </header>
    <div class="sheet-parties">
      <section>
        <h3><small>${legible('المُصدِر: ')}</small><bdi>${legible(sellerName)}</bdi></h3>
        ${sellerRin ? html`<p>${legible('الرقم الضريبي: ')}<bdi>${sellerRin}</bdi></p>` : nothing}
        <p>${legible('مُعدّة وفق معايير منظومة الفاتورة الإلكترونية المصرية (ETA v1.0)')}</p>
      </section>
      <section>
        <h3><small>${legible('العميل: ')}</small><bdi>${legible(buyerName)}</bdi></h3>
        ${
          invoice.knowsBuyer
            ? html`<p>${legible('الرقم الضريبي / الهوية: ')}<bdi>${legible(buyerRin || CONSUMER)}</bdi></p>
                <p>${legible('العنوان: ')}<bdi>${legible(buyerAddr)}</bdi></p>`
            : nothing
        }
      </section>
    </div>
    ${lines.length ? lineTable(invoice) : nothing} ${totals(invoice)}`;
}

/**
 * The font joins many pairs of letters into one glyph, which programs that read a PDF give back in the
 * wrong order: only lam-alef, which has no other form, stays joined here.
 */
function legible(text: string): unknown {
  return text
    .split(/(ل[اأإآ])/)
    .map((part, index) => (index % 2 ? html`<span class="lam-alef">${part}</span>` : part));
}

function stateOf({ uuid, isVoid }: PrintableInvoice) {
  if (isVoid) return { text: VOID, tone: 'bad' };
  return uuid ? { text: 'موقّعة إلكترونياً ✓', tone: 'ok' } : { text: 'معاينة ضريبية', tone: 'ready' };
}

const COLUMNS = ['البند', 'الكود', 'الكمية', 'الصافي', 'ق.م.ض', 'الإجمالي'];

function lineTable({ lines, currency }: PrintableInvoice): TemplateResult {
  return html`<table class="sheet-lines">
    <thead>
      <tr>${COLUMNS.map((name) => html`<th>${legible(name)}</th>`)}</tr>
    </thead>
    <tbody>
      ${lines.map(
        ({ desc, code, qty, net, vat, total }) => html`<tr>
          <td><bdi>${legible(desc)}</bdi></td>
          <td><bdi>${code || '—'}</bdi></td>
          <td><bdi>${qty ?? '—'}</bdi></td>
          ${[net, vat, total].map((amount) => html`<td>${money(amount, currency)}</td>`)}
        </tr>`,
      )}
    </tbody>
  </table>`;
}

function totals(invoice: PrintableInvoice): TemplateResult {
  const { knowsTax, net, vat, tableTax, other, wht, total, currency } = invoice;
  const row = (text: string, amount: number, sign = '') =>
    html`<p><span>${legible(text)}: </span>${money(amount, currency, sign)}</p>`;
  return html`<div class="sheet-totals">
    ${knowsTax ? html`${row('الصافي', net)} ${row('ضريبة القيمة المضافة', vat)}` : nothing}
    ${tableTax > 0 ? row('ضريبة الجدول', tableTax) : nothing}
    ${other > 0 ? row('رسوم أخرى', other) : nothing}
    ${other < 0 ? row('خصومات أخرى', -other, '−') : nothing}
    ${wht > 0 ? row('خصم تحت حساب الضريبة (T4)', wht, '−') : nothing}
    <p class="sheet-total"><span>${legible('الإجمالي: ')}</span>${money(total, currency)}</p>
  </div>`;
}

function money(amount: number, currency: string, sign = ''): TemplateResult {
  return html`<bdi dir="ltr">${sign}${formatMoney(amount, currency)}</bdi>`;
}
