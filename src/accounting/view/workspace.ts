import {
  KEY_ARCHIVE_AUTO_CFG,
  KEY_ARCHIVE_SYNC_PROGRESS,
  KEY_MONTH_COMPLETENESS,
} from '../../archive/records';
import { KEY_ACTIVE_COMPANY, KEY_PORTAL_RIN_VERIFIED } from '../../company/records';
import { KEY_SAP_SYNC_PROGRESS } from '../../core-taxation/records';
import { quietly } from '../../shared/quietly';
import { localArea, type Stored, storageSet, storedRecord } from '../../shared/storage';
import { announce } from '../../shared/view/status-line';
import { type Books, booksLoader } from '../books';
import { NO_NUMBER } from '../companies';
import { yearChoices } from '../period/choices';
import { firstPeriods, followPeriod, type Periods, THIS_YEAR } from '../period/periods';
import { KEY_ACC_PERIOD } from '../records';
import { nameOf } from './company-name';
import { connectThread } from './connection';

/** What the page shows of the books, whichever tab it is. */
interface Workspace {
  /** Null until a company's books were read. */
  books: Books | null;
  periods: Periods | null;
  /** The company whose books are about to replace those on show. */
  opening: string;
  /** Nothing could be read yet. */
  failed: boolean;
  /** What is kept once for all companies. */
  common: Stored<CommonKey>;
}

export const COMMON_KEYS = [
  KEY_ARCHIVE_SYNC_PROGRESS,
  KEY_ARCHIVE_AUTO_CFG,
  KEY_MONTH_COMPLETENESS,
  KEY_PORTAL_RIN_VERIFIED,
  KEY_SAP_SYNC_PROGRESS,
] as const;
type CommonKey = (typeof COMMON_KEYS)[number];

export const workspace: Workspace = {
  books: null,
  periods: null,
  opening: '',
  failed: false,
  common: {},
};

const painters: (() => void)[] = [];

export function onWorkspaceChange(paint: () => void): void {
  painters.push(paint);
}

export function changeWorkspace(changes: Partial<Workspace>): void {
  Object.assign(workspace, changes);
  for (const paint of painters) paint();
}

/** A period that was chosen holds for every company, and after a reload of the page. */
export function keepPeriods(periods: Periods): void {
  quietly(() => storageSet(localArea(), { [KEY_ACC_PERIOD]: periods.period }));
  changeWorkspace({ periods });
}

let opened: Promise<void> | undefined;

/** Reads the books when they are first needed: most pages are opened for the queue. */
export function openWorkspace(): Promise<void> {
  opened ??= read('', true);
  return opened;
}

/** Brings the books up to date. The company on show stays: only the owner changes it. */
export function reloadBooks(): Promise<void> {
  return read(workspace.opening || (workspace.books?.company.rin ?? ''), !workspace.books);
}

/** The owner's choice of a company, which may have no document yet. */
export function openCompany(rin: string): Promise<void> {
  quietly(() => storageSet(localArea(), { [KEY_ACTIVE_COMPANY]: rin }));
  // The panel empties at once: no figure of one company stands under the name of another.
  if (rin !== workspace.books?.company.rin) changeWorkspace({ opening: rin });
  return read(rin);
}

/**
 * After a portal was asked for the books on show: it gave what it has of its login. Books that the owner has opened
 * meanwhile stay.
 */
export async function openCompanyOfLogin(taxRin: string, asked: string): Promise<void> {
  if (asked !== (workspace.books?.company.rin ?? '')) return;
  await openCompany(taxRin || asked);
  const { books } = workspace;
  if (books && asked && asked !== NO_NUMBER && books.company.rin !== asked)
    announce(`المسجّل دخولها على البوابة «${nameOf(books.company)}»، والمعروض الآن دفاترها.`, 'wait');
}

const load = booksLoader(connectThread());

let latestRead: Promise<void>;

/** Resolves once what was stored before it is on show, though it be by a later reading. */
function read(rin: string, first = false): Promise<void> {
  latestRead = show(rin, first);
  return latestRead;
}

async function show(rin: string, first: boolean): Promise<void> {
  try {
    const [books, stored] = await Promise.all([load(rin, first), storedRecord(KEY_ACC_PERIOD)]);
    if (!books) return latestRead;
    const period = stored?.preset ? { ...THIS_YEAR, ...stored } : THIS_YEAR;
    const before = workspace.periods ?? firstPeriods(period, books.outline);
    const isSameReturn = workspace.books && rhythmOf(workspace.books) === rhythmOf(books);
    const periods = offered(isSameReturn ? before : { ...before, vatReturn: '' }, books);
    changeWorkspace({ books, periods, opening: '', failed: false });
  } catch {
    changeWorkspace({ opening: '', failed: !workspace.books });
    announce('تعذّرت قراءة الدفاتر من المتصفح، والمعروض هو آخر ما تم تحميله.', 'bad');
  }
}

/** Whose VAT returns are on show, and whether they are monthly or quarterly ones. */
const rhythmOf = ({ company, records: { prefs } }: Books) =>
  JSON.stringify([company.rin, prefs.vatFrequency, prefs.earlierVatFrequencies]);

/** A year that no longer has documents can't be chosen, and so it can't stay chosen. */
function offered(periods: Periods, { outline, records }: Books): Periods {
  const [, year] = /^year:(.*)/.exec(periods.period.preset) ?? [];
  if (!year || yearChoices(outline, records.sapSnapshot).includes(year)) return periods;
  return followPeriod(periods, THIS_YEAR, outline);
}
