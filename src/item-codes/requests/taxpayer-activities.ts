import { docField } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { fieldsOf, listOf } from '../../shared/records';

/** The activity codes that the portal lists for the taxpayer; none when it doesn't tell. */
export async function taxpayerActivities(tabId: number, taxRin: string): Promise<string[]> {
  const { status, body } = await portalFetch(
    tabId,
    'GET',
    portalPath(PORTAL_PATHS.taxpayerLight, { rin: taxRin }),
  );
  if (status !== 200) return [];
  return listOf(fieldsOf(body).taxpayerBranchs)
    .flatMap((branch) => listOf(fieldsOf(branch).taxpayerActivities))
    .map((activity) => docField(fieldsOf(activity), ['activityTypeCode']));
}
