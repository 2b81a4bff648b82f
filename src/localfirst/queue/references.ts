import type { Company } from '../../company/company';
import { exceedsInvoices } from '../../documents/credit-amount';
import type { Problem } from '../../documents/problem-codes';
import { isPortalId } from '../../portal/calls/answers';
import type { Part } from '../../queue/problems';
import { REFERENCE_NOT_VALID_YET, REFERENCE_PROBLEMS, type Referred } from '../../queue/referred';
import { haveOtherBuyers, likenessOf } from '../../runner/portal/likeness';
import { groupBy } from '../../shared/group-by';
import { isRecent } from '../../shared/recent';
import { fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { westernDigits } from '../../shared/typed-figure';
import { invoiceProblems } from '../document/invoice-problems';
import { cameTogether, idAtSource } from './item-identity';
import { lastOf } from './known-sales';
import type { LocalQueue } from './local-queue';
import { type LocalQueueItem, wasRefused } from './records';
import { settledAmong, settledOnPortal } from './settled';
import { isGivenUp } from './shared-number';

/** Credit and debit notes leave with the portal's ids of their invoices, and not before these are valid. */

const LOOK_AGAIN_MS = 60 * 60_000;
const CANCELLED: Referred = { code: 'REFERENCE_CANCELLED' };
const OPEN: readonly string[] = ['review', 'approved'];
/** The portal has them, or may have. */
const GONE: readonly string[] = ['signing', 'posting', 'submitted', 'valid', 'duplicate', 'attention'];

/** The portal has this note, or gets it as it is: one that waits for its sale's invoice may yet follow to a copy. */
export function isStanding({ status, problems, original_id }: LocalQueueItem): boolean {
  const isReady = status === 'approved' && problems.length === 0 && !original_id;
  return isReady || GONE.includes(status);
}

/** Notes in every open note where its invoices stand. What this device doesn't know, a run finds out. */
export async function followReferences({ items, company }: Pick<LocalQueue, 'items' | 'company'>) {
  const all = [...items.values()];
  const notes = all.filter(
    (item) => OPEN.includes(item.status) && (item.referred || referencesOf(item).length),
  );
  if (notes.length === 0) return;
  const numbers = new Set(notes.flatMap(numbersIn).map(westernDigits));
  const held = groupBy(
    all.filter(({ internal_id }) => numbers.has(westernDigits(internal_id))),
    ({ internal_id }) => westernDigits(internal_id),
  );
  const settled = await settledAmong(
    notes.flatMap((note) => numbersIn(note).flatMap((number) => namedSales(number, note))),
    company,
  );
  const originals = await originalsOf(notes, items, company);
  const salesOf = (note: LocalQueueItem, number: string) => {
    // Its system may call the invoice otherwise by now, and its owner's copy has another number.
    const original = number === referencesOf(note)[0] && originals.get(note);
    return original
      ? [original]
      : [
          ...(held.get(westernDigits(number)) ?? []).filter(({ client }) => client === note.client),
          ...namedSales(number, note).flatMap((sale) => settled(sale) ?? []),
        ];
  };
  const onPortal = new Map(all.filter(({ uuid }) => uuid).map((item) => [item.uuid.toUpperCase(), item]));
  const sought = notes
    .flatMap(referencesOf)
    .filter((one) => isPortalId(one) && !onPortal.has(one.toUpperCase()));
  for (const [uuid, item] of await settledOnPortal(new Set(sought.map((one) => one.toUpperCase())), company))
    onPortal.set(uuid, item);
  const credited = groupBy(
    all.filter((item) => GONE.includes(item.status) && referencesOf(item).length),
    invoicesOf,
  );
  for (const note of notes) {
    takeBuyer(
      note,
      numbersIn(note).flatMap((number) => salesOf(note, number)),
    );
    const sales = new Map(numbersIn(note).map((number) => [number, saleOf(note, salesOf(note, number))]));
    const standingOf = (name: string, sale = sales.get(name)): Referred => {
      if (isPortalId(name))
        return onPortal.get(name.toUpperCase())?.status === 'cancelled' ? CANCELLED : { uuid: name };
      return sale ? standing(note, sale) : seenByRun(note.referred?.[name]);
    };
    const referred = Object.fromEntries(
      referencesOf(note).map((name) => [name, withNews(standingOf(name), note.referred?.[name])]),
    );
    const told = Object.values(referred).flatMap(({ code }) =>
      code && code !== REFERENCE_NOT_VALID_YET ? code : [],
    );
    const others = note.problems.filter((code) => !REFERENCE_PROBLEMS.some((own) => own === code));
    Object.assign(note, { referred, problems: [...others, ...new Set(told)] });
    // A copy of the invoice may leave out what it gives back: only its owner can tell.
    if (note.status === 'approved' && originals.get(note)?.status === 'cancelled')
      Object.assign(note, { status: 'review', recalled: true });
    const invoices = referencesOf(note).map((one) => sales.get(one) ?? onPortal.get(one.toUpperCase()));
    const ids = invoicesOf(note);
    const beside = (ids && credited.get(ids)) || [];
    followAmount(note, told.length > 0 ? [] : invoices, beside);
    if (note.problems.length === 0) credited.set(ids, [...beside, note]);
  }
}

/**
 * Another invoice stands for a sale now, and may leave out what these give back: only their owner can tell. With
 * `areRejectedToo` also of those that he rejected, as their rows told him, because the former one was cancelled.
 */
export function recallNotes(
  items: ReadonlyMap<string, LocalQueueItem>,
  sale: LocalQueueItem,
  areRejectedToo: boolean = false,
): void {
  const id = idAtSource(sale.source_id ?? sale.id);
  const isRecalled = (note: LocalQueueItem) =>
    OPEN.includes(note.status) || (areRejectedToo && wasNeedless(note));
  for (const note of items.values())
    if (isRecalled(note) && note.original_id === id && !hasCorrected(note, 'references'))
      Object.assign(note, { status: 'review', recalled: true });
}

function wasNeedless(note: LocalQueueItem): boolean {
  return note.status === 'rejected' && !wasRefused(note) && note.problems.includes('REFERENCE_CANCELLED');
}

/** The invoices that their systems name by the id of the sale: the last that came of it. */
async function originalsOf(
  notes: readonly LocalQueueItem[],
  items: LocalQueue['items'],
  company: Company,
): Promise<ReadonlyMap<LocalQueueItem, LocalQueueItem>> {
  const named = notes.flatMap((note) =>
    note.original_id && !hasCorrected(note, 'references')
      ? [{ note, sale: { id: note.original_id, internal_id: '', doc_kind: 'invoice' as const } }]
      : [],
  );
  const settled = await settledAmong(
    named.map(({ sale }) => sale),
    company,
  );
  const originals = new Map<LocalQueueItem, LocalQueueItem>();
  for (const { note, sale } of named) {
    const last = await lastOf(sale, items, { company, settled });
    if (last) originals.set(note, last);
  }
  return originals;
}

/**
 * Holds a credit note that gives back more than is left of its invoices, as long as it does; its source may hold it for
 * more than these.
 */
function followAmount(
  note: LocalQueueItem,
  sales: readonly (LocalQueueItem | undefined)[],
  beside: readonly LocalQueueItem[],
): void {
  const { document, exceeds_invoices } = note;
  if (exceeds_invoices) note.problems = note.problems.filter((code) => code !== CREDIT_EXCEEDS_REFERENCED);
  delete note.exceeds_invoices;
  const known = sales.flatMap((sale) => sale ?? []);
  const areAll = known.length === listOf(fieldsOf(document).references).length;
  if (!areAll || note.problems.includes(CREDIT_EXCEEDS_REFERENCED) || !exceedsInvoices(note, known, beside))
    return;
  note.problems = [...note.problems, CREDIT_EXCEEDS_REFERENCED];
  note.exceeds_invoices = true;
}

const CREDIT_EXCEEDS_REFERENCED = 'CREDIT_EXCEEDS_REFERENCED';

/**
 * A system numbers each of its invoices once, so the buyer of a note is whoever its invoice names, also where the owner
 * has corrected him there.
 */
function takeBuyer(note: LocalQueueItem, sales: readonly LocalQueueItem[]): void {
  const { document } = note;
  if (hasCorrected(note, 'buyer')) return;
  const [sale, ...others] = sales.filter((one) => one.id !== note.id && cameTogether(note, one));
  const { receiver } = fieldsOf(sale?.document);
  if (!document || others.length > 0 || !isFields(receiver)) return;
  if (JSON.stringify(receiver) === JSON.stringify(fieldsOf(document).receiver)) return;
  const corrected = { ...document, receiver } as LocalQueueItem['document'];
  const [before, after]: readonly Problem[][] = [document, corrected].map((one) =>
    invoiceProblems(fieldsOf(one)),
  );
  const left = note.problems.filter((code) => !before!.includes(code));
  const added = after!.filter((code) => note.problems.includes(code) || !before!.includes(code));
  Object.assign(note, { document: corrected, problems: [...left, ...added] });
}

/** As the portal takes it; null while it has no id for one of the invoices. */
export function withPortalReferences({
  document,
  referred = {},
}: LocalQueueItem): LocalQueueItem['document'] | null {
  const references = listOf(fieldsOf(document).references).map(asText);
  if (!document || references.length === 0) return document;
  const ids = references.map((one) => (isPortalId(one) ? one : (referred[one]?.uuid ?? '')));
  return ids.includes('') ? null : { ...document, references: ids };
}

/** What a run found holds until the owner mends it; on an invoice that the portal still judges, another looks. */
function seenByRun(referred: Referred = {}): Referred {
  const { code, looked_at = 0 } = referred;
  const isOver = code === REFERENCE_NOT_VALID_YET && !isRecent(looked_at, LOOK_AGAIN_MS);
  return looked_at && !isOver ? referred : {};
}

/** A run may have seen it cancelled on the portal, before its own row knows. */
function withNews(referred: Referred, seen: Referred = {}): Referred {
  return referred.uuid && referred.uuid === seen.uuid ? seen : referred;
}

function hasCorrected({ corrected = [] }: LocalQueueItem, part: Part): boolean {
  return corrected.includes(part);
}

function referencesOf({ document, doc_kind }: LocalQueueItem): string[] {
  return doc_kind === 'invoice' ? listOf(fieldsOf(document).references).map(asText) : [];
}

function numbersIn(note: LocalQueueItem): string[] {
  return referencesOf(note).filter((one) => !isPortalId(one));
}

/** By their ids on the portal; empty while one of them has none. */
export function invoicesOf(note: LocalQueueItem): string {
  return listOf(fieldsOf(withPortalReferences(note)).references)
    .join()
    .toUpperCase();
}

/** In part or in full, by notes that he wrote here. */
export function isCreditedByOwner({ uuid }: LocalQueueItem, items: ReadonlyMap<string, LocalQueueItem>) {
  const isOn = (note: LocalQueueItem) =>
    note.source === 'manual' && isStanding(note) && invoicesOf(note).includes(uuid.toUpperCase());
  return uuid !== '' && [...items.values()].some(isOn);
}

/** It left the queue as an invoice or as an e-receipt, of the note's own company. */
const namedSales = (internal_id: string, { client }: LocalQueueItem) =>
  (['invoice', 'receipt'] as const).map((doc_kind) => ({ id: '', internal_id, doc_kind, client }));

/** The invoice of the same system, or a copy of it; undefined where only the portal can tell of it. */
function saleOf(note: LocalQueueItem, sales: readonly LocalQueueItem[]): LocalQueueItem | undefined {
  const own = sales.filter(
    (one) => one.id !== note.id && (one.source === note.source || cameTogether(note, one)),
  );
  const sale = own.find((one) => !isForAnother(note, one)) ?? own[0];
  // One that was entered by hand may have been rejected here for that.
  const isElsewhere = sale && (sale.status === 'duplicate' || (isGivenUp(sale) && !wasRefused(sale)));
  return isElsewhere ? undefined : sale;
}

function isForAnother(note: LocalQueueItem, { document }: LocalQueueItem): boolean {
  return haveOtherBuyers(likenessOf(document), likenessOf(note.document));
}

function standing(note: LocalQueueItem, sale: LocalQueueItem): Referred {
  if (sale.doc_kind === 'receipt') return { code: 'REFERENCE_IS_RECEIPT' };
  if (isForAnother(note, sale)) return { code: 'REFERENCE_PARTY_MISMATCH' };
  if (sale.status === 'valid' && sale.uuid) return { uuid: sale.uuid };
  if (sale.status === 'cancelled') return CANCELLED;
  const isRefused = sale.status === 'invalid' || sale.status === 'rejected';
  return { code: isRefused ? 'REFERENCE_REFUSED' : REFERENCE_NOT_VALID_YET };
}
