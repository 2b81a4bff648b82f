import type { Join } from '../shared/backup-part';
import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import type { CompanyRecords, StoredRecords } from '../shared/storage';
import { asText } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import type { ExpenseRecord } from '../tax-engine/expenses/expense-definition';
import type { FilingsMap } from '../tax-engine/filings/filing-records';
import { namesIn } from './entries';
import type { AccountingPrefs } from './preferences';
import type { BOOKS, KEY_COMPANIES } from './records';

/** What the books come to where a snapshot's meet those that their owner has gone on with here. */

type Books = CompanyRecords & StoredRecords;
type ListName = (typeof BOOKS)['manualDocs' | 'assets' | 'whtEntries' | 'payments' | 'expenses'];

const joined = (...parts: unknown[]) => parts.map(asText).join('|');
const money = (amount: unknown) => (Number(amount) || 0).toFixed(2);
const plain = (text: unknown) => asText(text).trim().toLowerCase();

/** Of two entries that are the same the one here stays. What has an empty name is known by nothing, and always stays. */
function joinedList<K extends ListName | typeof KEY_COMPANIES>(
  namesOf: (entries: readonly Fields[]) => string[],
): Join<Books[K]> {
  return (here, given) => {
    const seen = new Set<string>();
    return [here, given].flatMap((list) => {
      const entries = listOf(list).filter(isFields);
      const names = namesOf(entries);
      return entries.filter((_, index) => {
        const name = names[index]!;
        if (name && seen.has(name)) return false;
        seen.add(name);
        return true;
      });
    }) as unknown as Books[K];
  };
}

const joinedEntries = <K extends ListName>(contentOf: (entry: Fields) => string) =>
  joinedList<K>((entries) => namesIn(entries, contentOf));

export const joinedDocuments = joinedEntries<(typeof BOOKS)['manualDocs']>(
  ({ uuid, direction, internalId, dateIssued, totalAmount }) =>
    asText(uuid) || joined(direction, internalId, dateIssued, money(totalAmount)),
);

export const joinedAssets = joinedEntries<(typeof BOOKS)['assets']>(
  ({ name, category, purchaseDate, cost }) => joined(name, category, purchaseDate, money(cost)),
);

export const joinedWithholdings = joinedEntries<(typeof BOOKS)['whtEntries']>(
  ({ rin, date, natureCode, netAmount }) => joined(rin, date, natureCode, money(netAmount)),
);

export const joinedPayments = joinedEntries<(typeof BOOKS)['payments']>(({ side, partyKey, date, amount }) =>
  joined(side, partyKey, date, money(amount)),
);

const joinedEntriesOfExpenses = joinedEntries<(typeof BOOKS)['expenses']>((expense) => {
  const { startDate, date, frequency, category, amount, description, supplierRin } = expense;
  const figures = [asText(frequency) || 'once', category, money(amount)];
  return joined(asText(startDate) || date, ...figures, plain(description), digitsOf(supplierRin));
});

/** Of a recurring one, each month's payment is marked by itself. */
export async function joinedExpenses(
  here: readonly ExpenseRecord[] | undefined,
  given: readonly ExpenseRecord[],
): Promise<ExpenseRecord[]> {
  const marks = new Map(
    listOf(given)
      .map(fieldsOf)
      .map(({ id, overrides }) => [id, overrides]),
  );
  const expenses = await joinedEntriesOfExpenses(here && [...here], [...given]);
  return expenses.map((expense) => {
    const others = expense.id ? fieldsOf(marks.get(expense.id)) : {};
    const overrides = { ...others, ...expense.overrides } as ExpenseRecord['overrides'];
    return Object.keys(others).length > 0 ? { ...expense, overrides } : expense;
  });
}

export const joinedCompanies = joinedList<typeof KEY_COMPANIES>((companies) =>
  companies.map(({ rin, name }) => digitsOf(rin) || plain(name)),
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
  whole = given,
): Partial<AccountingPrefs> {
  const kept = here.userLockedFields;
  const chosen = Object.entries(given).filter(([name]) => given.userLockedFields?.[name] && !kept?.[name]);
  const maps = (['fxRates', 'carriedLosses', 'userLockedFields'] as const)
    .filter((name) => here[name] || given[name])
    .map((name) => [name, { ...given[name], ...here[name] }]);
  const both = { ...given, ...here, ...Object.fromEntries([...chosen, ...maps]) };
  // The rhythm and what held before it are one setting; of the same rhythm, only what held before may be news.
  const lacksHistory = !here.earlierVatFrequencies && here.vatFrequency === whole.vatFrequency;
  const isGiven = chosen.some(([name]) => name === 'vatFrequency') || !here.vatFrequency || lacksHistory;
  const rhythms = isGiven ? whole : here;
  both.earlierVatFrequencies = rhythms.earlierVatFrequencies;
  // Without payroll the wages of either would leave every return.
  return here.hasEmployees || given.hasEmployees ? { ...both, hasEmployees: true } : both;
}
