import { groupBy } from '../shared/group-by';
import { digitsOf } from '../shared/typed-figure';
import { type EmployeeRecord, personOf } from '../tax-engine/payroll';
import { shiftYmStr } from '../tax-engine/periods';
import { compareText, recordsOf, trimmed } from '../tax-engine/reading';
import { namesIn } from './entries';

type Employees = readonly EmployeeRecord[];

/**
 * The payroll that is here, with what it lacks of a snapshot's. Whoever was entered here anew stands as he does here,
 * and the snapshot tells what he was paid before: no month of his counts twice.
 */
export function joinedEmployees(
  here: Employees | undefined,
  given: Employees,
  whole: Employees = given,
): EmployeeRecord[] {
  const [own, former] = [withIds(here), withIds(given)];
  const known = idsIn(own);
  const paidSince = payEnteredHere(own, withIds(whole));
  const back = former.flatMap((entry) => {
    const id = idOf(entry);
    if ((id && known.has(id)) || own.some((one) => isSameRaise(one, entry))) return [];
    known.add(id);
    const since = paidSince.get(personIn(entry));
    return since === undefined ? [entry] : endedBy(entry, since && shiftYmStr(since, -1));
  });
  const all = [...own, ...back];
  // Who has left, as either of them says, has left at any pay.
  return all.flatMap((entry) => {
    const left = all.find(({ id }) => entry.raiseOf && id === entry.raiseOf)?.lastMonth;
    return left ? endedBy(entry, left) : [entry];
  });
}

/** Of everybody in the snapshot whose pay was entered here under another id: its first month, empty for always. */
function payEnteredHere(own: Employees, former: Employees): Map<unknown, string> {
  const formerIds = idsIn(former);
  // A raise here only ends what was paid before it.
  const isNew = (entry: EmployeeRecord) =>
    !formerIds.has(idOf(entry)) && !formerIds.has(trimmed(entry.raiseOf));
  const people = new Set(groupBy(own, personIn).values());
  const sought = groupBy(former, personIn);
  const since = new Map<unknown, string>();
  // Two may share a name, and one of them may have no national number: that comes after what tells them apart.
  const signs: ((one: Employees, other: Employees) => boolean)[] = [
    (one, other) => one.some((entry) => idsIn(other).has(idOf(entry))),
    (one, other) => one.every(isNew) && numberOf(one) !== '' && numberOf(one) === numberOf(other),
    (one, other) => one.every(isNew) && isSameName(one, other),
  ];
  for (const isSame of signs)
    for (const [person, entries] of sought) {
      const same = [...people].find((one) => isSame(one, entries));
      if (!same) continue;
      people.delete(same);
      sought.delete(person);
      const months = same.filter(isNew).map(({ firstMonth = '' }) => firstMonth);
      if (months.length > 0) since.set(person, months.sort(compareText)[0]!);
    }
  return since;
}

/** Nothing of an entry that begins later. */
function endedBy(entry: EmployeeRecord, lastMonth: string): EmployeeRecord[] {
  if (!lastMonth || (entry.firstMonth ?? '') > lastMonth) return [];
  return [entry.lastMonth && entry.lastMonth < lastMonth ? entry : { ...entry, lastMonth }];
}

function idsIn(entries: Employees): Set<string> {
  return new Set(entries.map(idOf).filter(Boolean));
}

const idOf = ({ id }: EmployeeRecord) => trimmed(id);
const personIn = (entry: EmployeeRecord) => personOf(entry) || entry;

/** Older entries have none, and their person stands in for it. */
function withIds(stored: Employees | undefined): Employees {
  const entries = recordsOf(stored);
  const ids = namesIn(entries, ({ nationalId, name }) => digitsOf(nationalId) || plain(name));
  return entries.map((entry, index) => (entry.id === ids[index] ? entry : { ...entry, id: ids[index]! }));
}

const numberOf = ([first]: Employees) => digitsOf(first?.nationalId);

/** Entered on both. */
function isSameRaise(one: EmployeeRecord, other: EmployeeRecord): boolean {
  return Boolean(one.raiseOf) && one.raiseOf === other.raiseOf && one.firstMonth === other.firstMonth;
}

/** Two numbers are two people. */
function isSameName(one: Employees, other: Employees): boolean {
  const name = plain(one[0]?.name);
  return name !== '' && name === plain(other[0]?.name) && !(numberOf(one) && numberOf(other));
}

const plain = (name: unknown) => trimmed(name).toLowerCase();
