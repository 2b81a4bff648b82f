import { type ArchiveStamp, archiveKey, ownerOfArchiveKey } from '../archive/archive-records';
import { KEY_ACTIVE_COMPANY, KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import { KEY_CODE_REQUESTS } from '../item-codes/requests/records';
import { fieldsOf, isFields, listOf, numberOf, textOf } from '../shared/records';
import { localArea, storedKeys } from '../shared/storage';
import { KEY_RUN } from '../submissions/records';
import { BOOKS, type CompanyEntry, KEY_COMPANIES } from './records';

/** In the place of the tax number for books that were begun before one was known. */
export const NO_NUMBER = 'default';

export interface Companies {
  list: CompanyEntry[];
  /** The one whose books are to open. */
  chosen: string;
}

/**
 * `first` is the page's first load, which may choose by itself: the company that was open last, or the one
 * with the most documents when that has none. After it the company on show stays.
 */
export async function readCompanies(asked: string, first = false): Promise<Companies> {
  return companiesOf(await companyRecords(), asked, first);
}

/** What companies are found by. The rest of the storage may hold thousands of records. */
async function companyRecords(): Promise<Record<string, unknown>> {
  const keys = await storedKeys();
  return localArea().get([
    KEY_COMPANIES,
    KEY_ACTIVE_COMPANY,
    KEY_PORTAL_RIN_VERIFIED,
    KEY_CODE_REQUESTS,
    KEY_RUN,
    ...UNNUMBERED,
    ...keys.filter(ownerOfArchiveKey),
  ]);
}

const UNNUMBERED = Object.values(BOOKS).map((prefix) => `${prefix}${NO_NUMBER}`);

export function companiesOf(records: Record<string, unknown>, asked: string, first: boolean): Companies {
  const named = (company: CompanyEntry) =>
    company.name === nameOfFound(company.rin)
      ? { ...company, name: nameOnPortal(company.rin, records) || company.name }
      : company;
  const list = (listOf(records[KEY_COMPANIES]).filter(isFields) as unknown as CompanyEntry[])
    .filter(({ rin }) => rin !== NO_NUMBER)
    .map(withoutGuess)
    .map(named);
  const add = (rin: string) => {
    if (rin && !list.some((company) => company.rin === rin)) list.unshift(named(foundCompany(rin)));
  };
  const documents = documentCounts(records);
  for (const [rin, count] of documents) if (count > 0 && rin !== NO_NUMBER) add(rin);
  add(
    textOf(fieldsOf(records[KEY_PORTAL_RIN_VERIFIED]).rin) ||
      textOf(fieldsOf(records[KEY_CODE_REQUESTS]).taxRin),
  );
  const unnumbered = Boolean(documents.get(NO_NUMBER)) || UNNUMBERED.some((key) => isFilled(records[key]));
  if (unnumbered) list.push(foundCompany(NO_NUMBER));

  let chosen = asked || textOf(records[KEY_ACTIVE_COMPANY]);
  if (first && !documents.get(chosen)) {
    const [most] = [...documents].sort(([, a], [, b]) => b - a);
    if (most?.[1]) [chosen] = most;
  }
  // Nobody chose it: it only stood there until a company was known.
  if (!chosen || (chosen === NO_NUMBER && !unnumbered)) chosen = list[0]?.rin ?? NO_NUMBER;
  // A sync leads to the company that is logged in, which may have no documents.
  add(chosen);
  return { list, chosen };
}

/** Its profile names the company that was logged in last; its documents, each as the seller of its own sales. */
function nameOnPortal(rin: string, records: Record<string, unknown>): string {
  const issuer = fieldsOf(fieldsOf(records[KEY_RUN]).issuer);
  const ofProfile = issuer.rin === rin ? textOf(issuer.name) : '';
  return ofProfile || textOf(fieldsOf(records[archiveKey(rin)]).companyName);
}

function documentCounts(records: Record<string, unknown>): Map<string, number> {
  const counts = new Map<string, number>();
  for (const [key, record] of Object.entries(records)) {
    const owner = ownerOfArchiveKey(key);
    const { docs, count } = fieldsOf(record) as Partial<ArchiveStamp>;
    if (owner) counts.set(owner, Array.isArray(docs) ? docs.length : (numberOf(count) ?? 0));
  }
  return counts;
}

function isFilled(record: unknown): boolean {
  return Object.keys(Object(record)).length > 0;
}

/** Nobody has said what kind of taxpayer it is. */
function foundCompany(rin: string): CompanyEntry {
  return { rin, name: nameOfFound(rin), kind: '' };
}

const nameOfFound = (rin: string) => (rin === NO_NUMBER ? 'الشركة الحالية' : `شركتي (${rin})`);

/** Earlier versions stored found companies, too, and called each of them a company. */
function withoutGuess(company: CompanyEntry): CompanyEntry {
  return company.name === nameOfFound(company.rin) ? foundCompany(company.rin) : company;
}
