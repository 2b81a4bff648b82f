import type { Direction, LedgerDocument } from '../../tax-engine/ledger-document';
import { copyable } from '../composer/examples';
import { nextNumber } from '../composer/next-number';
import { startersFor } from '../composer/starters';
import { followPeriod, THIS_YEAR } from '../period/periods';
import type { ChosenPeriod } from '../records';
import { workOn } from './company-work';
import { openComposer } from './composer/composer';
import { shownTab, showRoute } from './tab-route';
import { changeWorkspace, keepPeriods, reloadBooks, workspace } from './workspace';

export const reload = reloadBooks;
export const refresh = () => changeWorkspace({});
export const getActiveTab = shownTab;

export function switchTab(tab: string, { sub2 = '' } = {}): void {
  showRoute(tab, sub2);
  refresh();
}

/** Opens the form of a new document, of a copy, or of one that was entered by hand. */
export function openManualModal(
  doc?: LedgerDocument | null,
  direction?: Direction,
  { cloneMode = false } = {},
): void {
  if (!workspace.books) return;
  const start = doc && cloneMode ? { copied: doc } : doc?.isManual ? { edited: doc } : { direction };
  void openComposer(workOn(workspace.books), start);
}

export function openCloneModal(doc: LedgerDocument, direction = doc.direction): void {
  openManualModal({ ...doc, direction }, direction, { cloneMode: true });
}

/** The ledger, as far as the page has it: its documents lie in a thread of their own, and come for the next call. */
export function getAllDocs(): LedgerDocument[] {
  void workspace.books?.ask('documents', null).catch(() => undefined);
  const known = workspace.books?.answered('documents', null);
  return known && 'answer' in known ? [...known.answer] : [];
}

export function computeNextInvoiceNo(direction: Direction | '' = '', taken: readonly string[] = []): string {
  const own = workspace.books?.records.manualDocs ?? [];
  return nextNumber([...getAllDocs(), ...own], direction, taken);
}

export function getDiverseExamples(direction: Direction) {
  const { examples, offered } = copyable(getAllDocs(), direction);
  const starters = workspace.books ? startersFor(direction, workspace.books.records.prefs) : [];
  return {
    examples: examples.map((example) => ({ ...example, isStarter: false })),
    allPool: offered,
    starters: starters.map((starter) => ({ ...starter, isStarter: true })),
  };
}

export function setPeriod(period: string | ChosenPeriod): void {
  const { books, periods } = workspace;
  const chosen = typeof period === 'string' ? { ...THIS_YEAR, preset: period } : period;
  if (books && periods) keepPeriods(followPeriod(periods, chosen, books.outline));
}
