import { nameNumber } from '../../company/tax-numbers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { type Fields, isFields } from '../../shared/records';
import { setRun } from '../../submissions/run-record';
import { RUN_TEXT } from '../../submissions/run-text';
import { RunStop, stopRun } from '../../submissions/stop';
import type { RunLogin } from '../cycle/portal-login';
import { type BuiltIssuer, buildIssuerFromProfile, type IssuerWish } from './build-issuer';

/** The login of a run, and the seller that was made of it. */
interface IssuerRun extends RunLogin {
  issuerBuilt?: BuiltIssuer;
}

/** The seller for the run's invoices, asked for once. Throws the run's stop when there can be none. */
export async function loadIssuer(run: IssuerRun): Promise<BuiltIssuer> {
  if (run.issuerBuilt) return run.issuerBuilt;
  run.issuerBuilt = await sellerFor(run);
  // What is stored tells as whom the account's own invoices go out.
  if (!run.isGuest) await setRun({ issuer: { ...run.issuerBuilt.info, rin: run.taxRin } });
  return run.issuerBuilt;
}

/** The seller with the branch and activity asked for. Throws the run's stop when there can be none. */
export async function sellerFor(run: IssuerRun, wish?: IssuerWish): Promise<BuiltIssuer> {
  const path = portalPath(PORTAL_PATHS.taxpayerLight, { rin: run.taxRin });
  const answer = guardPortal(await portalFetch(run.tabId, 'GET', path));
  const profile = answer.status === 200 ? answer.body : null;
  const built = buildIssuerFromProfile(profile, run.taxRin, run.branches, wish);
  if (!built.ok) throw stopFor(built.code);
  await nameNumber(run.taxRin, built.info.name);
  return built;
}

function stopFor(code: string) {
  if (code === 'SHAPE') return stopRun('blocked', 'PORTAL_CHANGED');
  // The portal's page is still that of another login.
  if (code === 'TAX_MISMATCH') return new RunStop('blocked', code, RUN_TEXT.PORTAL_PROFILE_MISSING);
  return stopRun('blocked', 'ISSUER_INCOMPLETE');
}

/** Whether the portal's data fill in the seller of a claimed invoice. */
export function needsIssuer(claim: { document: unknown; issuer_from_portal?: boolean }): boolean {
  const { document } = claim;
  if (!isFields(document)) return false;
  if ([claim, document].some(isMarked)) return true;
  const { issuer } = document;
  return !isFields(issuer) || (!issuer.id && !issuer.address);
}

function isMarked(part: object): boolean {
  const { issuer_from_portal, issuerFromPortal } = part as Fields;
  return issuer_from_portal === true || issuerFromPortal === true;
}

/** The document with this seller in front, and with his activity where it states none. */
export function applyIssuer(document: Fields, { issuer, activity }: BuiltIssuer): Fields {
  const { issuer: _, issuer_from_portal: _mark, issuerFromPortal: _other, ...rest } = document;
  if (!activity || rest.taxpayerActivityCode) return { issuer, ...rest };
  if ('taxpayerActivityCode' in rest) return { issuer, ...rest, taxpayerActivityCode: activity };
  const members = Object.entries(rest);
  const place = members.findIndex(([name]) => name === 'dateTimeIssued') + 1 || members.length;
  members.splice(place, 0, ['taxpayerActivityCode', activity]);
  return { issuer, ...Object.fromEntries(members) };
}
