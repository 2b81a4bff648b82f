import { booksLoader } from '../../src/accounting/books';
import { emptyForm as emptyDocument } from '../../src/accounting/composer/manual-form';
import { BOOKS } from '../../src/accounting/records';
import type { Composing } from '../../src/accounting/view/composer/composing';
import { saveDocument } from '../../src/accounting/view/composer/save';
import { backupEngine } from '../../src/backup/engine';
import { deviceOf } from '../../src/backup/envelope/counts';
import { leftAtOthers } from '../../src/backup/listed';
import { isOwnState, ownOrigins } from '../../src/backup/origins';
import { accountApplied } from '../../src/core/account/runtime';
import { isNote } from '../../src/documents/note';
import { editForm, editPatch } from '../../src/queue/edit-form';
import type { QueueItem } from '../../src/queue/records';
import { type QueueRow, queueTable } from '../../src/queue/table';
import { QueueControl } from '../../src/queue/view/queue-control';
import { queueRow } from '../../src/queue/view/queue-row';
import { copyOf } from '../../src/quick-invoice/copied-form';
import { emptyForm, type QuickForm } from '../../src/quick-invoice/quick-form';
import { messageOf } from '../../src/quick-invoice/quick-message';
import { templateOf, templateToCopy } from '../../src/quick-invoice/template';
import { loadComposer } from '../../src/quick-invoice/view/known-invoices';
import { type Platform, platform, usePlatform } from '../../src/shared/platform';
import { send } from '../../src/shared/send';
import { companyRecord } from '../../src/shared/storage';
import { normalizeExpenseDef } from '../../src/tax-engine/expenses/expense-definition';
import { booksThread } from '../fakes/books-thread';
import { EXTENSION_ID, type FakePlatform, fakeEvent } from '../fakes/platform';
import type { Sale } from './accountant';
import { buttonsIn } from './buttons';
import { CODE, PIECE, VAT } from './goods';

/**
 * One of the owner's computers: the extension's whole worker, and what he does on its pages. A start loads this module
 * anew, so that it knows nothing but what the computer has stored.
 */

export { backupEngine as backup } from '../../src/backup/engine';
export { send } from '../../src/shared/send';

const OWN_PAGE = { id: EXTENSION_ID, origin: `chrome-extension://${EXTENSION_ID}` };
const COMPANY = '123456789';
const piecesIn = (total = 0) => Math.round(total / (PIECE * (1 + VAT)));

const onAlarm = fakeEvent();
const loadBooks = booksLoader(booksThread());

export async function start(stored: FakePlatform): Promise<void> {
  const onMessage = fakeEvent();
  const sendMessage = (message: object) =>
    new Promise((reply) => {
      if (!onMessage.emit(message, OWN_PAGE, reply).includes(true)) reply(undefined);
    });
  usePlatform({
    ...stored,
    runtime: Object.assign(Object.create(stored.runtime), { onMessage, sendMessage }),
    alarms: { ...stored.alarms, onAlarm },
  } as unknown as Platform);
  await import('../../src/entries/background');
  await accountApplied();
}

export function ring(alarm: string): void {
  onAlarm.emit({ name: alarm });
}

/** The keys of a test need no strength. */
const QUICKLY = { iterations: 1000 };

export async function backUp(): Promise<void> {
  await backupEngine.autoBackup('', 'action', QUICKLY);
}

/** What the page offers of the owner's other computers; where he wants it, the latest of them at any rate. */
export async function takeBackups(isWanted = false): Promise<void> {
  const origins = await ownOrigins();
  const listed = await backupEngine.cloudSnapshots();
  const isOthers = ({ snapshot_id: snapshotId, ...one }: (typeof listed)[number]) =>
    !isOwnState(origins, { snapshotId, device: deviceOf(one) });
  const offered = isWanted ? listed.filter(isOthers) : leftAtOthers(listed, origins);
  if (!offered[0]) return;
  await backupEngine.restoreSnapshot(offered[0].snapshot_id, QUICKLY);
  if (!isWanted) await takeBackups();
}

/** An invoice's row, with what the owner can do there. */
export interface Invoice extends QueueRow {
  goods: string;
  pieces: number;
  isNote: boolean;
  /** By how many pieces its source has changed it since it left. */
  change: number | null;
  control: QueueControl;
  buttons: ReadonlyMap<string, () => unknown>;
}

