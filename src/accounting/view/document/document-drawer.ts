import { asSent } from '../../../archive/view/as-sent';
import { printTaxInvoice, shareInvoiceWhatsApp } from '../../../quick-invoice/view/print-preview';
import { closeDialog, dialog, openDialog } from '../../../shared/view/dialog';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { LedgerDocument } from '../../../tax-engine/ledger-document';
import { NO_NUMBER } from '../../companies';
import { nameOf } from '../company-name';
import { openComposer } from '../composer/composer';
import type { Work } from '../work';
import { documentFacts } from './document-facts';
import './document-drawer.css';

export const DRAWER = 'acc-inv-drawer';

const KINDS: Record<string, string> = {
  invoice: 'فاتورة إلكترونية',
  credit: 'إشعار دائن',
  debit: 'إشعار مدين',
  receipt: 'إيصال إلكتروني',
  customs: 'إذن إفراج جمركي (استيراد)',
};

/** Shows one document of the ledger, and what can be done with it. */
export async function openDocument(work: Work, listed: LedgerDocument): Promise<void> {
  // Without its lines it still says most.
  const doc = await work.books.ask('wholeDocument', listed).catch(() => listed);
  const region = document.getElementById('acc-inv-drawer-bg');
  if (!region) return;
  let isCopied = false;
  const paint = () => show(region, drawer(work, doc, isCopied, copyUuid));
  const copyUuid = async () => {
    try {
      await navigator.clipboard.writeText(doc.uuid);
      isCopied = true;
      paint();
    } catch {
      announce('المتصفح منع النسخ. حدّد الرقم وانسخه بنفسك.', 'bad');
    }
  };
  paint();
  openDialog(DRAWER);
}

function drawer(work: Work, doc: LedgerDocument, isCopied: boolean, copyUuid: () => unknown): TemplateResult {
  const { kind, internalId, isManual, uuid } = doc;
  return dialog({
    id: DRAWER,
    shape: 'drawer',
    title: html`<span id="acc-dr-title">${KINDS[kind] ?? 'مستند'} · ${internalId ? ltr(internalId) : 'بدون رقم داخلي'}</span>`,
    sub: html`<p class="acc-dr-id"><span id="acc-dr-sub">${isManual ? 'مستند يدوي · ' : nothing}${ltr(uuid || '—')}</span>${
      !isManual && uuid
        ? html`<button type="button" class="as-link" @click=${copyUuid}>${isCopied ? 'تم النسخ ✓' : 'نسخ رقم المستند على البوابة (UUID)'}</button>`
        : nothing
    }</p>`,
    close: { id: 'acc-dr-close', text: 'إغلاق التفاصيل' },
    body: html`<div id="acc-dr-body">${doc.isRefused ? refusal(work, doc) : nothing}${documentFacts(doc, work.books.records.addrOverrides)}</div>`,
    actions: documentActions(work, doc),
  });
}

/** No invoice was made of the sale. Whether there was one, only the owner knows. */
function refusal(work: Work, doc: LedgerDocument): TemplateResult {
  const keep = async () => {
    const isStored = await work.change(
      'manualDocs',
      (stored = []) =>
        stored.map((entry) => {
          const { queueItem, signingRequestedAt, ...kept } = entry;
          return queueItem === doc.queueItem ? kept : entry;
        }),
      'إبقاء بيع مرفوض في الطابور',
    );
    if (isStored) closeDialog(DRAWER);
    else announce(NOT_STORED, 'bad');
  };
  return html`<div class="acc-dr-warn" data-tone="wait">
    <p>إنت رفضت الفاتورة دي في طابور الفواتير فمتبعتتش للضرايب، ولسه محسوبة بيع في دفاترك وإقراراتك. البيع تم فعلاً؟</p>
    <div class="row">
      <button type="button" class="small" @click=${keep}>أيوه، يفضل في الدفاتر</button>
      <button type="button" class="small" @click=${() => remove(work, doc)}>لأ، احذفه</button>
    </div>
  </div>`;
}

function documentActions(work: Work, doc: LedgerDocument): TemplateResult {
  const compose = (start: { edited: LedgerDocument } | { copied: LedgerDocument }) => () => {
    closeDialog(DRAWER);
    void openComposer(work, start);
  };
  const { company } = work.books;
  const own = { name: nameOf(company), rin: company.rin === NO_NUMBER ? '' : company.rin };
  return html`<button type="button" class="primary" @click=${compose({ copied: doc })}>نسخ كفاتورة جديدة (برقم تلقائي)</button>
    <button type="button" @click=${async () => printTaxInvoice(await asSent(doc), own)}>طباعة / PDF</button>
    <button type="button" @click=${() => shareInvoiceWhatsApp(doc, own)}>مشاركة واتساب</button>
    ${
      doc.isManual
        ? html`<button type="button" @click=${compose({ edited: doc })}>تعديل المستند اليدوي</button>
            <button type="button" class="quiet" @click=${() => remove(work, doc)}>حذف المستند</button>`
        : nothing
    }`;
}

async function remove(work: Work, { id, uuid }: LedgerDocument): Promise<void> {
  const isStored = await work.change(
    'manualDocs',
    (stored = []) => stored.filter((doc) => (doc.id || doc.uuid) !== (id || uuid)),
    'حذف مستند يدوي',
  );
  if (isStored) closeDialog(DRAWER);
  else announce('تعذّر حذف المستند من هذا الجهاز، وهو موجود كما هو. أعد المحاولة.', 'bad');
}
