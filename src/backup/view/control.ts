import type { Remote } from '../../shared/calls';
import { localArea, storageSet } from '../../shared/storage';
import { failureText } from '../../shared/text';
import type { Tone } from '../../shared/tone';
import { downloadBlob } from '../../shared/view/download';
import { keepFocus } from '../../shared/view/keep-focus';
import { announce, NOT_STORED } from '../../shared/view/status-line';
import { utcDate } from '../../tax-engine/periods';
import type { BackupEngine } from '../engine';
import { generateRecoveryKey } from '../envelope/keys';
import type { VaultSnapshot } from '../envelope/snapshot';
import { leftAtOthers } from '../listed';
import type { CloudSnapshot } from '../messages';
import type { StoredOrigins } from '../origins';
import { KEY_AUTO_BACKUP } from '../records';
import type { RestoreResult } from '../restore';
import type { SnapshotHead } from '../timeline';
import type { Filter } from '../timeline-entries';
import { recoveryKit } from './recovery-kit';
import * as texts from './texts';

export interface Told {
  text: string;
  tone?: Tone;
  /** The work goes on. */
  busy?: boolean;
}

export interface BackupState {
  /** Null until they have been read. */
  local: readonly SnapshotHead[] | null;
  /** Null where nothing was backed up or restored here yet. */
  origins: StoredOrigins | null;
  cloud: readonly CloudSnapshot[];
  /** Why the server's list isn't there; null until it was asked. */
  cloudProblem: string | null;
  filter: Filter;
  isOn: boolean;
  /** False while the newest state of the data exists nowhere but in use. */
  isKept: boolean;
  /** The automatic key, which stands on the card that opens new snapshots; empty until it was read. */
  cardKey: string;
  /** The owner has yet to save that card. */
  lacksCard: boolean;
  /** Besides that card, new snapshots take the passphrase that stands in its field. */
  hasPassphrase: boolean;
  /** Null until there is something to tell. */
  status: Told | null;
  /** The snapshot whose restore was pressed last, and what became of it. */
  pressed: { id: string; told: Told } | null;
  isRestoring: boolean;
  isSaving: boolean;
  /** Id of the account's backup on the server that waits for its owner; empty where none does. */
  awaited: string;
}

const FRESH: BackupState = {
  local: null,
  origins: null,
  cloud: [],
  cloudProblem: null,
  filter: 'all',
  isOn: true,
  isKept: true,
  cardKey: '',
  lacksCard: false,
  hasPassphrase: false,
  status: null,
  pressed: null,
  isRestoring: false,
  isSaving: false,
  awaited: '',
};

/** What the owner can do in the backup view. */
export class BackupControl {
  state = FRESH;
  private underWay: Promise<void> = Promise.resolve();

  constructor(
    readonly engine: Remote<BackupEngine>,
    private readonly paint: (state: BackupState) => void,
  ) {}

  change(changes: Partial<BackupState>): void {
    this.state = { ...this.state, ...changes };
    this.paint(this.state);
  }

  private tell(text: string, tone?: Tone, busy = false): void {
    this.change({ status: { text, tone, busy } });
    if (!busy) sayInSight(text, tone);
  }

  async loadLocal(): Promise<void> {
    const [local, cardKey] = await Promise.all([
      this.engine.snapshotHeads().catch(() => []),
      this.engine.ensureAutoVaultKey().catch(() => ''),
    ]);
    this.change({ local, cardKey });
  }

  /** A list that can't be read leaves the one before in the timeline. */
  async loadCloud(): Promise<void> {
    await this.engine.cloudSnapshots().then(
      (cloud) => this.change({ cloud, cloudProblem: '' }),
      (failure) => this.change({ cloudProblem: texts.cloudProblem(failureText(failure)) }),
    );
  }

  refresh(): void {
    void this.loadLocal();
    void this.loadCloud();
  }

  async choose(filter: Filter): Promise<void> {
    this.change({ filter });
    if (filter === 'cloud') await this.readCloud();
  }

  async readCloud(): Promise<void> {
    this.tell(texts.READING_CLOUD, undefined, true);
    await this.engine.runScheduledCheck().catch(() => undefined);
    await this.loadCloud();
    const { cloud, cloudProblem } = this.state;
    if (cloudProblem) this.tell(cloudProblem, 'bad');
    else this.tell(cloud.length ? texts.cloudRead(cloud.length) : texts.CLOUD_READY);
  }

  /** A snapshot at once; `kind` tells which of the three buttons was pressed. */
  async save(kind: keyof typeof texts.SAVING): Promise<void> {
    const { reason, begins, ends, failed } = texts.SAVING[kind];
    const pressed = document.activeElement;
    this.change({ isSaving: true });
    this.tell(begins, undefined, true);
    const made = await this.engine
      .autoBackup(reason, 'manual', { force: true, skipCloud: kind === 'local' })
      .catch((failure) => ({ ok: false as const, error: failureText(failure) }));
    this.change({ isSaving: false });
    keepFocus(pressed);
    if (!made.ok) return this.tell(texts.notSaved(made.error, failed), 'bad');
    if (made.skipped) return this.tell(texts.NOTHING_TO_SAVE);
    this.tell(ends(made.envelope.counts, made.cloudError));
    await this.loadLocal();
    if (made.syncedCloud) await this.loadCloud();
  }

  restoreEntry(id: string): Promise<void> {
    return this.restore(texts.RESTORING.entry, () => this.engine.restoreSnapshot(id), id);
  }

  restoreListed(id: string, from: 'device' | 'server'): Promise<void> {
    return this.restore(texts.RESTORING[from], () => this.engine.restoreSnapshot(id));
  }

