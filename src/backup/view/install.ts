import { KEY_ACCOUNT } from '../../core/account/account-record';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { navigate } from '../../navigation/view/router';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { fieldsOf } from '../../shared/records';
import { failureText } from '../../shared/text';
import { follow } from '../../shared/view/follow';
import { isInPhoneApp } from '../../shared/view/host-os';
import { passFocus } from '../../shared/view/keep-focus';
import { CARD_KEYS, lacksCard } from '../card';
import { generateRecoveryKey } from '../envelope/keys';
import type { RestoredByItself } from '../events';
import { LOCKED_BACKUP_KEYS, lockedBackup } from '../locked-backup';
import { KEY_ORIGINS } from '../origins';
import { KEY_AUTO_BACKUP, KEY_AUTO_BACKUP_META } from '../records';
import { paintBackup } from './backup';
import { offerOnEachView } from './backup-banner';
import { BackupControl } from './control';
import { startEngine } from './engine';
import { keyFields } from './key-fields';
import { CARD_KEY_TYPED, notRestored, notResumed, RESTORING, restoredByItself, withNewCard } from './texts';

const FIRST_CHECK_MS = 2500;
const CHECK_MS = 15 * 60_000;

/**
 * Installs the backup view, and keeps the owner's data backed up for as long as the page is open. Gives what
 * other scripts call of the backup.
 */
export function install(page: Document) {
  const region = page.getElementById('backup-view');
  if (!region) return null;
  const engine = startEngine({
    snapshotsMarked: () => control.loadLocal(),
    cloudListed: (cloud) => control.change({ cloud, cloudProblem: '' }),
    restoredByItself: comeBack,
    saved: (isKept) => control.change({ isKept }),
  });
  const control = new BackupControl(engine, (state) => {
    paintBackup(region, state, control, fields);
    offerOnEachView(control.leftAtOthers()[0], bringLeft);
    fields.showKey(state);
  });
  const fields = keyFields(page, control);

  function bringLeft(): void {
    navigate('backup');
    quietly(() => control.restoreLeft());
  }

  function comeBack(result: RestoredByItself): void {
    const text = withNewCard(restoredByItself(result), result.newCard);
    control.change({ status: { text, tone: 'ok' } });
    control.refresh();
    page.dispatchEvent(new CustomEvent('quorvalen:vault-restored', { detail: result }));
  }

  const tellFailure = (text: string) => control.change({ status: { text, tone: 'bad' } });

  // Before anything reads what a restore that was cut off still has to write.
  const resumed = engine.resumeRestore().catch((failure) => tellFailure(notResumed(failureText(failure))));

  async function restoreIfEmpty() {
    await resumed;
    const outcome = await engine
      .autoRestoreFromCloudIfEmpty()
      .catch((failure) => ({ ok: false as const, error: failureText(failure) }));
    if (outcome.ok) return outcome;
    if (outcome.error !== 'KEY_REQUIRED_FOR_CLOUD_RESTORE')
      tellFailure(notRestored(outcome.error, RESTORING.server.failed));
    return outcome;
  }

  function refreshUi(): void {
    control.refresh();
    if (control.state.awaited) fields.askForKey(true);
  }

  platform.storage.onChanged.addListener((changes, area) => {
    if (area !== 'local') return;
    const { oldValue, newValue } = changes[KEY_ACCOUNT] ?? {};
    const [before, now] = [fieldsOf(oldValue), fieldsOf(newValue)];
    const isNewLink = now.linked === true && (before.linked !== true || before.email !== now.email);
    if (!isNewLink) return quietly(() => engine.recordsChanged(Object.keys(changes)));
    quietly(async () => {
      const outcome = await restoreIfEmpty();
      // Before the next snapshot: it tells what this account's server has.
      await control.loadCloud();
      if (!('restored' in outcome))
        await engine.scheduleActionGroupBackup('مزامنة سحابية تلقائية بعد ربط الحساب');
    });
  });

  // The phone ends an app that is out of sight whenever it likes.
  if (isInPhoneApp())
    page.addEventListener('visibilitychange', () => {
      if (page.hidden) quietly(() => engine.saveChangesNow());
    });

  control.change({});
  follow([KEY_AUTO_BACKUP], ({ [KEY_AUTO_BACKUP]: isOn }) => control.change({ isOn: isOn !== false }));
  // Another page may have made the snapshot.
  follow([KEY_AUTO_BACKUP_META], () => control.loadLocal());
  follow(CARD_KEYS, (records) =>
    passFocus(() => control.change({ lacksCard: lacksCard(records) }), 'bk-quick-snapshot'),
  );
  follow([KEY_ORIGINS], ({ [KEY_ORIGINS]: origins = null }) => control.change({ origins }));
  follow(LOCKED_BACKUP_KEYS, (records) => {
    const awaited = lockedBackup(records)?.snapshot_id ?? '';
    if (awaited === control.state.awaited) return;
    control.change({ awaited, ...(awaited && { status: null }) });
    // A restore that was pressed far down the list begins to wait here.
    if (awaited) fields.askForKey(control.state.isRestoring);
  });
  quietly(async () => {
    await resumed;
    control.refresh();
    await restoreIfEmpty();
  });
  const check = async () => {
    await engine.runScheduledCheck();
    if (control.state.cloudProblem) await control.loadCloud();
  };
  setTimeout(() => quietly(() => check().finally(engine.saveEarlierChanges)), FIRST_CHECK_MS);
  setInterval(() => quietly(check), CHECK_MS);

  const { autoBackup, scheduleActionGroupBackup, backupBeforeLogout } = engine;
  async function openWithKey(key: string): Promise<void> {
    navigate('backup');
    const isOffered = await engine.offerBackupOfOthers().catch(() => false);
    fields.typeKey(key);
    if (!isOffered) control.change({ status: { text: CARD_KEY_TYPED } });
  }
  pageNeighbours.backup = {
    autoBackup,
    scheduleActionGroupBackup,
    backupBeforeLogout,
    bringLeft,
    downloadCard: () => control.downloadKit(),
    openWithKey,
    refreshUi,
  };
  return {
    generateRecoveryKey,
    ensureAutoVaultKey: engine.ensureAutoVaultKey,
    saveAutoVaultKey: engine.saveAutoVaultKey,
    isMeaningfulPayload: engine.isMeaningfulPayload,
    autoRestoreFromCloudIfEmpty: restoreIfEmpty,
    encryptSnapshot: engine.encryptSnapshot,
    decryptSnapshot: engine.decryptSnapshot,
    collectLocalBackupPayload: engine.collectLocalBackupPayload,
    applyRestoredPayload: engine.applyRestoredPayload,
    saveLocalSnapshot: engine.saveLocalSnapshot,
    listLocalSnapshots: engine.listLocalSnapshots,
    autoBackup,
    scheduleActionGroupBackup,
    backupBeforeLogout,
    restoreWithSafetyBackups: engine.restoreWithSafetyBackups,
    runScheduledCheck: engine.runScheduledCheck,
    refreshUi,
    installUi: install,
  };
}
