/*
 * Checks hostState as a pure function: every row hands it a host, a policy and a lease together
 * with a fixed time, and the verdict is squeezed into one line of text for comparison. No storage
 * or platform is involved.
 */
import { expect, test } from 'vitest';
import { hostState } from './host-class';
import type { HostInfo, HostPolicy, UpdatingLease } from './host-records';

const MINUTE = 60_000;
/**
 * A fixed time makes the ages of the leases exact, so the rows can sit right on the limit.
 */
const NOW = Date.UTC(2026, 0, 15);
/**
 * Protocol 2 is the lowest that is accepted, so rows built with this are decided by version,
 * policy or lease.
 */
const linux = (version: string) => ({ version, protocol: 2, os: 'linux' });

/**
 * With the default lease of 10 minutes, one begun 9 minutes ago still blocks signing, one begun
 * exactly 10 minutes ago has ended, and one stamped an hour ahead doesn't count. The value 'yes'
 * for required has no effect, since nothing but a real true makes an update required.
 */
const cases: [string, HostInfo | null, HostPolicy | null, UpdatingLease | null, string][] = [
  ['current', linux('1.4.0'), null, null, 'ok signs'],
  ['a version that is none', linux('abc'), null, null, 'too_old refuses required HOST_BELOW_MIN'],
  ['no protocol', { version: '9.0.0' }, null, null, 'too_old refuses required HOST_PROTOCOL_OLD'],
  [
    'old protocol',
    { version: '9.0.0', protocol: 1 },
    null,
    null,
    'too_old refuses required HOST_PROTOCOL_OLD',
  ],
  ['revoked', linux('1.4.0'), { revoked: [' 1.4.0 '] }, null, 'too_old refuses required HOST_REVOKED'],
  ['revoked is compared as text', linux('v1.4.0'), { revoked: ['1.4.0'] }, null, 'ok signs'],
  ['revoked elsewhere', linux('1.4.0'), { revoked: { windows: ['1.4.0'] } }, null, 'ok signs'],
  ['below the floor', linux('1.2.0'), { min: '1.3.0' }, null, 'too_old refuses required HOST_BELOW_MIN'],
  [
    'no policy lowers the floor',
    linux('0.9.0'),
    { min: '0.1.0' },
    null,
    'too_old refuses required HOST_BELOW_MIN',
  ],
  [
    'a floor of another system',
    { ...linux('1.2.0'), os: 'Darwin 23' },
    { min: { windows: '1.3.0' } },
    null,
    'ok signs',
  ],
  [
    'newer',
    linux('1.9.0'),
    { latest: '2.0.0', required: 'yes' },
    null,
    'newer_available signs HOST_NEWER_AVAILABLE',
  ],
  [
    'newer and required',
    linux('1.9.0'),
    { latest: '2.0.0', required: { linux: true } },
    null,
    'newer_available signs required HOST_NEWER_AVAILABLE',
  ],
  ['nothing known', null, null, null, 'legacy signs LEGACY_HOST'],
  ['nothing known, blocked', null, { legacy_blocked: true }, null, 'legacy refuses LEGACY_BLOCKED'],
  [
    'nothing known, blocked elsewhere',
    null,
    { legacy_blocked: { windows: true } },
    null,
    'legacy signs LEGACY_HOST',
  ],
  [
    'no version, blocked here',
    { os: 'Windows_NT' },
    { legacy_blocked: { windows: true } },
    null,
    'legacy refuses LEGACY_BLOCKED',
  ],
  [
    'installing',
    linux('1.4.0'),
    null,
    { version: '2.0.0', at: NOW - 9 * MINUTE },
    'updating refuses required HOST_UPDATING',
  ],
  [
    'a lease from before the clock was set back',
    linux('1.4.0'),
    null,
    { version: '2.0.0', at: NOW + 60 * MINUTE },
    'ok signs',
  ],
  ['lease run out', linux('1.4.0'), null, { version: '2.0.0', at: NOW - 10 * MINUTE }, 'ok signs'],
  [
    'short lease run out',
    linux('1.4.0'),
    null,
    { version: '2.0.0', at: NOW - MINUTE, ttlMs: MINUTE },
    'ok signs',
  ],
];

test.each(cases)('%s', (_name, host, policy, lease, expected) => {
  const { cls, signAllowed, required, reason } = hostState(host, policy, lease, NOW);
  // Filtering drops a false `required` and the empty reason of the ok class, so a current host
  // reads 'ok signs', while a refused one reads like 'too_old refuses required HOST_REVOKED'.
  const parts = [cls, signAllowed ? 'signs' : 'refuses', required && 'required', reason];
  expect(parts.filter(Boolean).join(' ')).toBe(expected);
});
