/*
 * Highlights given documents in the portal's list. `markRows` gathers their identifiers and puts a
 * stylesheet and `qvHighlight` into the tab; that function tags matching rows and watches the page
 * for further ones. The two halves meet only in the class name `qv-new-row`, which must stay the
 * same in both.
 */
import { callInTab } from '../../shared/in-tab';
import { platform } from '../../shared/platform';
import type { AddedDocument } from '../entering/context';

const HIGHLIGHT_CSS = `
@keyframes qv-pulse {
  0%, 100% { background-color: rgb(28 58 107 / 6%) }
  50% { background-color: rgb(28 58 107 / 24%) }
}
@media (prefers-reduced-motion: no-preference) {
  .qv-new-row, .qv-new-row > * { animation: qv-pulse 1.4s ease-in-out infinite }
}
.qv-new-row { box-shadow: inset 4px 0 0 #1C3A6B }`;

/** Makes the documents' rows pulse in the portal's list, also those that it draws later. */
export async function markRows(tabId: number, documents: readonly AddedDocument[]): Promise<void> {
  // One identifier in a row is enough. Blank ones are dropped, and with none left the page is not
  // touched.
  const names = documents.flatMap(({ internalId, uuid, longId }) => [internalId, uuid, longId]);
  const keys = names.filter(Boolean);
  if (keys.length === 0) return;
  await platform.scripting.insertCSS({ target: { tabId }, css: HIGHLIGHT_CSS });
  await callInTab({ tabId }, qvHighlight, [keys], { world: 'MAIN' });
}

interface Row {
  textContent: string | null;
  classList: { add(name: string): void; contains(name: string): boolean };
}
interface Watcher {
  observe(target: unknown, options: object): void;
  disconnect(): void;
}

/** Runs inside the portal's page, where it travels as text: it may use nothing defined outside of it. */
export function qvHighlight(keys: readonly string[]): { ok: boolean } {
  const page = globalThis as unknown as {
    document: { body: unknown; querySelectorAll(selector: string): Iterable<Row> };
    MutationObserver: new (onChange: () => void) => Watcher;
    __quorvaHl?: Watcher;
  };
  try {
    // Ends the watcher of an earlier call, which would go on marking the old keys. Rows already
    // marked keep their class.
    page.__quorvaHl?.disconnect();
    const patterns = keys
      .filter((key) => typeof key === 'string' && key !== '')
      .map((key) => {
        // Escaped, so that a dot in a key matches only a dot. With the limits below, "INV-1" is
        // found in "INV-1 Valid" but not in "INV-10".
        const literal = key.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
        // A whole token: never a part of a longer number.
        return new RegExp(`(?:^|[^A-Za-z0-9_-])${literal}(?:$|[^A-Za-z0-9_-])`);
      });
    const mark = () => {
      for (const row of page.document.querySelectorAll('tr, [role="row"]')) {
        if (row.classList.contains('qv-new-row')) continue;
        const text = row.textContent ?? '';
        if (patterns.some((pattern) => pattern.test(text))) row.classList.add('qv-new-row');
      }
    };
    mark();
    const watcher = new page.MutationObserver(mark);
    // Attributes are not watched, so adding the class does not set off the watcher again.
    watcher.observe(page.document.body, { childList: true, subtree: true, characterData: true });
    page.__quorvaHl = watcher;
    // Three minutes. The timer holds its own watcher, so it cannot stop the one of a later call.
    setTimeout(() => watcher.disconnect(), 180_000);
    return { ok: true };
  } catch {
    return { ok: false };
  }
}
