import { archiveReader } from '../../archive/reader';
import type { QueuedInvoice } from '../../queue/invoice-queue';
import { REFERENCE_NOT_VALID_YET, type Referred, soughtNumbers } from '../../queue/referred';
import { rememberSkipped } from '../../queue/skipped';
import { fieldsOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { isSameNumber } from '../../shared/typed-figure';
import type { Likeness } from '../../submissions/records';
import { RunStop } from '../../submissions/stop';
import { isOwned, loadSubmitted } from '../../submissions/submitted';
import type { PortalCopy } from '../portal/copies';
import { haveOtherBuyers, likenessOf } from '../portal/likeness';
import { readPortalDocDetailsInfo } from '../verdicts/invalid-reasons';
import type { RunContext } from './context';

const DAY_MS = 24 * 60 * 60_000;
/** How many days before a note the portal's search looks for its invoice, four weeks at once. */
const DAYS_BEFORE = [28, 56, 84];

/**
 * Finds the invoices that notes refer to and that the queue doesn't know: they were entered by hand, by another
 * program or long ago. What comes of it is noted, so that the next run doesn't look again. Where the portal can't
 * be searched now, the notes wait, and no other invoice does.
 */
export async function findReferred(run: RunContext, candidates: readonly QueuedInvoice[]): Promise<void> {
  await noteCancelled(run, candidates);
  const seeking = candidates.filter((note) => soughtNumbers(note).length > 0);
  const waiting = new Map(seeking.map(({ id }) => [id, 'REFERENCE_NOT_SEARCHED']));
  try {
    for (const note of seeking) {
      for (const number of soughtNumbers(note))
        await run.queue.noteReferred(note.id, number, await findInvoice(run, note, number));
      waiting.delete(note.id);
    }
  } catch (failure) {
    if (!(failure instanceof RunStop) || failure.kind === 'wait_login') throw failure;
    await rememberSkipped(waiting, run.queue.company);
  }
}

/** The portal would refuse a note on an invoice that was cancelled since, and doesn't say so in words for its owner. */
async function noteCancelled({ queue, tabId }: RunContext, notes: readonly QueuedInvoice[]): Promise<void> {
  for (const { id, referred = {} } of notes)
    for (const [name, { uuid = '' }] of Object.entries(referred)) {
      const copy = await readPortalDocDetailsInfo(tabId, uuid, '');
      if (copy?.status.toLowerCase() === 'cancelled')
        await queue.noteReferred(id, name, { uuid, code: 'REFERENCE_CANCELLED' });
    }
}

async function findInvoice(run: RunContext, { document }: QueuedInvoice, number: string): Promise<Referred> {
  const buyer = likenessOf(document);
  const issued = parseTime(fieldsOf(document).dateTimeIssued) || Date.now();
  const daysBefore = (days: number) => new Date(issued - days * DAY_MS).toISOString();
  const places = [
    () => copiesOnRecord(run, number),
    () => run.findListed(number, daysBefore(0)),
    () => run.findListed(number, ...DAYS_BEFORE.map(daysBefore)),
  ];
  const copies = new Map<string, PortalCopy>();
  let found: Referred = {};
  for (const copiesIn of places) {
    for (const copy of await copiesIn()) copies.set(copy.uuid, copy);
    found = judge([...copies.values()], buyer);
    // A dead attempt, or another's invoice, may not be the only one.
    if (found.uuid || found.code === REFERENCE_NOT_VALID_YET) break;
  }
  return found;
}

/** Those that this device once entered or read, as they stand on the portal now. */
async function copiesOnRecord({ tabId, taxRin }: RunContext, number: string): Promise<PortalCopy[]> {
  const submitted = (await loadSubmitted()).filter(
    (one) => isSameNumber(one.internalId, number) && isOwned(one, { rin: taxRin }),
  );
  const read = await archiveReader(taxRin)
    .documents()
    // The portal's lists tell the same.
    .catch(() => []);
  const archived = read.filter(
    ({ internalId, direction, source }) =>
      isSameNumber(internalId, number) && direction === 'sale' && source === 'eta_portal',
  );
  const uuids = [...submitted.map(({ record }) => record.uuid ?? ''), ...archived.map(({ uuid }) => uuid)];
  const copies: PortalCopy[] = [];
  for (const uuid of new Set(uuids)) {
    const copy = await readPortalDocDetailsInfo(tabId, uuid, number);
    if (copy && isSameNumber(copy.internalId, number)) copies.push(copy);
  }
  return copies;
}

/** What the documents of the number come to for the note. */
function judge(copies: readonly PortalCopy[], buyer: Likeness): Referred {
  const invoices = copies.filter(({ likeness: { kind } }) => kind === 'invoice' || kind === '');
  if (invoices.length === 0) return { code: 'REFERENCE_NOT_FOUND' };
  const own = invoices.filter(
    ({ likeness }) => (likeness.buyerId || likeness.buyer) && !haveOtherBuyers(likeness, buyer),
  );
  if (own.length === 0) return { code: 'REFERENCE_PARTY_MISMATCH' };
  const inState = (state: string) => own.filter(({ status }) => status.toLowerCase() === state);
  const [valid, ...others] = inState('valid');
  if (valid) return others.length === 0 ? { uuid: valid.uuid } : { code: 'REFERENCE_AMBIGUOUS' };
  if (inState('submitted').length > 0) return { code: REFERENCE_NOT_VALID_YET };
  return { code: inState('cancelled').length > 0 ? 'REFERENCE_CANCELLED' : 'REFERENCE_REFUSED' };
}
