import type { loggedInTab } from '../portal/calls/portal-tabs';
import { isSameNumber } from '../shared/typed-figure';
import type { Submission } from '../submissions/submitted';
import { findInRecent } from './portal/copies';
import { areDifferent } from './portal/likeness';
import { readPortalDocDetailsInfo } from './verdicts/invalid-reasons';

type OpenTab = NonNullable<Awaited<ReturnType<typeof loggedInTab>>>;

/** The portal's document that the owner means, by its id where he gives one; else why there is none. */
export async function meantCopy(submission: Submission, uuid: string, { tabId, session }: OpenTab) {
  const { internalId } = submission;
  const { deadCopies, likeness } = submission.record;
  const copy = uuid
    ? await readPortalDocDetailsInfo(tabId, uuid, '')
    : await findInRecent({ tabId, taxRin: session.taxRin }, submission);
  if (!copy?.uuid) return 'NOT_LISTED';
  const isOther = likeness && areDifferent(copy.likeness, likeness);
  const isMeant = isSameNumber(copy.internalId, internalId) && !isOther && !deadCopies?.includes(copy.uuid);
  return isMeant ? copy : 'OTHER_DOCUMENT';
}
