import { isTaxOpen, isTaxUntold } from '../../../archive/document-gaps';
import { wholeLinesOf } from '../../../exports/document/from-ledger';
import { formatMoney } from '../../../queue/amounts';
import { cut } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import { otherCharges } from '../../../tax-engine/other-charges';
import { figure, money } from '../parts/money';

const STATUSES: Record<string, string> = {
  valid: 'صالح',
  cancelled: 'ملغي',
  rejected: 'مرفوض',
  invalid: 'غير صالح',
  submitted: 'قيد المراجعة (غير مؤكد)',
};

const DESCRIPTION_LENGTH = 42;

/** What a document says, and whether the returns count it. */
export function documentFacts(
  doc: LedgerDocument,
  addresses: Readonly<Record<string, string>>,
): TemplateResult {
  return html`${warning(doc)}${facts(doc, addresses)}${amounts(doc)}${doc.lines?.length ? lineTable(doc) : nothing}`;
}

function warning(doc: LedgerDocument): TemplateResult | typeof nothing {
  const { status, statusReason, pendingAction, cancelRequestDate = '', rejectRequestDate = '' } = doc;
  const box = (tone: Tone, text: unknown) => html`<p class="acc-dr-warn" data-tone=${tone}>${text}</p>`;
  const request = (what: string, date: string) =>
    box(
      'wait',
      html`تنبيه: يوجد ${what} معلق على هذا المستند في البوابة (${ltr(date.slice(0, 10))}) — تأكد من نتيجته النهائية قبل تقديم الإقرار.`,
    );
  if (status && status !== 'valid')
    return box(
      'bad',
      `هذا المستند مستبعد تلقائياً من جميع التقارير والإقرارات الضريبية (نموذج 10، نموذج 41، الإقرار السنوي، ميزان المراجعة) لأن حالته على البوابة: ${STATUSES[status] ?? status}${statusReason ? ` — السبب: ${statusReason}` : ''}`,
    );
  if (isTaxOpen(doc))
    return box('wait', 'لم تصل تفاصيل ضريبة هذا المستند من البوابة بعد، فالمعروف منه إجماليه فقط.');
  if (pendingAction === 'cancel_requested') return request('طلب إلغاء', cancelRequestDate);
  if (pendingAction === 'reject_requested') return request('طلب رفض', rejectRequestDate);
  return nothing;
}

function facts(doc: LedgerDocument, addresses: Readonly<Record<string, string>>): TemplateResult {
  const { direction, isManual, status, dateIssued, counterpartyName, currency, fxRate, notes } = doc;
  const isPurchase = direction === 'purchase';
  const ways = [
    isPurchase ? 'مشتريات (واردة)' : 'مبيعات (صادرة)',
    isManual ? 'يدوي/استيراد' : 'البوابة',
    STATUSES[status] ?? status,
  ];
  const typed = addresses[doc.uuid || doc.internalId];
  const address = isPurchase ? doc.issuerAddr : typed || doc.receiverAddr;
  const fact = (label: string, value: unknown, shape: 'wide' | '' = '') =>
    html`<div class=${shape || nothing}><dt>${label}</dt><dd>${value}</dd></div>`;
  return html`<dl class="facts">
    ${fact('الاتجاه والمصدر', ways.join(' · '), 'wide')}
    ${fact(isPurchase ? 'المورد' : 'العميل', html`<bdi>${counterpartyName || '—'}</bdi>`, 'wide')}
    ${fact('تاريخ الإصدار', ltr(dateIssued.slice(0, 10) || '—'))}
    ${fact(`الرقم الضريبي ${isPurchase ? 'للمورد' : 'للعميل'}`, ltr(doc.counterpartyRin || doc.counterpartyNationalId || '—'))}
    ${
      currency && currency !== 'EGP'
        ? fact(
            'العملة وسعر الصرف',
            html`${ltr(`${currency} × ${fxRate}`)} (الأصل: ${ltr(formatMoney(doc.foreignTotalAmount ?? 0, currency))})`,
            'wide',
          )
        : nothing
    }
    ${address ? fact('العنوان', html`<bdi>${address}</bdi>`, 'wide') : nothing}
    ${notes ? fact('ملاحظات', html`<bdi>${notes}</bdi>`, 'wide') : nothing}
  </dl>`;
}

function amounts(doc: LedgerDocument): TemplateResult {
  const { netAmount, vatAmount, scheduleTax, whtAmount, whtRate, totalAmount } = doc;
  const sum = (label: string, amount: number, shape: 'total' | '' = '') =>
    html`<div class=${shape || nothing}><dt>${label}</dt><dd>${money(amount)}</dd></div>`;
  const other = otherCharges(doc);
  return html`<dl class="acc-sum">
    ${isTaxUntold(doc) ? nothing : html`${sum('صافي القيمة (ج.م)', netAmount)} ${sum('ضريبة القيمة المضافة (T1)', vatAmount)}`}
    ${scheduleTax > 0 ? sum('ضريبة الجدول (T2/T3)', scheduleTax) : nothing}
    ${other ? sum(other > 0 ? 'رسوم أخرى' : 'خصومات أخرى', other) : nothing}
    ${whtAmount > 0 ? sum(`خصم تحت حساب الضريبة (T4 · ${whtRate || 0}%)`, whtAmount) : nothing}
    ${sum('الإجمالي النهائي (ج.م)', totalAmount, 'total')}
  </dl>`;
}

function lineTable(doc: LedgerDocument): TemplateResult {
  const lines = wholeLinesOf(doc);
  return html`<section>
    <h3>بنود المستند (${lines.length})</h3>
    <table class="acc-table">
      <thead><tr>${['البند', 'الصافي', 'الضريبة', 'النسبة'].map((title) => html`<th>${title}</th>`)}</tr></thead>
      <tbody>${lines.map(
        ({ desc, net, tax, taxType, rate }) => html`<tr>
          <td><bdi>${cut(desc || 'صنف', DESCRIPTION_LENGTH)}</bdi></td>
          <td class="amount">${figure(net)}</td>
          <td class="amount">${figure(tax)}</td>
          <td class="date">${ltr(`${taxType || 'T1'} ${rate || 0}%`)}</td>
        </tr>`,
      )}</tbody>
    </table>
  </section>`;
}
