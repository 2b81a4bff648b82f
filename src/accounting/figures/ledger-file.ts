import { buildWorkbook } from '../../exports/analysis/analysis-workbook';
import { toExporterDoc } from '../../exports/document/from-ledger';
import { toArabicCsv } from '../../shared/csv';
import { type ArchiveFilter, filterArchiveDocs } from '../../tax-engine/archive-filter';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { ChosenPeriod } from '../records';
import { archiveOf } from '../thread/archived-documents';
import type { OpenBooks } from '../thread/open-books';

interface LedgerFileChoices {
  period: ChosenPeriod;
  filter: ArchiveFilter;
  kind: 'xlsx' | 'csv';
}

/** Every document that the ledger's filters let pass; a workbook holds of them the valid ones alone. */
export async function ledgerFile(books: OpenBooks, { period, filter, kind }: LedgerFileChoices) {
  const { range, docs } = books.summary(period);
  const listed = filterArchiveDocs(docs, filter);
  if (kind === 'csv') return { name: `quorvalen-ledger-${range.preset}.csv`, content: csvOf(listed) };
  const company = { ownRin: books.taxNumber, addrOverrides: books.addrOverrides };
  const whole = await archiveOf(books.taxNumber).withLines(listed);
  return {
    name: `quorvalen-ledger-${range.year}.xlsx`,
    content: buildWorkbook(
      whole.map((doc) => toExporterDoc(doc, company)),
      company,
    ).xlsx,
  };
}

function csvOf(docs: readonly LedgerDocument[]): string {
  return toArabicCsv(
    [
      ...['التاريخ', 'الاتجاه', 'المصدر', 'النوع', 'رقم المستند', 'العميل/المورد', 'الرقم الضريبي'],
      ...['العملة', 'الصافي (ج.م)', 'ق.م.ض', 'الإجمالي', 'الحالة'],
    ],
    docs.map((doc) => [
      doc.dateIssued.slice(0, 10),
      doc.direction,
      doc.isManual ? 'يدوي' : 'بوابة',
      doc.kind,
      doc.internalId || doc.uuid,
      doc.counterpartyName,
      doc.counterpartyRin,
      doc.currency || 'EGP',
      ...[doc.netAmount, doc.vatAmount, doc.totalAmount, doc.status],
    ]),
  );
}
