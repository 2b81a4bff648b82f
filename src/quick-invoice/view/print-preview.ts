import { namedSeller } from '../../queue/item';
import type { QueueItem } from '../../queue/records';
import { LINKS } from '../../shared/settings';
import { localArea, storageGet } from '../../shared/storage';
import { dialog, openDialog } from '../../shared/view/dialog';
import { html, show } from '../../shared/view/render';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizePrintableDoc, type PrintableInvoice } from '../printable';
import { SELLER_KEYS, type Seller, sellerOf } from '../seller';
import { summaryText } from '../summary-text';
import { invoiceSheet } from './invoice-sheet';

const DIALOG = 'qvn-print-modal';

/** Shows an invoice as it is printed. `own` is the owner's company where the caller knows it. */
export async function printTaxInvoice(invoice: QueueItem | LedgerDocument, own?: Seller): Promise<void> {
  const region = document.getElementById('print-preview');
  if (!region) return;
  const printable = await printableOf(invoice, own);
  show(
    region,
    dialog({
      id: DIALOG,
      shape: 'wide',
      title: 'معاينة وطباعة الفاتورة الضريبية (PDF)',
      body: html`<article id="qvn-print-content" tabindex="0" aria-label="الفاتورة">${invoiceSheet(printable)}</article>`,
      actions: html`<button type="button" class="primary" autofocus @click=${() => print(printable)}>
        طباعة / حفظ كملف PDF
      </button>`,
    }),
  );
  openDialog(DIALOG);
}

/** Opens the summary of an invoice in WhatsApp, where the owner chooses whom it goes to. */
export async function shareInvoiceWhatsApp(invoice: QueueItem | LedgerDocument, own?: Seller): Promise<void> {
  const text = encodeURIComponent(summaryText(await printableOf(invoice, own)));
  window.open(`${LINKS.whatsappShare}?text=${text}`, '_blank', 'noopener,noreferrer');
}

async function printableOf(invoice: QueueItem | LedgerDocument, own?: Seller): Promise<PrintableInvoice> {
  if (own) return normalizePrintableDoc(invoice, own);
  const known = await storageGet(localArea(), SELLER_KEYS).catch(() => ({}));
  const seller =
    'direction' in invoice
      ? sellerOf(known, invoice.uuid)
      : sellerOf(known, invoice.id, namedSeller(invoice));
  return normalizePrintableDoc(invoice, seller);
}

/** The browser names the file after the page's title. */
function print({ invNo, buyerName }: PrintableInvoice): void {
  const { title } = document;
  document.title = `فاتورة ${invNo} - ${buyerName}`;
  window.print();
  document.title = title;
}
