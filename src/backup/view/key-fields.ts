import { quietly } from '../../shared/quietly';
import type { KeyFields } from './advanced';
import type { BackupControl } from './control';

/** The fields that snapshots are encrypted with. They are the owner's: only he and a button write into them. */
export function keyFields(page: Document, control: BackupControl): KeyFields & AskForKey {
  const input = (id: string) => page.getElementById(id) as HTMLInputElement;
  const put = (key: string) => {
    input('bk-recovery-key').value = key;
    changed();
  };
  /** Text that is still being typed must lock no snapshot: the fields count once they were left. */
  function changed(): void {
    const fields = {
      recoveryKey: input('bk-recovery-key').value,
      passphrase: input('bk-passphrase').value,
      includeCredentials: input('bk-include-cred').checked,
    };
    quietly(() => control.engine.setCredentialFields(fields));
  }
  return {
    changed,
    newKey: () => put(control.newKey()),
    downloadKit: () => quietly(async () => put(await control.downloadKit(input('bk-recovery-key').value))),
    async showAutoKey() {
      const key = await control.engine.ensureAutoVaultKey();
      if (!input('bk-recovery-key').value && !control.state.needsKey) put(key);
    },
    askForKey(takesFocus = false) {
      const field = input('bk-recovery-key');
      page.querySelector<HTMLDetailsElement>('#bk-advanced-details')!.open = true;
      quietly(async () => {
        // This device's own key opens nothing that is there.
        if (field.value === (await control.engine.ensureAutoVaultKey())) put('');
        if (takesFocus) field.focus();
      });
    },
  };
}

interface AskForKey {
  /** The automatic key, where the owner has typed none. */
  showAutoKey(): Promise<void>;
  /** `takesFocus`: the owner has just opened the view. */
  askForKey(takesFocus?: boolean): void;
}
