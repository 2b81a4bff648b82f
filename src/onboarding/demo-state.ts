import { fieldsOf, isFields, listOf, textOf } from '../shared/records';
import { sessionArea, storageGet, storageSet } from '../shared/storage';
import type { SampleController, SampleItem } from './sample-engine';

const SESSION_KEY = 'quorvalen_demo_state';

declare module '../shared/storage' {
  interface StoredRecords {
    /** The sample's documents as both demo pages left them; gone when the browser closes. */
    [SESSION_KEY]: { items: SampleItem[]; updatedAt: number };
  }
}

/** The documents that the last demo page left. */
export async function savedSample(): Promise<SampleItem[]> {
  const area = sessionArea();
  const stored = area ? await storageGet(area, [SESSION_KEY]).catch(() => ({})) : {};
  const items = listOf(fieldsOf(fieldsOf(stored)[SESSION_KEY]).items);
  return items.filter((item) => isFields(item) && textOf(item.id) !== '') as SampleItem[];
}

/** Without it the changes last as long as the page. */
export async function saveSample(sample: SampleController): Promise<void> {
  const area = sessionArea();
  const state = { items: sample.list(), updatedAt: Date.now() };
  if (area) await storageSet(area, { [SESSION_KEY]: state }).catch(() => undefined);
}
