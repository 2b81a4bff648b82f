import type { PortalDocInfo } from '../../portal/calls/answers';
import type { SubmittedRecord } from '../../submissions/records';
import { findSubmission, putSubmissions } from '../../submissions/submitted';
import { likenessOf } from '../portal/likeness';
import { invalidReasons } from '../verdicts/invalid-reasons';
import type { RunContext } from './context';
import { reportSubmitted } from './reports';

interface ListedInvoice {
  id: string;
  internal_id: string;
  claim_token?: string;
  document: unknown;
}

/** The portal has the invoice already, wherever it came from; its queue learns so. */
export async function takeListed(
  run: Pick<RunContext, 'queue' | 'taxRin'>,
  { id, internal_id: internalId, claim_token, document }: ListedInvoice,
  copy: PortalDocInfo,
): Promise<void> {
  const record = { ...recordOfCopy(copy), item_id: id, claim_token, likeness: likenessOf(document) };
  const [found] = await putSubmissions([{ internalId, record }], { rin: run.taxRin });
  await reportSubmitted(run.queue, found!);
}

/**
 * The portal has found what another device entered invalid, so the owner has to decide here, too. Only this
 * device is told: the other one may be entering the invoice anew. Of an attempt that this one knows, its owner
 * has been told before, and approved the invoice again.
 */
export async function takeInvalid(
  run: RunContext,
  { id, internal_id: internalId }: { id: string; internal_id: string },
  [copy, ...older]: readonly PortalDocInfo[],
): Promise<boolean> {
  const known = (await findSubmission(internalId, { rin: run.taxRin }))?.record;
  if (!copy?.uuid || (known && known.final !== 'invalid')) return false;
  if (known && [known.uuid, ...(known.deadCopies ?? [])].includes(copy.uuid)) return false;
  const { text } = await invalidReasons(run.tabId, copy.uuid);
  await run.queue.noteVerdict({ id, status: 'invalid', uuid: copy.uuid, errors: text });
  const deadCopies = older.map(({ uuid }) => uuid);
  const record = {
    ...recordOfCopy(copy),
    deadCopies,
    item_id: id,
    reported: true,
    final: 'invalid' as const,
  };
  await putSubmissions([{ internalId, record }], { rin: run.taxRin });
  return true;
}

/** What is recorded of a document that the portal lists. */
export function recordOfCopy({ uuid, longId, submissionUuid }: PortalDocInfo): SubmittedRecord {
  return { state: 'submitted', uuid, longId, submission: submissionUuid, at: Date.now(), reported: false };
}
