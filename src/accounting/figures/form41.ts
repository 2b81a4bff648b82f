import { buildForm41Export, numberKind } from '../../exports/reports/form41';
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
