import { localArea, storageGet } from '../../shared/storage';
import type { HostClass } from './host-class';
import { type HostInfo, hostCan, hostOf, KEY_HOST_STATE } from './host-records';
import { readHostState } from './host-state';
import { type HostUpdateRecord, KEY_HOST_UPDATE } from './update-record';

/** What decides about the next step of the signing application's update. */
export interface UpdateSituation {
  /** Null while no application is known that can update itself. */
  host: HostInfo | null;
  state: HostClass;
  record: HostUpdateRecord;
}

export async function readSituation(): Promise<UpdateSituation> {
  const [state, stored] = await Promise.all([
    readHostState(),
    storageGet(localArea(), [KEY_HOST_STATE, KEY_HOST_UPDATE]),
  ]);
  const host = hostOf(stored[KEY_HOST_STATE]);
  return {
    host: hostCan(host, 'update') ? host : null,
    state,
    record: stored[KEY_HOST_UPDATE] ?? {},
  };
}
