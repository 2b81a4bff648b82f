import type { Join } from '../shared/backup-part';
import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import type { CompanyRecords, StoredRecords } from '../shared/storage';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import type { FilingsMap } from '../tax-engine/filings/filing-records';
import type { AccountingPrefs } from './preferences';
import type { BOOKS, KEY_COMPANIES } from './records';

/** What the books come to where a snapshot's meet those that their owner has gone on with here. */

type Books = CompanyRecords & StoredRecords;
type ListName = (typeof BOOKS)['manualDocs' | 'assets' | 'whtEntries' | 'payments' | 'expenses'];

/** By what an entry of a list is known again; an empty text: by nothing, so it always stays. */
type Identity = (entry: Fields) => string;

const joined = (...parts: unknown[]) => parts.map(asText).join('|');
const money = (amount: unknown) => (Number(amount) || 0).toFixed(2);
const plain = (text: unknown) => asText(text).trim().toLowerCase();

/** Of two entries that are the same the one here stays. */
function listKnownBy<K extends ListName | typeof KEY_COMPANIES>(identity: Identity): Join<Books[K]> {
  return (here, given) => {
    const seen = new Set<string>();
    return [...listOf(here), ...listOf(given)].filter(isFields).filter((entry) => {
      const id = identity(entry);
      if (id && seen.has(id)) return false;
      seen.add(id);
      return true;
    }) as unknown as Books[K];
  };
}

export const joinedDocuments = listKnownBy<(typeof BOOKS)['manualDocs']>(
  ({ id, uuid, direction, internalId, dateIssued, totalAmount }) =>
    asText(id) || asText(uuid) || joined(direction, internalId, dateIssued, money(totalAmount)),
);

export const joinedAssets = listKnownBy<(typeof BOOKS)['assets']>(
  ({ id, name, category, purchaseDate, cost }) =>
    asText(id) || joined(name, category, purchaseDate, money(cost)),
);

export const joinedWithholdings = listKnownBy<(typeof BOOKS)['whtEntries']>(
  ({ id, rin, date, natureCode, netAmount }) => asText(id) || joined(rin, date, natureCode, money(netAmount)),
);

export const joinedPayments = listKnownBy<(typeof BOOKS)['payments']>(
  ({ id, side, partyKey, date, amount }) => asText(id) || joined(side, partyKey, date, money(amount)),
);

export const joinedExpenses = listKnownBy<(typeof BOOKS)['expenses']>((expense) => {
  const { id, startDate, date, frequency, category, amount, description, supplierRin } = expense;
  const figures = [asText(frequency) || 'once', category, money(amount)];
  return (
    asText(id) || joined(asText(startDate) || date, ...figures, plain(description), digitsOf(supplierRin))
  );
});

export const joinedCompanies = listKnownBy<typeof KEY_COMPANIES>(
  ({ rin, name }) => digitsOf(rin) || plain(name),
);

/** A return that was filed stays so, whichever of the two knows it. */
export function joinedFilings(here: FilingsMap | undefined, given: FilingsMap): FilingsMap {
  const own = fieldsOf(here) as FilingsMap;
  const news = Object.entries(given).filter(
    ([id, { filed }]) => filed && !own[id as keyof FilingsMap]?.filed,
  );
  return { ...given, ...own, ...Object.fromEntries(news) };
}

/** What the core-taxation portal has told here gives way to what the owner had chosen by hand. */
export function joinedSettings(
  here: Partial<AccountingPrefs> = {},
  given: Partial<AccountingPrefs>,
): Partial<AccountingPrefs> {
  const kept = here.userLockedFields;
  const chosen = Object.entries(given).filter(([name]) => given.userLockedFields?.[name] && !kept?.[name]);
  const maps = (['fxRates', 'carriedLosses', 'userLockedFields'] as const)
    .filter((name) => here[name] || given[name])
    .map((name) => [name, { ...given[name], ...here[name] }]);
  const both = { ...given, ...here, ...Object.fromEntries([...chosen, ...maps]) };
  // Without payroll the wages that come back would leave every return.
  return given.hasEmployees ? { ...both, hasEmployees: true } : both;
}
