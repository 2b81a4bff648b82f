import type { SearchReply, VerifyReply } from './published-codes';
import type { RegisterReply } from './registration/register-codes';
import type { CodesListReply } from './requests/list-codes';

/** What the owner asks of his item codes on the tax portal. */

/** An item that gets a code of its own under a brick of the product classification, or shares a published one. */
export interface CodeRegisterItem {
  /** What the owner's system calls the item. */
  external_code?: string;
  name_ar: string;
  name_en: string;
  desc_ar?: string;
  desc_en?: string;
  parentCode: string;
  unit: string;
  tax_type: string;
  tax_subtype: string;
  /** Asks for the use of `itemCode`, which exists. */
  reuse?: boolean;
  codeType?: 'EGS' | 'GS1';
  /** Of a new code: the whole, or the part after the taxpayer's number; without one it is numbered. */
  itemCode?: string;
}

declare module '../shared/messages' {
  interface Messages {
    'portal-code-register': {
      request: { items: readonly CodeRegisterItem[]; reuse?: boolean; externalCode?: string };
      reply: RegisterReply;
    };
    'portal-code-list': {
      /** Whether a tab of the portal may be opened for it. */
      request: { openIfNeeded: boolean };
      reply: CodesListReply;
    };
    'portal-code-events-clear': { reply: { ok: true } };
    'portal-code-verify': { request: { brick: string }; reply: VerifyReply };
    'portal-code-search': { request: { query: string; codeType: string }; reply: SearchReply };
    'item-code-choose': { request: { code: string }; reply: { ok: true; patched: number } };
  }
}
