import { buildForm41Export, numberKind } from '../../exports/reports/form41';
import { invoicedExpenses } from '../../tax-engine/expenses/invoiced-expenses';
import { monthsOfQuarter } from '../../tax-engine/periods';
import { natureLabelForCode } from '../../tax-engine/withholding/nature-codes';
import type { WhtReportEntry } from '../../tax-engine/withholding/wht-form41';
import type { OpenBooks } from '../thread/open-books';
import type { BookFile } from './book-file';

/** A quarter's withholding return, and what is wrong with the sheet that declares it. */
export function form41Figures(books: OpenBooks, quarter: string) {
  const { entries, rows: _, ...totals } = books.form41(quarter);
  const { errors, warnings } = sheetOf(books, quarter).validation;
  return {
    ...totals,
    invoiced: declaredTwice(books, quarter, entries),
    counted: entries.filter(({ excluded }) => !excluded).length,
    entries: entries.map((entry) => ({
      ...entry,
      natureLabel: natureLabelForCode(entry.natureCode),
      number: [entry.rin, entry.nationalId ?? ''].find((number) => /\d/.test(number)) ?? '',
      takesNumber: !entry.excluded && takesNumber(books, entry),
    })),
    errors,
    warnings,
  };
}

export type Form41Figures = ReturnType<typeof form41Figures>;
export type Form41Entry = Form41Figures['entries'][number];

/** The registered payments that the return holds beside what may be their invoices, and those that the owner left out. */
function declaredTwice(books: OpenBooks, quarter: string, entries: readonly WhtReportEntry[]) {
  const declared = new Set(entries.filter(({ excluded }) => !excluded).map(({ entryId }) => entryId));
  const [first, , last] = monthsOfQuarter(quarter);
  return invoicedExpenses(books.docs, books.expenses, first, last).filter(
    ({ payment, invoice, isLeftOut }) =>
      (isLeftOut ? payment.whtAmount > 0 : declared.has(`exp:${payment.occurrenceKey}`)) &&
      (!invoice || declared.has(`inv:${invoice.uuid}`)),
  );
}

/** The source gives no number that the portal takes: the owner has to, and may correct what he gave. */
function takesNumber(
  { whtOverrides }: OpenBooks,
  { entryId, rin, nationalId = '' }: WhtReportEntry,
): boolean {
  const { rin: givenRin, nationalId: givenId } = whtOverrides[entryId] ?? {};
  return (
    Boolean(givenRin || givenId) || (numberKind(rin) !== 'rin' && numberKind(nationalId) !== 'nationalId')
  );
}

export function form41File(
  books: OpenBooks,
  { quarter, kind }: { quarter: string; kind: 'xlsx' | 'csv' },
): BookFile {
  return { name: `Form41_WHT_${quarter}.${kind}`, content: sheetOf(books, quarter)[kind] };
}

const sheetOf = (books: OpenBooks, quarter: string) =>
  buildForm41Export(books.form41(quarter), { quarterKey: quarter });
