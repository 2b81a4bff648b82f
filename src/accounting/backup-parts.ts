/*
 * Decides which storage keys of the books belong to a backup and how each is put back. Keys that
 * begin as in `WHOLE`, and the snapshots, are handled by `wholeRecords`; those that begin as in
 * `LISTS` are merged entry by entry. There the beginning of the key picks the identity function,
 * and `withoutRepeats` drops an entry whose identity it has already met. Stored entries go in
 * ahead of the backup's, so on a clash the device's own version stays.
 */
import { KEY_SAP_SYNC_PROGRESS } from '../core-taxation/records';
import { type BackupPart, wholeRecords } from '../shared/backup-part';
import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { changeAt } from '../shared/storage';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { BOOKS, KEY_COMPANIES } from './records';

/** By what an entry of a list is known again; an empty text: by nothing, so it always stays. */
type Identity = (entry: Fields) => string;

/**
 * The bars alone make the text non-empty, so an identity joined from several parts is compared
 * even when all of them are blank.
 */
const joined = (...parts: unknown[]) => parts.map(asText).join('|');
/**
 * A missing or unreadable amount counts as 0.00, and 100, '100' and 100.001 all give 100.00.
 */
const money = (amount: unknown) => (Number(amount) || 0).toFixed(2);
const plain = (text: unknown) => asText(text).trim().toLowerCase();

const LISTS: Readonly<Record<string, Identity>> = {
  [BOOKS.manualDocs]: ({ id, uuid, direction, internalId, dateIssued, totalAmount }) =>
    asText(id) || asText(uuid) || joined(direction, internalId, dateIssued, money(totalAmount)),
  [BOOKS.assets]: ({ id, name, category, purchaseDate, cost }) =>
    asText(id) || joined(name, category, purchaseDate, money(cost)),
  [BOOKS.whtEntries]: ({ id, rin, date, natureCode, netAmount }) =>
    asText(id) || joined(rin, date, natureCode, money(netAmount)),
  [BOOKS.payments]: ({ id, side, partyKey, date, amount }) =>
    asText(id) || joined(side, partyKey, date, money(amount)),
  [BOOKS.expenses]: (expense) => {
    const { id, startDate, date, frequency, category, amount, description, supplierRin } = expense;
    const figures = [asText(frequency) || 'once', category, money(amount)];
    return (
      asText(id) || joined(asText(startDate) || date, ...figures, plain(description), digitsOf(supplierRin))
    );
  },
  // A raise carries the same national id as the first pay, so its month is added:
  // `29001011234567|2025-07` stays beside `29001011234567`. The entry's own id plays no part.
  [BOOKS.employees]({ nationalId, name, raiseOf, firstMonth }) {
    const person = digitsOf(nationalId) || plain(name);
    return raiseOf ? joined(person, firstMonth) : person;
  },
  [KEY_COMPANIES]: ({ rin, name }) => digitsOf(rin) || plain(name),
};

const WHOLE = [
  BOOKS.whtOverrides,
  BOOKS.sapOverrides,
  BOOKS.sapAlertState,
  BOOKS.addrOverrides,
  BOOKS.filings,
  BOOKS.prefs,
];

const startsAny = (key: string, beginnings: readonly string[]) =>
  beginnings.some((beginning) => key.startsWith(beginning));

/** How far a sync with the core-taxation portal has come says nothing on another device. */
const isSapSnapshot = (key: string) => key.startsWith(BOOKS.sapSnapshot) && key !== KEY_SAP_SYNC_PROGRESS;

/** What the owner entered in the books of his companies. */
export const accountingParts: readonly BackupPart[] = [
  {
    ...wholeRecords([]),
    covers: (key) => startsAny(key, WHOLE) || isSapSnapshot(key),
  },
  {
    covers: (key) => startsAny(key, Object.keys(LISTS)),
    async putBack(records, replace) {
      for (const [key, list] of Object.entries(records)) {
        // The `!` holds only for keys that `covers` has accepted.
        const [, identity] = Object.entries(LISTS).find(([beginning]) => key.startsWith(beginning))!;
        await changeAt(key, (stored) =>
          withoutRepeats([...(replace ? [] : listOf(stored)), ...listOf(list)], identity),
        );
      }
    },
  },
];

/** Of two entries that are the same the first one stays. */
function withoutRepeats(entries: readonly unknown[], identity: Identity): Fields[] {
  const seen = new Set<string>();
  return entries.filter(isFields).filter((entry) => {
    const id = identity(fieldsOf(entry));
    // An empty id gets into the set as well, but the test of `id` keeps it from ever matching.
    if (id && seen.has(id)) return false;
    seen.add(id);
    return true;
  });
}
