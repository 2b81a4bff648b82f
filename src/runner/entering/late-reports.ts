import { changeSubmissions, type Submission } from '../../submissions/submitted';
import { findInRecent, isDeadPortalDoc } from '../portal/copies';
import type { RunContext } from './context';
import { recordOfCopy } from './listed';
import { reportAllSubmitted } from './reports';

/**
 * Reports documents of earlier runs. Another device may have entered an invalid one anew since, and its copy is
 * then the invoice's, not a second one.
 */
export async function reportLate(run: RunContext, submissions: readonly Submission[]): Promise<void> {
  for (const submission of submissions) {
    const { uuid = '', deadCopies = [] } = submission.record;
    const copy = await findInRecent(run, submission);
    if (!copy || !isDeadPortalDoc(copy)) continue;
    const dead = { uuid: undefined, deadCopies: [...deadCopies, uuid] };
    const next = await findInRecent(run, { ...submission, record: { ...submission.record, ...dead } });
    if (next && !isDeadPortalDoc(next))
      await changeSubmissions([submission], { ...dead, ...recordOfCopy(next) });
  }
  await reportAllSubmitted(run.queue, submissions);
}
