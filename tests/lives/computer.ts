import { backupEngine } from '../../src/backup/engine';
import { deviceOf } from '../../src/backup/envelope/counts';
import { leftAtOthers } from '../../src/backup/listed';
import { isOwnState, ownOrigins } from '../../src/backup/origins';
import { accountApplied } from '../../src/core/account/runtime';
import { isNote } from '../../src/documents/note';
import { pageNeighbours } from '../../src/navigation/view/page-neighbours';
import { editForm, editPatch } from '../../src/queue/edit-form';
import { canEdit } from '../../src/queue/item';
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
import { EXTENSION_ID, type FakePlatform, fakeEvent } from '../fakes/platform';
import type { Sale } from './accountant';
import { earlierSales } from './books';
import { buttonsIn } from './buttons';
import { CODE, PIECE, VAT } from './goods';

/**
 * One of the owner's computers: the extension's whole worker, and what he does on its pages. A start loads this module
 * anew, so that it knows nothing but what the computer has stored.
 */

export { backupEngine as backup } from '../../src/backup/engine';
export { send } from '../../src/shared/send';
export * from './books';

const OWN_PAGE = { id: EXTENSION_ID, origin: `chrome-extension://${EXTENSION_ID}` };
const piecesIn = (total = 0) => Math.round(total / (PIECE * (1 + VAT)));

const onAlarm = fakeEvent();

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
  Object.assign(pageNeighbours, { accounting: { earlierSales } });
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
    ...{ copy, replace: copy },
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

/** He takes the invoice as a pattern, and puts another customer and what that one buys into the form. */
export async function copyFor(item: QueueItem, buyerName: string, { goods, pieces }: Sale): Promise<void> {
  const { number } = await loadComposer();
  const form = copyOf(templateToCopy(item), number, CODE);
  const lines = form.lines.map((line) => ({ ...line, description: goods }));
  // He is asked only where it may be the same sale.
  const sameSale = form.sameSale === undefined ? undefined : 'no';
  const buyer = { buyerType: 'P' as const, buyerName, buyerId: '' };
  await write(withPieces({ ...form, ...buyer, kind: 'invoice', sameSale, lines }, pieces));
}

/** Which the form of a new invoice would propose. */
export const nextNumber = async () => (await loadComposer()).number;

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

/** In the dialog, where the owner changes nothing but the quantity, and says that this is right. */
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
  const total = quantity * PIECE * (1 + VAT);
  if (item.source_total && piecesIn(item.source_total.total) !== quantity) type({ keptTotal: total });
  await send('local-invoice-edit', { id: item.id, patch: editPatch(item, form) });
}

/** A spreadsheet of the owner's sales. What it says otherwise than his queue he is told to correct there. */
export async function upload(sheet: readonly (Sale & { number: string; day: string })[]): Promise<void> {
  const rows = sheet.map(({ number, day, goods, pieces }) =>
    [number, day, 'Mona', goods, CODE, pieces, PIECE, '14%'].join(),
  );
  const text = ['Invoice No,Date,Customer,Item,Item code,Qty,Price,VAT', ...rows].join('\n');
  const file = { file_name: 'sales.csv', file_b64: Buffer.from(text).toString('base64') };
  const preview = await send('local-upload-preview', { params: file });
  if (!preview?.ok) throw new Error(preview?.error);
  const { upload_id, mapping } = preview.body;
  const report = await send('local-upload-commit', { params: { upload_id, mapping } });
  if (!report?.ok) throw new Error(report?.error);
  for (const { status, number } of report.body.invoices) {
    if (status === 'blocked') throw new Error(JSON.stringify(report));
    const row = sheet.find((one) => one.number === number)!;
    const open = invoices().find(({ goods, item }) => goods === row.goods && canEdit(item));
    if (status === 'changed' && open && open.pieces !== row.pieces) await edit(open.item, row.pieces);
  }
}
