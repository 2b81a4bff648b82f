import type { Probe } from '../pull/connected-system';
import { CONNECTED_SYSTEMS } from './connected-systems';
import type { ConnectionSettings } from './settings';

/** Whether the system can be read with these settings. */
export async function probe({ kind, ...access }: ConnectionSettings): Promise<Probe> {
  const error = CONNECTED_SYSTEMS[kind].missingKeys(access.credentials);
  if (error) return { ok: false, error };
  try {
    return await CONNECTED_SYSTEMS[kind].probe(access);
  } catch (failure) {
    return { ok: false, error: (failure instanceof Error && failure.message) || 'PROBE_FAILED' };
  }
}
