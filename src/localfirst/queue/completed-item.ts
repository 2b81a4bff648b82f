import { withoutFalseId } from '../../documents/buyer';
import { documentProblems, documentWarnings } from '../../documents/checks/document-problems';
import { equationProblems } from '../../documents/checks/equation-problems';
import { type Problem, problemsGiven } from '../../documents/problem-codes';
import { codesFor, type ItemMap } from '../../item-codes/item-map';
import { isCodePending, linesOf } from '../../item-codes/line-codes';
import { isPulled } from '../../queue/item';
import { ITEM_CODE_PENDING_APPROVAL, ITEM_CODE_UNMAPPED } from '../../queue/status';
import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { completeDocument } from '../document/complete-document';
import { saidTotal } from '../document/said-total';
import type { LocalQueueItem } from './records';

/** One invoice as its source gives it. */
export interface Given {
  raw: Fields;
  fresh: LocalQueueItem;
  map: ItemMap;
}

/** What the queue keeps of it: a whole document, and what holds it back. */
export function completed({ fresh, raw, map }: Given) {
  const { document, problems, warnings } = fresh;
  if (!isFields(document)) return { problems: withPending(problems, isCodePending(raw)), warnings };
  const { document: complete, problems: found } = completeDocument(
    isPulled(fresh) ? withBuyer(document, raw) : document,
    codesFor(fresh.client, map),
  );
  const wantsCheck = raw.validate === true || Boolean(raw.normalized);
  const checked = wantsCheck ? evaluateProblems(complete) : { problems: [], warnings: [] };
  const isPending = isCodePending(raw) || linesOf(complete).some(isCodePending);
  const all = withPending([...problems, ...found, ...checked.problems], isPending);
  // A code that the tax authority still has to approve is not one that the owner has yet to choose.
  const told = isPending ? all.filter((code) => code !== ITEM_CODE_UNMAPPED) : all;
  const source_total = saidTotal(fresh, complete, told);
  return {
    document: complete as LocalQueueItem['document'],
    ...(source_total && { source_total }),
    problems: [...new Set(told)],
    warnings: [...new Set([...warnings, ...checked.warnings])],
  };
}

/** The buyer as far as his system knows him; this counts for no change of its invoice. */
function withBuyer(document: Fields, { buyer_address }: Fields): Fields {
  if (!isFields(document.receiver)) return document;
  const receiver = withoutFalseId(document.receiver);
  const address = { ...fieldsOf(receiver.address), ...fieldsOf(buyer_address) };
  return { ...document, receiver: isFields(buyer_address) ? { ...receiver, address } : receiver };
}

function withPending(problems: readonly Problem[], isPending: boolean): readonly Problem[] {
  return isPending && !problems.includes(ITEM_CODE_PENDING_APPROVAL)
    ? [...problems, ITEM_CODE_PENDING_APPROVAL]
    : problems;
}

function evaluateProblems(document: unknown) {
  return {
    problems: [...problemsGiven(equationProblems(document)), ...documentProblems(document)],
    warnings: documentWarnings(fieldsOf(document)),
  };
}
