import { TAX_PORTAL } from '../shared/settings';
import type { PortalCode } from './portal-code';

/** Where the owner registers codes on the portal himself. */
export const REGISTER_PAGE = `${TAX_PORTAL.origin}/codeusages`;

/** What the last scan of the owner's registered item codes found. */
export interface ItemCodesState {
  /** "unreadable" and "server_error" (each with a reason), "local_only", else the account server's own word. */
  state?: string;
  /** What started the scan. */
  why?: string;
  reason?: string;
  /** The invoices are kept on this device, so the server was not asked. */
  localOnly?: boolean;
  codes?: readonly PortalCode[];
  /** The owner picked the code himself. */
  manual?: boolean;
  /** How many waiting invoices got a code. */
  patched?: number;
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
  /** 0 while a scan waits for the owner's login. */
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
