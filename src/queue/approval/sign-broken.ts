import { compareVersions } from '../../core/host-update/versions';
import { extVersion } from '../../shared/ext-version';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { cut } from '../../shared/text';
import { KEY_SIGN_BROKEN } from '../records';

const REASON_MAX = 300;

/** The portal refused a signature that this version made: nothing is approved by itself until a newer one runs. */
export async function signatureBrokenNow(): Promise<boolean> {
  const broken = await storedRecord(KEY_SIGN_BROKEN);
  if (!broken) return false;
  const running = extVersion();
  if (!running || broken.version === running) return true;
  // After a downgrade the mark stays for the version that it speaks of.
  if (compareVersions(broken.version, running) < 0) await storageRemove(localArea(), [KEY_SIGN_BROKEN]);
  return false;
}

/** Never rejects: the verdict itself is told without the mark, too. */
export async function markSignatureBroken(reason: string, version: string): Promise<void> {
  const broken = { version, at: Date.now(), reason: cut(reason, REASON_MAX) };
  await storageSet(localArea(), { [KEY_SIGN_BROKEN]: broken }).catch(() => undefined);
}
