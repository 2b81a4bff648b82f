/** What the owner set for invoices that are kept on this device. */
export interface LocalSettings {
  tax_type: string;
  tax_subtype: string;
  /** "auto": an invoice for a buyer with a tax number, else a receipt. */
  doc_kind: 'invoice' | 'receipt' | 'auto';
  /** The point of sale that e-receipts come from. */
  pos?: { branch_code?: string; device_serial?: string; activity_code?: string };
}

/** What holds until the owner sets anything. */
export const DEFAULT_LOCAL_SETTINGS: LocalSettings = {
  tax_type: 'T1',
  tax_subtype: 'V009',
  doc_kind: 'invoice',
};

export const KEY_LOCAL_SETTINGS = 'quorvalen_local_settings';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_LOCAL_SETTINGS]: LocalSettings;
  }
}

/** A receipt names one point of sale: half of each would be none. */
export function joinedLocalSettings(here: LocalSettings | undefined, given: LocalSettings): LocalSettings {
  const { pos } = here ?? {};
  return {
    ...given,
    ...here,
    ...(!Object.values(pos ?? {}).some(Boolean) && given.pos && { pos: given.pos }),
  };
}
