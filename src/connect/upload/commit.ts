import { companyOf } from '../../company/company';
import type { LocalSettings } from '../../company/settings-record';
import type { AccountRecord } from '../../core/account/account-record';
import { renewTime } from '../../core/account/server';
import { isUntaxed } from '../../documents/vat-rate';
import type { ItemMap } from '../../item-codes/item-map';
import type { PutReply } from '../../localfirst/queue/replies';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, textOf } from '../../shared/records';
import { countReceived } from '../connections/received';
import { eachOnce } from './each-once';
import { invoicesOf } from './invoices';
import type { RowProblem, UploadedInvoice, UploadMapping, UploadReport } from './messages';
import { keptFile } from './parsed-file';
import { readyInvoice, taxOf } from './queue-item';
import { saveMapping } from './saved-mappings';
import { takenEarlier } from './taken-earlier';

/** Takes the invoices of a file into the queue, apart from those with a row that can't be read. */
export async function localUploadCommit(
  params: Fields,
  account: AccountRecord | undefined,
  map: ItemMap,
  settings: LocalSettings,
): Promise<{ ok: true; body: UploadReport } | Failure> {
  const file = keptFile(textOf(params.upload_id));
  if (!file) return { ok: false, error: 'UPLOAD_NOT_FOUND' };
  await renewTime();
  const mapping = mappingOf(params.mapping);
  const taxTypeOf = (code: string) => taxOf(code, map, settings).taxType;
  const invoicesInFile = eachOnce(invoicesOf(file, { ...mapping, untaxed: isUntaxed(settings) }, taxTypeOf));
  const read = invoicesInFile.map((invoice) =>
    readyInvoice(invoice, { uploadId: file.id, fields: mapping.fields }, map, settings),
  );

  const queue = ensureLocalAdapterForAccount(account);
  const sound = read.filter(({ entry }) => !['blocked', 'called_off'].includes(entry.status));
  // All in one turn: each one stores the whole queue and hands it to every open page.
  const earlier = await takenEarlier(sound, queue, companyOf(account));
  const fresh = sound.filter((invoice) => !earlier.has(invoice));
  const put = await queue.putAll(await Promise.all(fresh.map(({ item }) => item())));
  const replies = sound.map((invoice) => earlier.get(invoice) ?? put.shift()!);
  for (const [index, reply] of replies.entries()) {
    const { entry } = sound[index]!;
    Object.assign(entry, outcomeOf(reply, entry, mapping));
  }
  await countReceived(companyOf(account), replies.filter((reply) => reply.ok && !reply.duplicate).length);
  if (params.save_mapping === true) await saveMapping(file.headers, mapping);

  const invoices = read.map(({ entry }) => entry);
  const count = (status: UploadedInvoice['status']) =>
    invoices.filter((entry) => entry.status === status).length;
  const summary = {
    invoices: invoices.length,
    rows: file.dataRows.length,
    ready: count('ready'),
    needs_item_map: count('needs_item_map'),
    blocked: count('blocked') + count('changed'),
    called_off: count('called_off'),
  };
  return { ok: true, body: { ok: true, summary, invoices } };
}

function mappingOf(given: unknown): UploadMapping {
  const { fields, vat_default, price_tax } = fieldsOf(given);
  const named = Object.entries(fieldsOf(fields)).filter(([, header]) => typeof header === 'string');
  return {
    fields: Object.fromEntries(named) as UploadMapping['fields'],
    vat_default: vat_default === true,
    ...((price_tax === 'with' || price_tax === 'without') && { price_tax }),
  };
}

/** What the queue made of an invoice that could be read. */
function outcomeOf(
  reply: PutReply,
  { rows }: UploadedInvoice,
  { fields }: UploadMapping,
): Partial<UploadedInvoice> {
  if (!reply.ok) return { status: 'blocked', problems: [reply.error] };
  if (reply.same_content) return { status: 'already_exists', problems: [] };
  const column = fields.invoice_no;
  const taken: RowProblem = { row: rows[0]!, code: 'NUMBER_OF_ANOTHER_INVOICE', ...(column && { column }) };
  if (reply.duplicate) return { status: 'changed', problems: [], row_problems: [taken] };
  return { problems: reply.problems };
}
