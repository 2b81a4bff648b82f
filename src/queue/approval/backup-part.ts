import { joinedOwnRecord } from '../../company/backup-part';
import { type BackupPart, entryByEntry } from '../../shared/backup-part';
import { fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { storedTable } from '../items-store';
import { getMode, setMode } from '../mode';
import { KEY_CONNECTOR_RULES, KEY_MODE, type QueueItem } from '../records';
import { isNew, ruleNameOf } from './sources';

/*
 * These come back before the queue does: what waits for its owner here, he has not allowed to be approved by itself,
 * whatever he had allowed on another device.
 */

/** What another company chose stays with its own snapshots. */
export const modePart: BackupPart = {
  covers: (key) => key === KEY_MODE,
  isOwn: true,
  async putBack({ [KEY_MODE]: mode }, replace) {
    const isChosenHere = async () => (await storedRecord(KEY_MODE)) || (await newInvoices()).length > 0;
    if (mode !== undefined && (replace || !(await isChosenHere()))) await setMode(mode);
  },
};

const rules = joinedOwnRecord(KEY_CONNECTOR_RULES, entryByEntry);

export const rulesPart: BackupPart = {
  ...rules,
  async putBack(records, replace) {
    const own = fieldsOf(records[KEY_CONNECTOR_RULES]);
    const isAutomatic = !replace && (await getMode()) === 'auto';
    const waiting = isAutomatic ? (await newInvoices()).map(ruleNameOf) : [];
    const heldBack = Object.keys(own)
      .filter((source) => waiting.includes(source))
      .map((source) => [source, { ...fieldsOf(own[source]), auto_approve: false }]);
    const given = heldBack.length > 0 && {
      [KEY_CONNECTOR_RULES]: { ...own, ...Object.fromEntries(heldBack) },
    };
    await rules.putBack({ ...records, ...given }, replace);
  },
};

async function newInvoices(): Promise<QueueItem[]> {
  return Object.values(await storedTable()).filter(isNew);
}
