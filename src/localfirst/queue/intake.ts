import type { Company } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import { documentProblems, documentWarnings } from '../../documents/checks/document-problems';
import { equationProblems } from '../../documents/checks/equation-problems';
import { type ItemMap, KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { isCodePending, linesOf } from '../../item-codes/line-codes';
import { INVOICE_NUMBER_IN_USE, ITEM_CODE_PENDING_APPROVAL, ITEM_CODE_UNMAPPED } from '../../queue/status';
import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { completeDocument } from '../document/complete-document';
import { contentHashOf } from './item-identity';
import { freshItem, type LocalQueueItem } from './records';
import type { PutReply } from './replies';
import { settledAmong } from './settled';
import { isGivenUp, isOtherSale } from './shared-number';

/**
 * Takes invoices in, to wait for the owner. One that is here already stays as the owner and the run
 * left it, however often its source delivers it; only new content replaces one that still waits.
 */
export async function takeIn(
  items: Map<string, LocalQueueItem>,
  raws: readonly unknown[],
  company: Company,
): Promise<PutReply[]> {
  const given = raws.map(fieldsOf);
  const map = (await ownRecord(KEY_LOCAL_ITEM_MAP, company)) ?? {};
  const settled = await settledAmong(given.map(freshItem), company);
  const replies: PutReply[] = [];
  for (const raw of given) replies.push(await takeOne(items, raw, { map, settled }));
  return replies;
}

async function takeOne(
  items: Map<string, LocalQueueItem>,
  raw: Fields,
  { map, settled }: { map: ItemMap; settled: (invoice: LocalQueueItem) => LocalQueueItem | null },
): Promise<PutReply> {
  const fresh = freshItem(raw);
  if (!fresh.id || !fresh.internal_id) return { ok: false, error: 'BAD_ITEM' };
  fresh.content_hash ||= await contentHashOf(fresh.document);

  const held = items.get(fresh.id);
  const sameKind = (held?.given_kind ?? held?.doc_kind) === fresh.doc_kind;
  const sameContent = sameKind && held?.content_hash === fresh.content_hash;
  const isKept = held !== undefined && (held.status !== 'review' || sameContent);
  const known = isKept ? held : (sameNumber(items, fresh) ?? settled(fresh));
  const isTaken = !isKept && known !== null && known !== undefined && isOtherSale(known, fresh);
  if (known && !isTaken) {
    const { id, status, problems, content_hash } = known;
    const same_content = content_hash === fresh.content_hash;
    return { ok: true, id, duplicate: true, same_content, status, problems };
  }

  const item = { ...fresh, ...completed(fresh, raw, map) };
  if (isTaken && !isGivenUp(known)) item.problems = [...item.problems, INVOICE_NUMBER_IN_USE];
  // It is one more change of the same invoice, which keeps its place in the table.
  if (held) Object.assign(item, { ver: held.ver, seq: held.seq });
  items.set(item.id, item);
  return { ok: true, id: item.id, problems: item.problems };
}

/** Compares the short text first: a file of thousands of invoices asks this for each. */
function sameNumber(items: Map<string, LocalQueueItem>, { id, internal_id, doc_kind }: LocalQueueItem) {
  return [...items.values()].findLast(
    (other) =>
      other.internal_id === internal_id &&
      [other.doc_kind, other.given_kind].includes(doc_kind) &&
      other.id !== id,
  );
}

function completed({ document, problems, warnings }: LocalQueueItem, raw: Fields, map: ItemMap) {
  if (!isFields(document)) return { problems: withPending(problems, isCodePending(raw)), warnings };
  const { document: complete, problems: found } = completeDocument(document, map);
  const wantsCheck = raw.validate === true || Boolean(raw.normalized);
  const checked = wantsCheck ? evaluateProblems(complete) : { problems: [], warnings: [] };
  const isPending = isCodePending(raw) || linesOf(complete).some(isCodePending);
  const all = withPending([...problems, ...found, ...checked.problems], isPending);
  // A code that the tax authority still has to approve is not one that the owner has yet to choose.
  const told = isPending ? all.filter((code) => code !== ITEM_CODE_UNMAPPED) : all;
  return {
    document: complete as LocalQueueItem['document'],
    problems: [...new Set(told)],
    warnings: [...new Set([...warnings, ...checked.warnings])],
  };
}

function withPending(problems: readonly string[], isPending: boolean): readonly string[] {
  return isPending && !problems.includes(ITEM_CODE_PENDING_APPROVAL)
    ? [...problems, ITEM_CODE_PENDING_APPROVAL]
    : problems;
}

function evaluateProblems(document: unknown) {
  return {
    problems: [...equationProblems(document), ...documentProblems(document)],
    warnings: documentWarnings(fieldsOf(document)),
  };
}
