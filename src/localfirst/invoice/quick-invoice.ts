import { type Company, companyOf } from '../../company/company';
import { KEY_COMPANY_PROFILE } from '../../company/company-profile';
import { ownRecord } from '../../company/own-records';
import { nameNumber, nameOfNumber, numbersOf } from '../../company/tax-numbers';
import type { AccountRecord } from '../../core/account/account-record';
import { renewTime } from '../../core/account/server';
import { neighbours } from '../../core/neighbours';
import type { TaxDocument } from '../../documents/tax-document';
import { codesFor, KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { namedSeller } from '../../queue/item';
import type { Failure } from '../../shared/messages';
import { type Fields, listOf, textOf } from '../../shared/records';
import { asText, cut } from '../../shared/text';
import { invoiceProblems } from '../document/invoice-problems';
import { isLeftToCopy } from '../queue/copies';
import { takeIn } from '../queue/intake';
import type { PutReply } from '../queue/replies';
import { ensureLocalAdapterForAccount } from '../queue/runtime';
import { loadItems, queueTurn, saveItems } from '../queue/store';
import { quickDocument } from './quick-document';

const NUMBER_LENGTH = 25;

export type QuickInvoiceReply =
  | {
      ok: true;
      id: string;
      internal_id: string;
      status: 'approved' | 'queued_review';
      problems: readonly string[];
    }
  | Failure;

/** Takes an invoice that the owner wrote himself, and has it entered at once when he asks for it. */
export async function createQuickInvoice(
  account: AccountRecord,
  invoice: Fields,
  wants: { approval: boolean; run: boolean },
): Promise<QuickInvoiceReply> {
  const adapter = ensureLocalAdapterForAccount(account);
  const taken = await takeWritten(invoice, {
    company: companyOf(account),
    documentOf: quickDocument,
    put: (raw) => adapter.put(raw).catch(() => storeUnpublished(account, raw)),
    async giveUp(id) {
      const copied = adapter.item(id);
      if (copied && isLeftToCopy(copied)) await adapter.reject(id).catch(() => undefined);
    },
    approve: async (id) => wants.approval && (await adapter.approve(id).catch(() => null))?.ok === true,
  });
  if (taken.ok && taken.status === 'approved' && wants.run) neighbours.runner.kick('manual');
  return taken;
}

/** Where a written invoice goes, and who works out its document. */
interface Taker {
  company: Company;
  documentOf: typeof quickDocument;
  put(raw: Fields): Promise<PutReply>;
  /** Rejects an invoice that was copied, if only its copy can be entered. */
  giveUp(id: string): Promise<unknown>;
  /** Whether it may be entered; only asked for one without a problem. */
  approve(id: string): Promise<boolean>;
}

export async function takeWritten(
  invoice: Fields,
  { company, documentOf, put, giveUp, approve }: Taker,
): Promise<QuickInvoiceReply> {
  const internal_id = cut(asText(invoice.internal_id).trim(), NUMBER_LENGTH);
  if (!internal_id) return { ok: false, error: 'INVOICE_NO_REQUIRED' };
  if (listOf(invoice.lines).length === 0) return { ok: false, error: 'NO_LINES' };
  const doc_kind = invoice.doc_kind === 'receipt' ? 'receipt' : 'invoice';
  const client = await clientOf(invoice, company);
  // The till that the owner has named is his account's.
  if (client && doc_kind === 'receipt') return { ok: false, error: 'RECEIPT_OF_CLIENT' };
  const map = codesFor(client, (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {});
  const activity = client ? '' : await ownActivity(company);
  await renewTime();
  let document: TaxDocument;
  try {
    document = documentOf(invoice, internal_id, activity, map);
  } catch {
    return { ok: false, error: 'INVOICE_UNREADABLE' };
  }
  const problems = invoiceProblems({ ...document });
  const id = `qinv_${Date.now()}_${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;
  const { copy_of } = invoice;
  const taken = await put({
    ...{ id, internal_id, source: 'manual', doc_kind, problems, document, copy_of },
    ...{ client, from_books: Boolean(invoice.seller) },
  });
  if (!taken.ok) return taken;
  // The invoice that has this number stays as it is, and is not entered in place of the new one.
  if (taken.duplicate) return { ok: false, error: 'DUPLICATE_INVOICE_DIFFERENT_CONTENT' };
  if (copy_of) await giveUp(asText(copy_of));
  const isApproved = problems.length === 0 && (await approve(id));
  return { ok: true, id, internal_id, status: isApproved ? 'approved' : 'queued_review', problems };
}

/** While the company's key does not open, the invoice is kept all the same and waits for the owner. */
function storeUnpublished(account: AccountRecord, raw: Fields): Promise<PutReply> {
  return queueTurn(async () => {
    const company = companyOf(account);
    const stored = await loadItems(company);
    const [reply] = await takeIn(stored.items, [raw], company);
    await saveItems(stored, company);
    return reply!;
  });
}

/** The tax number of the books that the invoice comes from, where those aren't the account's own. */
async function clientOf(invoice: Fields, company: Company): Promise<string | undefined> {
  const [seller, name] = [invoice.seller, invoice.seller_name].map(asText) as [string, string];
  if (!seller) return undefined;
  // Books that were found by their number are called by that.
  if (name && !name.includes(seller) && !(await nameOfNumber(seller))) await nameNumber(seller, name);
  const { present } = await numbersOf(company);
  // Before anything has gone out, the first books that sent something count as the account's.
  const own = present ?? [...(await loadItems(company)).items.values()].map(namedSeller).find(Boolean);
  return own && own !== seller ? seller : undefined;
}

/** The first of the activities that the owner chose for the company; the run fills in a missing one. */
async function ownActivity(company: Company): Promise<string> {
  return textOf(listOf((await ownRecord(KEY_COMPANY_PROFILE, company))?.activities)[0]);
}