  restoreAwaited(): Promise<void> {
    return this.restoreListed(this.state.awaited, 'server');
  }

  /** What the owner has yet to bring here of his other devices' work. */
  leftAtOthers(): CloudSnapshot[] {
    const { cloud, origins } = this.state;
    return origins ? leftAtOthers(cloud, origins) : [];
  }

  /** One device's at a time: each may need a card of its own. */
  async restoreLeft(): Promise<void> {
    // It can be pressed on another view while the first backup is still coming back.
    await this.underWay;
    await this.loadCloud();
    const [left] = this.leftAtOthers();
    if (this.state.cloudProblem) this.tell(this.state.cloudProblem, 'bad');
    else if (left) await this.restoreListed(left.snapshot_id, 'server');
    else this.tell(texts.NOTHING_LEFT);
  }

  async restoreFile(file: File): Promise<void> {
    const envelope = parsed(await file.text().catch(() => '-'));
    if (!envelope) return this.tell(texts.NO_BACKUP_FILE, 'bad');
    await this.restore(texts.RESTORING.file, () => this.engine.restoreWithSafetyBackups(envelope));
  }

  /** One at a time. */
  private restore(...how: Parameters<BackupControl['restoreNow']>): Promise<void> {
    if (!this.state.isRestoring) this.underWay = this.restoreNow(...how);
    return this.underWay;
  }

  private async restoreNow(
    { begins, ends, failed }: texts.RestoreTexts,
    run: () => Promise<RestoreResult>,
    id?: string,
  ): Promise<void> {
    const pressed = document.activeElement;
    const tell = (text: string, tone?: Tone, busy = false) => {
      const status: Told = { text, tone, busy };
      this.change({ status, isRestoring: busy, pressed: id === undefined ? null : { id, told: status } });
    };
    tell(begins, undefined, true);
    try {
      const result = await run();
      document.dispatchEvent(new CustomEvent('quorvalen:vault-restored', { detail: result }));
      const isGuarded = result.preBackupId && result.postBackupId;
      const ended = isGuarded ? ends(result) : texts.RESTORED_ALONE;
      const outcome = result.isBeside ? `${ended} ${texts.CAME_BESIDE}` : ended;
      const text = texts.withNewCard(outcome, result.newCard);
      if (result.doubled.length === 0) tell(text, 'ok');
      else tell(`${text} ${texts.standTwice(result.doubled)}`, 'wait');
    } catch (failure) {
      tell(texts.notRestored(failureText(failure), failed), 'bad');
    }
    keepFocus(pressed);
    const { text = '', tone } = this.state.status ?? {};
    void this.loadCloud();
    // The row that was pressed repeats it, unless the new snapshots have moved it out of sight.
    await this.loadLocal();
    sayInSight(text, tone, '#bk-status, .bk-told');
  }

  async switchAutomatic(isOn: boolean): Promise<void> {
    try {
      await storageSet(localArea(), { [KEY_AUTO_BACKUP]: isOn });
    } catch {
      this.tell(NOT_STORED, 'bad');
    }
  }

  async exportFile(): Promise<void> {
    this.tell(texts.EXPORTING, undefined, true);
    try {
      const snapshot = await this.engine.exportSnapshot();
      const text = JSON.stringify(snapshot, null, 2);
      this.offer(`quorvalen-backup-${utcDate()}.qvnbackup`, text, 'application/json;charset=utf-8;');
    } catch (failure) {
      this.tell(failureText(failure), 'bad');
    }
  }

  /** Gives the key, which goes into the field; null where it could not be stored. */
  async newKey(): Promise<string | null> {
    const key = generateRecoveryKey();
    this.change({ isSaving: true });
    this.tell(texts.MAKING_KEY, undefined, true);
    try {
      const saved = await this.engine.changeVaultKey(key);
      const isOnServer = saved.ok && !saved.skipped && saved.syncedCloud;
      this.tell(isOnServer ? texts.NEW_KEY : texts.NEW_KEY_ONLY_HERE);
      return key;
    } catch (failure) {
      this.tell(texts.keyNotMade(failureText(failure)), 'bad');
      return null;
    } finally {
      this.change({ isSaving: false });
      void this.loadLocal();
    }
  }

  /** Gives the key that stands on it: the one that opens new snapshots, whatever else was typed. */
  async downloadKit(): Promise<string> {
    const key = await this.engine.ensureAutoVaultKey();
    const ends = this.state.awaited ? texts.CARD_OF_NEW_SNAPSHOTS : texts.CARD_DOWNLOADED;
    if (this.offer('Quorvalen-Recovery-Kit.txt', recoveryKit(key), 'text/plain;charset=utf-8;', ends))
      await this.engine.noteCard(key);
    return key;
  }

  private offer(name: string, text: string, type: string, ends = texts.EXPORTED): boolean {
    const isOffered = downloadBlob(name, text, type);
    if (isOffered) this.tell(ends);
    else this.tell(texts.NOT_DOWNLOADED, 'bad');
    return isOffered;
  }
}

/** The status line stands at the top, and most buttons far below it or on other views. */
function sayInSight(text: string, tone?: Tone, lines = '#bk-status'): void {
  const isSeen = [...document.querySelectorAll(lines)].some((line) => {
    const { x, y, width, height } = line.getBoundingClientRect();
    return line.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  });
  if (!isSeen) announce(text, tone);
}

/** Null for what is no JSON; an empty file is an empty record, which the restore refuses. */
function parsed(text: string): VaultSnapshot | null {
  try {
    return JSON.parse(text.trim() || '{}') as VaultSnapshot;
  } catch {
    return null;
  }
}
