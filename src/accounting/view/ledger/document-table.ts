import { ltr } from '../../../shared/view/ltr';
import { pill, type Tone } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { DocumentKind, LedgerDocument } from '../../../tax-engine/ledger-document';
import { withKeys } from '../parts/keys';
import { figure } from '../parts/money';
import { party, table } from '../parts/table';
import './ledger.css';

const KINDS: Record<DocumentKind, string> = {
  invoice: 'فاتورة',
  credit: 'إشعار دائن',
  debit: 'إشعار مدين',
  receipt: 'إيصال',
  customs: 'إفراج جمركي',
};

const STATES: Record<string, [text: string, tone: Tone]> = {
  valid: ['صالح', 'ok'],
  cancelled: ['ملغي', 'muted'],
  rejected: ['مرفوض', 'bad'],
  invalid: ['غير صالح', 'bad'],
  submitted: ['قيد المراجعة', 'wait'],
};

const RETURNS: Record<string, string> = { vat10: 'نموذج 10', wht41: 'نموذج 41', annual: 'الإقرار السنوي' };

const REQUESTS: Record<string, string> = { cancel_requested: 'طلب إلغاء', reject_requested: 'طلب رفض' };

export function documentTable(
  rows: readonly LedgerDocument[],
  open: (doc: LedgerDocument) => unknown,
): TemplateResult {
  return table<LedgerDocument>({
    shape: 'acc-ledger',
    entries: rows,
    open,
    keyOf: (doc) => doc.uuid || doc.id || `${doc.direction}|${doc.internalId}|${doc.dateIssued}`,
    rowClass: (doc) => (doc.status === 'valid' ? '' : 'acc-row-nonvalid'),
    columns: [
      { title: 'التاريخ', cell: 'date', value: (doc) => ltr(doc.dateIssued.slice(0, 10) || '—') },
      { title: 'الاتجاه / المصدر', cell: 'kind way', value: directionOf },
      { title: 'النوع', cell: 'kind', value: kindOf },
      { title: 'رقم المستند', cell: 'code', value: (doc) => ltr(doc.internalId || doc.uuid.slice(0, 10)) },
      { title: 'العميل / المورد', cell: 'name', value: partyOf },
      { title: 'الصافي (ج.م)', cell: 'amount net', value: (doc) => amountOf(doc, doc.netAmount) },
      { title: 'ق.م.ض', cell: 'amount vat', value: (doc) => amountOf(doc, doc.vatAmount) },
      { title: 'الإجمالي', cell: 'amount total', value: (doc) => amountOf(doc, doc.totalAmount) },
      { title: 'الحالة', cell: 'state', value: stateOf },
    ],
  });
}

function directionOf({ direction, isManual, kind }: LedgerDocument) {
  const isPurchase = direction === 'purchase';
  return html`<span class=${isPurchase ? 'acc-badge-purch' : 'acc-badge-sale'}>${isPurchase ? 'مشتريات' : 'مبيعات'}</span>${
    isManual
      ? html` <span class="acc-badge acc-badge-manual">${kind === 'customs' ? 'استيراد' : 'يدوي'}</span>`
      : nothing
  }`;
}

function kindOf({ kind }: LedgerDocument) {
  const text = KINDS[kind] ?? KINDS.invoice;
  return kind === 'invoice' ? text : html`<strong class="acc-badge-${kind}">${text}</strong>`;
}

function partyOf(doc: LedgerDocument) {
  const { counterpartyName, currency } = doc;
  const isForeign = currency && currency !== 'EGP';
  return html`${party(html`${counterpartyName || '—'}${isForeign ? html` · ${ltr(currency)}` : nothing}`)}${lateness(doc)}`;
}

/** The filed returns that don't hold the document as it is now. */
function lateness({ status, filedBefore = [] }: LedgerDocument) {
  if (!filedBefore.length) return nothing;
  const news = status === 'valid' ? 'ما وصلش غير بعد تقديم' : 'اتلغى أو اترفض بعد تقديم';
  return html`<small class="acc-late">${news} ${withKeys(filedBefore.map(returnName).join(' و'))}</small>`;
}

/** A credit note takes away; what doesn't count is struck through, without a sign. */
function amountOf({ status, kind }: LedgerDocument, amount: number) {
  if (status !== 'valid') return html`<span class="acc-amt-strike">${figure(amount)}</span>`;
  return figure(amount, kind === 'credit' ? '−' : kind === 'debit' ? '+' : '');
}

/** Of a return such as "vat10:2025-03". */
function returnName(id: string): string {
  const [form = '', period] = id.split(':');
  return `${RETURNS[form]} ${period}`;
}

function stateOf({ status, pendingAction = '', isRefused }: LedgerDocument) {
  if (isRefused) return pill('مرفوضة في الطابور', 'wait');
  const request = status === 'valid' && REQUESTS[pendingAction];
  const [text, tone] = request ? [request, 'wait' as const] : (STATES[status] ?? [status, 'muted' as const]);
  return pill(text, tone);
}
