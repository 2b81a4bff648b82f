import { deviceKeys } from '../../shared/device-keys';
import { type DeviceKey, generateDeviceKey } from '../crypto/wraps';

const keys = deviceKeys<DeviceKey>('quorvalen-keys-v1', 'device_keys');

/** This browser profile's own pair of keys, made once; others encrypt the company's key for it. */
export function ensureDeviceKey(): Promise<DeviceKey> {
  return keys.ensure('dk_current', generateDeviceKey);
}
