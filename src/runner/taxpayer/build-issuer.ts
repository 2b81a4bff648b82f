import { activeCodes, branchNumber, dayStart, usableBranches } from '../../company/branches';
import type { Address, Party } from '../../documents/tax-document';
import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { RunRecord } from '../../submissions/records';
import { arabicName, formatBranchAddress } from './address';

type IssuerFault = 'SHAPE' | 'TAX_MISMATCH' | 'NO_BRANCH' | 'ADDRESS_INCOMPLETE' | 'NAME_MISSING';

export interface BuiltIssuer {
  ok: true;
  issuer: Party;
  /** Empty when the branch has none. */
  activity: string;
  activities: string[];
  /** Every branch that could be used; one without a complete address has none here. */
  branches: { branchID: string; address: Address | null; activities: string[] }[];
  /** What the owner is told of it. */
  info: Required<Omit<NonNullable<RunRecord['issuer']>, 'rin'>>;
}

export type IssuerBuild = BuiltIssuer | { ok: false; code: IssuerFault };

/** What is taken where the taxpayer has it. */
export interface IssuerWish {
  branchId?: string;
  activityCode?: string;
}

/**
 * The seller of an invoice as the portal's own form fills it in, from the taxpayer's data there. The same
 * invoice gets the same seller on every run.
 */
export function buildIssuerFromProfile(
  profile: unknown,
  taxRin: string,
  branchesClaim: string | null,
  wish: IssuerWish = {},
  now = Date.now(),
): IssuerBuild {
  const { registrationNumber, taxpayerBranchs, namePrimaryLang, nameSecondaryLang } = fieldsOf(profile);
  if (!Array.isArray(taxpayerBranchs)) return { ok: false, code: 'SHAPE' };
  if (registrationNumber != null && digitsOf(registrationNumber) !== taxRin)
    return { ok: false, code: 'TAX_MISMATCH' };

  const today = dayStart(now) ?? now;
  const usable = usableBranches(taxpayerBranchs, branchesClaim, today);
  const chosen = usable.find((branch) => branchNumber(branch) === wish.branchId) ?? usable[0];
  if (!chosen) return { ok: false, code: 'NO_BRANCH' };
  const address = formatBranchAddress(chosen);
  if (!address) return { ok: false, code: 'ADDRESS_INCOMPLETE' };
  const name = arabicName(namePrimaryLang, nameSecondaryLang);
  if (!name) return { ok: false, code: 'NAME_MISSING' };

  const branches = usable.map((branch) => ({
    branchID: branchNumber(branch),
    address: formatBranchAddress(branch),
    activities: activeCodes(branch, today),
  }));
  // Never a sibling's: the portal refuses an activity that the branch doesn't have.
  const activities = activeCodes(chosen, today);
  const activity = activities.find((code) => code === wish.activityCode) ?? activities[0] ?? '';
  return {
    ok: true,
    issuer: { address, type: 'B', id: taxRin, name },
    activity,
    activities,
    branches,
    info: {
      name,
      branch: branchNumber(chosen),
      branches: usable.length,
      activity,
      activities: new Set(branches.flatMap((branch) => branch.activities)).size,
    },
  };
}
