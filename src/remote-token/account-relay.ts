import { KEY_TOKEN } from '../core/account/account-record';
import { getDeviceId } from '../core/account/device-id';
import { askAsAccount } from '../core/account/server';
import { storedRecord } from '../shared/storage';
import { relayOver } from './relay';

/** The relay as the linked account reaches it from this device. */
export const accountRelay = relayOver(async (path, body, timeoutMs) => {
  const token = await storedRecord(KEY_TOKEN);
  return token ? askAsAccount(path, token, body, { timeoutMs }) : { ok: false, error: 'NOT_LINKED' };
}, getDeviceId);
