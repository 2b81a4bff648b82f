import { booksLoader } from '../../src/accounting/books';
import { emptyForm } from '../../src/accounting/composer/manual-form';
import { entriesOf } from '../../src/accounting/entries';
import { THIS_YEAR } from '../../src/accounting/period/periods';
import { BOOKS } from '../../src/accounting/records';
import type { Composing } from '../../src/accounting/view/composer/composing';
import { saveDocument } from '../../src/accounting/view/composer/save';
import { writtenTwice } from '../../src/accounting/view/ledger/written-twice';
import type { Work } from '../../src/accounting/view/work';
import type { Numbered } from '../../src/quick-invoice/next-number';
import { companyRecord } from '../../src/shared/storage';
import { normalizeExpenseDef } from '../../src/tax-engine/expenses/expense-definition';
import { booksThread } from '../fakes/books-thread';
import { buttonsIn } from './buttons';
import { PIECE } from './goods';

/** What the owner does in his books at one of his computers. */

const COMPANY = '123456789';
const loadBooks = booksLoader(booksThread());
const openBooks = async () => (await loadBooks(COMPANY))!;

/** For the form of a new invoice. */
export const earlierSales = async (queued: readonly Numbered[]) =>
  (await openBooks()).ask('earlierSales', { queued });

interface Typed {
  direction: 'sale' | 'purchase';
  /** As the form proposes it unless it is said. */
  number?: string;
  party: string;
  /** Empty for a buyer who has none. */
  taxNumber: string;
  pieces: number;
  /** Today unless it is said. */
  day?: string;
}

async function workOn(): Promise<Work> {
  const change = async (field: keyof typeof BOOKS, changed: never) => {
    await companyRecord(BOOKS[field], COMPANY).change(changed);
    return true;
  };
  return { books: await openBooks(), change } as unknown as Work;
}

/** Stores a document, as the owner types it there, and gives its id. */
export async function enter({ direction, party, taxNumber, pieces, day, ...typed }: Typed): Promise<string> {
  const work = await workOn();
  const { books } = work;
  const help = await books.ask('composerHelp', { direction, taken: [] });
  const form = emptyForm(direction, typed.number ?? help.number, books.records.prefs);
  const written = {
    counterpartyName: party,
    counterpartyRin: taxNumber,
    lines: [{ ...form.lines[0]!, qty: String(pieces), unitPrice: String(PIECE) }],
    ...(day && { dateIssued: day }),
  };
  const composing = { work, help, form: { ...form, ...written }, stored: '' } as unknown as Composing;
  const { missing } = await saveDocument(composing, false);
  if (missing) throw new Error(missing.text);
  const [stored] = (await companyRecord(BOOKS.manualDocs, COMPANY).read()) ?? [];
  return stored!.uuid;
}

/**
 * Answers whether documents are one with the portal's, until no more is asked; of equal ones he doesn't care which.
 * Tells how often that was.
 */
export async function answerDoubts(isOnPortal: (own: string) => boolean): Promise<number> {
  for (let answers = 0; ; answers++) {
    const work = await workOn();
    const { twice } = await work.books.ask('ledger', { period: THIS_YEAR, filter: {} });
    const row = twice.rows.find(({ isOpen }) => isOpen);
    if (!row || answers === 99) return answers;
    const buttons = buttonsIn(writtenTwice(work)({ ...twice, counted: 1, rows: [row] }));
    await buttons.get(isOnPortal(row.own.uuid) ? 'هما نفس المستند' : 'دول مستندين')!();
  }
}

export async function spend(amount: number): Promise<void> {
  const expense = normalizeExpenseDef({ amount });
  await companyRecord(BOOKS.expenses, COMPANY).change((stored = []) => [expense, ...stored]);
}

export async function hire(name: string, grossMonthly: number, firstMonth: string): Promise<void> {
  const numbers = { nationalId: '', insuranceNo: '' };
  const employee = { id: `emp-${Date.now()}`, name, ...numbers, grossMonthly, firstMonth, insured: false };
  await companyRecord(BOOKS.employees, COMPANY).change((stored) => [...entriesOf(stored), employee]);
  await companyRecord(BOOKS.prefs, COMPANY).change((prefs) => ({ ...prefs, hasEmployees: true }));
}

/** Who is known at this computer, as he is paid last. */
export async function staff() {
  const { records } = await openBooks();
  const { employees } = records;
  return employees.filter(
    ({ id, raiseOf, firstMonth = '' }) =>
      !employees.some(
        (other) => (other.raiseOf || other.id) === (raiseOf || id) && (other.firstMonth ?? '') > firstMonth,
      ),
  );
}

export async function raise(
  earlier: Awaited<ReturnType<typeof staff>>[number],
  grossMonthly: number,
  firstMonth: string,
): Promise<void> {
  const raised = { ...earlier, id: `emp-${Date.now()}`, raiseOf: earlier.raiseOf || earlier.id! };
  await companyRecord(BOOKS.employees, COMPANY).change((stored) =>
    entriesOf(stored).flatMap((entry) =>
      entry.id === earlier.id ? [entry, { ...raised, grossMonthly, firstMonth }] : [entry],
    ),
  );
}

/** What the books say of a month. */
export async function monthOf(month: string) {
  const books = await openBooks();
  const { form } = await books.ask('vatReturn', { period: month, credit: null });
  const period = { preset: 'custom', fromYm: month, toYm: month };
  const { totals, profit } = await books.ask('overview', { period });
  const { totalGrossMonthly: wages } = await books.ask('payroll', month);
  const { salesNet: sales, outputVat, inputVat } = form;
  return { sales, outputVat, inputVat, purchases: totals.purchNetTotal, wages, profit };
}