export function invoices(): Invoice[] {
  const { records } = (platform as FakePlatform).storage.local;
  const control = new QueueControl(() => undefined);
  control.take(records);
  const nothing = () => undefined;
  const actions = {
    ...{ write: nothing, edit: nothing, mapCodes: nothing, print: nothing, share: nothing, credit: nothing },
    takesInvoices: () => true,
    copy,
  };
  return queueTable(records, 'all').rows.map((row) => {
    const { document, source_change: change } = row.item;
    return {
      ...row,
      control,
      goods: document?.invoiceLines?.[0]?.description ?? '',
      pieces: piecesIn(Number(row.item.total) || 0),
      isNote: isNote(document),
      change: change ? piecesIn(change.total - change.before) : null,
      buttons: buttonsIn(queueRow(row, control, actions)),
    };
  });
}

/** With the amount that the row tells. */
export async function copy(item: QueueItem, pieces = piecesIn(item.source_change?.total)): Promise<void> {
  const { context, number } = await loadComposer();
  const form = { ...copyOf(templateToCopy(item), number, context.defaultCode), sameSale: 'yes' };
  await write(pieces ? withPieces(form, pieces) : form);
}

export async function credit(item: QueueItem, pieces: number): Promise<void> {
  const { number } = await loadComposer();
  await write({ ...withPieces(copyOf(templateOf(item), number, CODE), pieces), kind: 'credit' });
}

export async function writeInvoice({ goods, pieces }: Sale, isApproved: boolean): Promise<void> {
  const { number } = await loadComposer();
  const form = emptyForm(number, CODE);
  const lines = form.lines.map((line) => ({ ...line, description: goods }));
  await write(withPieces({ ...form, buyerType: 'P', buyerName: 'Mona', lines }, pieces), isApproved);
}

async function write(form: QuickForm, isApproved = true): Promise<void> {
  const wishes = { approve_now: isApproved, sign_now: isApproved };
  await send('local-quick-invoice-create', { invoice: messageOf(form, CODE), ...wishes });
}

function withPieces(form: QuickForm, pieces: number): QuickForm {
  const amount = { quantity: String(pieces), unitPrice: String(PIECE) };
  return { ...form, lines: form.lines.map((line) => ({ ...line, ...amount })) };
}

/** In the dialog, where the owner changes nothing but the quantity. */
export async function edit(item: QueueItem, quantity: number): Promise<void> {
  const { docKind, withholding, references, lines, ...fields } = editForm(item);
  const form = new FormData();
  const type = (typed: object) => {
    for (const [name, value] of Object.entries(typed)) form.append(name, String(value));
  };
  type({ docKind: docKind.chosen, withholding: withholding.chosen, ...fields });
  for (const reference of references) type({ reference });
  for (const [line, { tax, tableTax, ...typed }] of lines.entries())
    type({ ...typed, line, tax: tax.chosen, tableTax: tableTax.chosen, quantity });
  await send('local-invoice-edit', { id: item.id, patch: editPatch(item, form) });
}

interface Typed {
  direction: 'sale' | 'purchase';
  number: string;
  party: string;
  /** Empty for a buyer who has none. */
  taxNumber: string;
  pieces: number;
  /** Today unless it is said. */
  day?: string;
}

async function change(field: keyof typeof BOOKS, changed: never): Promise<boolean> {
  await companyRecord(BOOKS[field], COMPANY).change(changed);
  return true;
}

export async function spend(amount: number): Promise<void> {
  const expense = normalizeExpenseDef({ amount });
  await companyRecord(BOOKS.expenses, COMPANY).change((stored = []) => [expense, ...stored]);
}

/** Stores a document in the books, as the owner types it there. */
export async function enter({ direction, number, party, taxNumber, pieces, day }: Typed): Promise<void> {
  const books = (await loadBooks(COMPANY))!;
  const form = emptyDocument(direction, number, books.records.prefs);
  const lines = [{ ...form.lines[0]!, qty: String(pieces), unitPrice: String(PIECE) }];
  const written = {
    counterpartyName: party,
    counterpartyRin: taxNumber,
    lines,
    ...(day && { dateIssued: day }),
  };
  const typed = { ...form, ...written };
  const composing = { work: { books, change }, form: typed, stored: '' } as unknown as Composing;
  const { missing } = await saveDocument(composing, false);
  if (missing) throw new Error(missing.text);
}

/** What the books say of a month. */
export async function monthOf(month: string) {
  const books = (await loadBooks(COMPANY))!;
  const { form } = await books.ask('vatReturn', { period: month, credit: null });
  const period = { preset: 'custom', fromYm: month, toYm: month };
  const { totals, profit } = await books.ask('overview', { period });
  const { salesNet: sales, outputVat, inputVat } = form;
  return { sales, outputVat, inputVat, purchases: totals.purchNetTotal, profit };
}
