import type { PortalDocInfo } from '../../portal/calls/answers';
import { reportSubmitted } from '../../queue/reports/submitted';
import type { SubmittedRecord } from '../records';
import { putSubmissions } from '../submitted';
import type { RunContext } from './context';

/** The portal has the invoice already, wherever it came from; its queue learns so. */
export async function takeListed(
  run: RunContext,
  { id, internal_id: internalId, claim_token }: { id: string; internal_id: string; claim_token?: string },
  copy: PortalDocInfo,
): Promise<void> {
  const record = { ...recordOfCopy(copy), item_id: id, claim_token };
  const [found] = await putSubmissions([{ internalId, record }], { rin: run.taxRin });
  await reportSubmitted(found!);
}

/** What is recorded of a document that the portal lists. */
export function recordOfCopy({ uuid, longId, submissionUuid }: PortalDocInfo): SubmittedRecord {
  return { state: 'submitted', uuid, longId, submission: submissionUuid, at: Date.now(), reported: false };
}
