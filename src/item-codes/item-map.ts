import { changeOwnRecord } from '../company/own-records';
import { neighbours } from '../core/neighbours';

/** The item code that stands for one of the owner's own product codes. */
export interface ItemMapEntry {
  /** The owner's product code; also the entry's key. */
  external_code: string;
  /** The tax authority's code. */
  egs_code: string;
  unit_type?: string;
  tax_type?: string;
  tax_subtype?: string;
  doc_kind?: 'invoice' | 'receipt';
  description?: string;
  item_type?: string;
  /** The brick of the product classification that the code was registered under. */
  parent_code?: string;
  name_ar?: string;
  name_en?: string;
  /** How far a code that this device registered has come. */
  portal_status?: 'submitted' | 'approved' | 'rejected';
  reject_reason?: string;
  /** Takes this link's place once the authority has approved its code. */
  requested?: ItemMapEntry;
  /** ISO 8601. */
  updated_at?: string;
}

/** Keyed by text from outside: read it with own-property checks. */
export type ItemMap = Readonly<Record<string, ItemMapEntry>>;

/** Read it with `ownRecord`: each company has its own. */
export const KEY_LOCAL_ITEM_MAP = 'quorvalen_local_item_map';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_LOCAL_ITEM_MAP]: ItemMap;
  }
}

/** For a sale of another company (`client`), without the codes that taxpayers have made for themselves alone. */
export function codesFor(client: string | undefined, map: ItemMap): ItemMap {
  if (!client) return map;
  const isOthers = ({ egs_code }: ItemMapEntry) =>
    /^EG-\d{9}-/i.test(egs_code) && !egs_code.slice(3).startsWith(client);
  return Object.fromEntries(Object.entries(map).filter(([, entry]) => !isOthers(entry)));
}

/**
 * Changes entries of the linked account's map, and has the waiting invoices evaluated again when it did; gives how many of
 * them that changed. `change` gives the entries that are new or different.
 */
export async function changeItemMap(change: (map: ItemMap) => readonly ItemMapEntry[]): Promise<number> {
  let changed = false;
  await changeOwnRecord(KEY_LOCAL_ITEM_MAP, (map = {}) => {
    const entries = change(map);
    changed = entries.length > 0;
    return changed
      ? { ...map, ...Object.fromEntries(entries.map((entry) => [entry.external_code, entry])) }
      : undefined;
  });
  return changed ? neighbours.localFirst.itemMapChanged().catch(() => 0) : 0;
}
