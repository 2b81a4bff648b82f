import { localArea, storageGet } from '../../shared/storage';
import { type HostClass, hostState } from './host-class';
import {
  type HostInfo,
  hostCan,
  hostOf,
  KEY_HOST_POLICY,
  KEY_HOST_STATE,
  KEY_UPDATING_LEASE,
} from './host-records';
import { leaseNow } from './host-state';
import { type HostUpdateRecord, KEY_HOST_UPDATE } from './update-record';

/** What decides about the next step of the signing application's update. */
export interface UpdateSituation {
  /** Null while no application is known that can update itself. */
  host: HostInfo | null;
  state: HostClass;
  record: HostUpdateRecord;
}

export async function readSituation(): Promise<UpdateSituation> {
  const stored = await storageGet(localArea(), [
    KEY_HOST_STATE,
    KEY_HOST_POLICY,
    KEY_HOST_UPDATE,
    KEY_UPDATING_LEASE,
  ]);
  const host = hostOf(stored[KEY_HOST_STATE]);
  return {
    host: hostCan(host, 'update') ? host : null,
    state: hostState(host, stored[KEY_HOST_POLICY] ?? null, leaseNow(stored[KEY_UPDATING_LEASE]), Date.now()),
    record: stored[KEY_HOST_UPDATE] ?? {},
  };
}
