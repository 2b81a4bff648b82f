/** What the last scan of the owner's registered item codes found. */
export interface ItemCodesState {
  state?: string;
  /** The code that invoices without one get. */
  picked?: NamedCode | null;
  /** Several codes fit the owner's activity alike. */
  tie?: boolean;
  registered_count?: number;
  /** Registered codes that the owner can pick from. */
  choices?: readonly ItemCodeChoice[];
  /** Services worth registering. */
  suggestions?: readonly CodeSuggestion[];
  register_url?: string;
  at?: number;
}

export interface NamedCode {
  code: string;
  name_ar?: string;
  name_en?: string;
}

export interface ItemCodeChoice extends NamedCode {
  parent_name_ar?: string;
  parent_name_en?: string;
}

export interface CodeSuggestion {
  name_ar?: string;
  name_en?: string;
  /** The brick of the product classification. */
  gpc?: string;
}

export const KEY_ITEM_CODES = 'quorvalen_item_codes';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_ITEM_CODES]: ItemCodesState;
  }
}
