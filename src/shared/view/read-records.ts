import { platform } from '../platform';
import type { Fields } from '../records';

/** The browser hands each answer over in one go, while the page answers nobody: five thousand invoices took half a second. */
const AT_ONCE = 4;

/** Many records in several answers. They are of one moment all the same: what changes meanwhile is told before the last. */
export async function readRecords(area: 'local' | 'sync', keys: readonly string[]): Promise<Fields> {
  const changed: Fields = {};
  const note = (changes: Record<string, chrome.storage.StorageChange>, name: string) => {
    if (name !== area) return;
    for (const key of keys) if (key in changes) changed[key] = changes[key]!.newValue;
  };
  platform.storage.onChanged.addListener(note);
  try {
    const answers: Promise<Fields>[] = [];
    for (let at = 0; at < keys.length; at += AT_ONCE)
      answers.push(platform.storage[area].get(keys.slice(at, at + AT_ONCE)));
    const records = Object.assign({}, ...(await Promise.all(answers)), changed) as Fields;
    return Object.fromEntries(Object.entries(records).filter(([, record]) => record !== undefined));
  } finally {
    platform.storage.onChanged.removeListener(note);
  }
}
