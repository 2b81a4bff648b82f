import { systemNamed } from '../../shared/host-os';
import { isRecent } from '../../shared/recent';
import { fieldsOf, isFields, numberOf, textOf } from '../../shared/records';
import type { HostPolicy, HostStateRecord, UpdatingLease } from './host-records';

/** What is stored about the signing application and its updates. */
export interface HostRecords {
  state?: HostStateRecord;
  policy?: HostPolicy;
  lease?: UpdatingLease;
}

const LOWEST_VERSION = '1.0.0';
const LEASE_MS = 10 * 60_000;

export interface UpdateLine {
  text: string;
  /** The owner should let the application install its update. */
  required: boolean;
}

/**
 * One line about the automatic update of the signing application. Until a record tells of the
 * application, the answer to "token-status" does.
 */
export function updateLine({ state, policy, lease }: HostRecords, status: unknown, now: number): UpdateLine {
  const host = fieldsOf(state?.host ?? fieldsOf(status).host);
  const version = textOf(host.version);
  const versionEnd = version && ` · v${version}`;

  const updating = isActive(lease, now) || fieldsOf(host.update).state === 'applying';
  if (updating) return { text: 'جاري تحديث تطبيق التوقيع تلقائياً…', required: false };

  const system = systemNamed(textOf(host.os)) ?? '';
  const forSystem = (value: unknown) => (isFields(value) ? value[system] : value);
  const stated = textOf(forSystem(policy?.min));
  const lowest = stated && isBelow(LOWEST_VERSION, stated) ? stated : LOWEST_VERSION;
  const required = forSystem(policy?.required) === true || (version !== '' && isBelow(version, lowest));
  const text = required ? 'في تحديث مطلوب لتطبيق التوقيع' : 'التحديث التلقائي مفعّل';
  return { text: text + versionEnd, required };
}

function isActive(lease: UpdatingLease | undefined, now: number): boolean {
  const at = numberOf(lease?.at) ?? 0;
  return at !== 0 && isRecent(at, numberOf(lease?.ttlMs) || LEASE_MS, now);
}

/** Looks at the three numbers alone: what only a pre-release tells apart is no reason to alarm the owner. */
function isBelow(version: string, other: string): boolean {
  const ours = numbersOf(version);
  const theirs = numbersOf(other);
  for (const place of [0, 1, 2]) {
    const [a = 0, b = 0] = [ours[place], theirs[place]];
    if (a < b) return true;
    if (a > b) return false;
  }
  return false;
}

function numbersOf(version: string): number[] {
  return version.replace(/^v/i, '').split(/[+-]/, 1)[0]!.split('.').map(Number);
}
