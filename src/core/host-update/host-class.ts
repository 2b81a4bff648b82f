/*
 * Turns the reported host block, the version policy and the update lease into one verdict on
 * signing. hostState takes the first case that fits, from a running update through a missing
 * version and a too old application to a newer release, and ends at ok. It reads no storage and no
 * clock, so the same arguments give the same verdict.
 */
import { isFields, numberOf, textOf } from '../../shared/records';
import { type HostInfo, type HostPolicy, isLeaseActive, type UpdatingLease, updateOf } from './host-records';
import { compareVersions, higherVersion, osName } from './versions';

/** The lowest level of the messaging protocol that the extension works with. */
const EXT_HOST_PROTOCOL_MIN = 2;
const LOWEST_VERSION = '1.0.0';

/** Whether the signing application may sign now, and why not. */
export interface HostClass {
  cls: 'updating' | 'legacy' | 'too_old' | 'newer_available' | 'ok';
  signAllowed: boolean;
  /** An update has to be installed. */
  required: boolean;
  reason: string;
  /**
   * Null in the legacy class, even when a block without a version was passed in.
   */
  host: HostInfo | null;
  policy: HostPolicy | null;
  /** The version that is ready to install. */
  staged: string;
}

export function hostState(
  host: HostInfo | null,
  policy: HostPolicy | null,
  lease: UpdatingLease | null,
  now: number,
): HostClass {
  const staged = textOf(updateOf(host).staged);
  const known = { host, policy, staged };
  // Comes before the version checks, because an application that is otherwise current must not
  // sign while it is being replaced.
  if (isLeaseActive(lease, now)) {
    return {
      ...known,
      cls: 'updating',
      signAllowed: false,
      required: true,
      reason: 'HOST_UPDATING',
      staged: staged || textOf(lease?.version),
    };
  }

  const os = osName(textOf(host?.os));
  const version = textOf(host?.version).trim();
  if (!version) {
    const blocked = forSystem(policy?.legacy_blocked, os) === true;
    const reason = blocked ? 'LEGACY_BLOCKED' : 'LEGACY_HOST';
    return { cls: 'legacy', signAllowed: !blocked, required: false, reason, host: null, policy, staged: '' };
  }

  const tooOld = tooOldReason(version, numberOf(host?.protocol), policy, os);
  if (tooOld) return { ...known, cls: 'too_old', signAllowed: false, required: true, reason: tooOld };

  const latest = textOf(forSystem(policy?.latest, os));
  if (latest && compareVersions(version, latest) < 0) {
    const required = forSystem(policy?.required, os) === true;
    return { ...known, cls: 'newer_available', signAllowed: true, required, reason: 'HOST_NEWER_AVAILABLE' };
  }
  return { ...known, cls: 'ok', signAllowed: true, required: false, reason: '' };
}

function tooOldReason(
  version: string,
  protocol: number | null,
  policy: HostPolicy | null,
  os: string,
): string {
  // A missing protocol counts as too old, and it is judged before the version: 9.0.0 with protocol
  // 1 is still refused.
  if (protocol === null || protocol < EXT_HOST_PROTOCOL_MIN) return 'HOST_PROTOCOL_OLD';
  const revoked = forSystem(policy?.revoked, os);
  // Compared as trimmed text, not as versions, so an entry of 1.4.0 doesn't match a host that
  // reports v1.4.0.
  if (Array.isArray(revoked) && revoked.some((entry) => textOf(entry).trim() === version)) {
    return 'HOST_REVOKED';
  }
  // The policy can raise the floor but not lower it: a min of 1.3.0 gives 1.3.0, a min of 0.1.0
  // leaves 1.0.0.
  const floor = higherVersion(LOWEST_VERSION, textOf(forSystem(policy?.min, os)));
  return compareVersions(version, floor) < 0 ? 'HOST_BELOW_MIN' : '';
}

/** A policy value counts for every system, unless it is a record of values by system. */
function forSystem(value: unknown, os: string): unknown {
  if (!isFields(value)) return value;
  // A system that the record doesn't name gets undefined, so a rule for windows leaves linux
  // alone. The own-property check keeps inherited names from passing as systems.
  return Object.hasOwn(value, os) ? value[os] : undefined;
}
