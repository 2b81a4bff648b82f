import { onChangeWhere } from '../../shared/view/follow';
import { reloadBooks, workspace } from './workspace';

/** A sync, a restored backup or another page writes many records at once. */
const BURST_MS = 220;

/** Keeps the books up to date with what others store, once for each burst of changes. */
export function followStoredBooks(): void {
  let news = new Map<string, unknown>();
  let pause: ReturnType<typeof setTimeout> | undefined;
  const update = async () => {
    // What this page stored itself is on show by now.
    const isOld = [...news].some(([key, record]) => isNews(key, record));
    news = new Map();
    if (!isOld) return;
    await reloadBooks();
    markUpdated();
  };
  const isBooks = (key: string) => key.startsWith('quorvalen_');
  onChangeWhere(isBooks, (changed) => {
    const told = Object.entries(changed).filter(([key, record]) => isNews(key, record));
    if (!told.length) return;
    for (const [key, record] of told) news.set(key, record);
    clearTimeout(pause);
    pause = setTimeout(update, BURST_MS);
  });
}

const isNews = (key: string, record: unknown) => workspace.books?.isOutdatedBy(key, record) ?? false;

/** What has changed settles in once. */
export function markUpdated(): void {
  for (const id of ['acc-kpis', 'acc-monthly-chart', 'acc-ledger-docs', 'acc-vat10-body']) {
    const part = document.getElementById(id);
    part?.classList.remove('acc-live-flash');
    // The browser plays it anew only after it has seen the part without it.
    void part?.offsetWidth;
    part?.classList.add('acc-live-flash');
  }
}
