import type { PortalDocInfo } from '../../portal/calls/answers';
import { reportSubmitted } from '../../queue/reports/submitted';
import { findLiveInRecent } from '../portal/copies';
import type { SubmittedRecord } from '../records';
import { putSubmissions } from '../submitted';
import type { RunContext } from './context';

/** Whether the portal has the invoice by now, wherever it came from; its queue then learns so. */
export async function isListed(
  run: RunContext,
  { id, internal_id: internalId, claim_token }: { id: string; internal_id: string; claim_token?: string },
): Promise<boolean> {
  const copy = await findLiveInRecent(run, internalId);
  if (!copy?.uuid) return false;
  const record = { ...recordOfCopy(copy), item_id: id, claim_token };
  const [found] = await putSubmissions([{ internalId, record }], { rin: run.taxRin });
  await reportSubmitted(found!);
  return true;
}

/** What is recorded of a document that the portal lists. */
export function recordOfCopy({ uuid, longId, submissionUuid }: PortalDocInfo): SubmittedRecord {
  return { state: 'submitted', uuid, longId, submission: submissionUuid, at: Date.now(), reported: false };
}
