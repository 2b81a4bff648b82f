import { quietly } from '../../shared/quietly';
import { keepingFocus } from '../../shared/view/keep-focus';
import { isSameKey } from '../envelope/keys';
import type { KeyFields } from './advanced';
import type { BackupControl, BackupState } from './control';

/** The fields that snapshots are encrypted with. They are the owner's: only he and a button write into them. */
export function keyFields(page: Document, control: BackupControl): KeyFields & AskForKey {
  const input = (id: string) => page.getElementById(id) as HTMLInputElement;
  const keyField = () => input('bk-recovery-key');
  const put = (key: string) => {
    keyField().value = key;
    changed();
  };
  /** Text that is still being typed must lock no snapshot: the fields count once they were left. */
  function changed(): void {
    const fields = {
      recoveryKey: keyField().value,
      passphrase: input('bk-passphrase').value,
      includeCredentials: input('bk-include-cred').checked,
    };
    quietly(() => control.engine.setCredentialFields(fields));
    const hasPassphrase = fields.passphrase !== '';
    if (hasPassphrase !== control.state.hasPassphrase) control.change({ hasPassphrase });
  }
  /** What stands in the field without the owner having typed it. */
  let shown = '';
  return {
    changed,
    newKey: () => quietly(keepingFocus(async () => put((await control.newKey()) ?? keyField().value))),
    downloadKit: () =>
      quietly(async () => {
        const key = await control.downloadKit();
        if (!keyField().value && !control.state.awaited) put(key);
      }),
    showKey({ cardKey, awaited }) {
      // This device's own key opens nothing that waits on the server.
      const key = awaited ? '' : cardKey;
      const { value } = keyField();
      if (value !== shown && !isSameKey(value, key)) return;
      shown = key;
      if (value !== key) put(key);
    },
    typeKey(key) {
      this.askForKey();
      shown = '';
      put(key);
    },
    askForKey(takesFocus = false) {
      page.querySelector<HTMLDetailsElement>('#bk-advanced-details')!.open = true;
      if (takesFocus) keyField().focus();
    },
  };
}

interface AskForKey {
  /** The automatic key, where the owner has typed none. */
  showKey(state: BackupState): void;
  /** As if the owner had typed it here: he did so elsewhere. */
  typeKey(key: string): void;
  /** `takesFocus`: the owner has just opened the view. */
  askForKey(takesFocus?: boolean): void;
}
