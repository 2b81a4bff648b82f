import { isTaxOpen } from '../../archive/document-gaps';
import { monthsOfPeriod } from '../../core-taxation/position/periods';
import { buildWorkbook } from '../../exports/analysis/analysis-workbook';
import type { ExporterDocument } from '../../exports/document/exporter-document';
import { buildPdfZip } from '../../exports/pdf/pdf-zip';
import type { SapUploadPackage } from '../../exports/upload-sheets/upload-sheets';
import { buildCsvFromRows } from '../../shared/csv';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';
import { doubtsOf, gapRows } from './gap-rows';
import { exporterDocuments, packageOf, type SheetChoice } from './upload-sheets';
import { type VatChoice, validDocuments, vatReturn } from './vat-return';

/** Each file: its name before and after the period, what it holds, and what is said once it was saved. */
type File = [name: string, ending: string, content: BookFile['content'], saved: string];

const OF_SHEETS = {
  sales_xlsx: ({ sales }) => [
    ...(['SAP_Sales_', '.xlsx', sales.xlsx] as const),
    `✓ تم تنزيل شيت المبيعات الرسمي لساب (الصفوف: ${sales.rows.length} · 24 عموداً .xlsx).`,
  ],
  sales_csv: ({ sales }) => [
    ...(['SAP_Sales_', '.csv', sales.csv] as const),
    `✓ تم تنزيل شيت المبيعات لساب بصيغة CSV UTF-8 (الصفوف: ${sales.rows.length}).`,
  ],
  purch_xlsx: ({ purchases }) => [
    ...(['SAP_Purchases_', '.xlsx', purchases.xlsx] as const),
    `✓ تم تنزيل شيت المشتريات الرسمي لساب (الصفوف: ${purchases.rows.length} · 24 عموداً .xlsx).`,
  ],
  purch_csv: ({ purchases }) => [
    ...(['SAP_Purchases_', '.csv', purchases.csv] as const),
    `✓ تم تنزيل شيت المشتريات لساب بصيغة CSV UTF-8 (الصفوف: ${purchases.rows.length}).`,
  ],
  bundle_zip: ({ bundleZip }) => [
    ...(['SAP_Model10_', '.zip', bundleZip] as const),
    '✓ تم تنزيل حزمة ساب الكاملة (ملفا المبيعات والمشتريات بصيغتي .xlsx و .csv).',
  ],
} satisfies Record<string, (sheets: SapUploadPackage) => File>;

const OF_DOCUMENTS = {
  analysis_xlsx: (docs, ownRin) => [
    ...(['quorvalen-model10-analysis-', '.xlsx', buildWorkbook(docs, ownRin).xlsx] as const),
    '✓ تم تنزيل ملف التحليل المحاسبي (5 أوراق .xlsx).',
  ],
  pdf_zip: (docs) => [
    ...(['quorvalen-invoices-', '.zip', buildPdfZip(docs)] as const),
    '✓ تم تنزيل أرشيف الفواتير المضغوط (PDF ZIP).',
  ],
} satisfies Record<string, (docs: ExporterDocument[], ownRin: string) => File>;

export type VatFile = keyof typeof OF_SHEETS | keyof typeof OF_DOCUMENTS;

/** A file of the return's documents. */
export async function vatFile(books: OpenBooks, { file, ...choice }: SheetChoice & { file: VatFile }) {
  const [name, ending, content, saved]: File =
    file in OF_SHEETS
      ? OF_SHEETS[file as keyof typeof OF_SHEETS](await packageOf(books, choice))
      : OF_DOCUMENTS[file as keyof typeof OF_DOCUMENTS](
          await exporterDocuments(books, choice.period),
          books.taxNumber,
        );
  const count = validDocuments(books, choice.period).filter(isTaxOpen).length;
  const without = count ? ` بدون مستندات لم تصل تفاصيل ضريبتها من البوابة بعد: ${count}.` : '';
  const doubts = doubtsOf(books, rangeOf(choice.period)).length;
  const twice = doubts ? ` وعندك مستندات كتبتها ممكن تكون مكررة مع البوابة: ${doubts}.` : '';
  return { name: `${name}${choice.period}${ending}`, content, saved: saved + without + twice };
}

function rangeOf(period: string) {
  const months = monthsOfPeriod(period);
  return { fromYm: months[0]!, toYm: months.at(-1)! };
}

/** The return's figures as the tab shows them. */
export function vatSummaryFile(books: OpenBooks, choice: VatChoice): BookFile {
  const { form, openTax } = vatReturn(books, choice);
  const rows = [
    ['البند', 'القيمة (ج.م)'],
    ['صافي المبيعات', form.salesNet],
    ['إشعارات دائنة مبيعات', form.creditNotesNet],
    ['إشعارات مدينة مبيعات', form.debitNotesNet],
    ['ضريبة المخرجات', form.outputVat],
    ['ضريبة الجدول', form.scheduleTax],
    ['مشتريات قابلة للخصم', form.purchDeductibleNet],
    ['ضريبة المدخلات', form.inputVat],
    ['رصيد دائن سابق', form.prevCredit],
    ['صافي المستحق', form.netPayable],
    ['رصيد دائن مرحّل', form.carryForwardCredit],
    ...gapRows(books, openTax, rangeOf(choice.period)),
  ];
  return { name: `quorvalen-vat10-summary-${choice.period}.csv`, content: buildCsvFromRows(rows) };
}
