import { activeCodes, dayStart, usableBranches } from '../../company/branches';
import type { LoggedIn } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { fieldsOf, listOf } from '../../shared/records';

/** The activity codes of the branch that invoices go out under; none when the portal doesn't tell. */
export async function taxpayerActivities(tabId: number, { taxRin, branches }: LoggedIn): Promise<string[]> {
  const path = portalPath(PORTAL_PATHS.taxpayerLight, { rin: taxRin });
  const { status, body } = await portalFetch(tabId, 'GET', path);
  if (status !== 200) return [];
  const today = dayStart(Date.now()) ?? 0;
  const [branch] = usableBranches(listOf(fieldsOf(body).taxpayerBranchs), branches, today);
  return branch ? activeCodes(branch, today) : [];
}
