/** What the owner asks of his item codes on the tax portal. */

/** An item that gets a code of its own, under a brick of the product classification. */
export interface CodeRegisterItem {
  /** What the owner's system calls the item. */
  external_code: string;
  name_ar: string;
  name_en: string;
  parentCode: string;
  unit: string;
  tax_type: string;
  tax_subtype: string;
}

declare module '../shared/messages' {
  interface Messages {
    /** While another registration runs, the answer is `alreadyRunning` and carries no list. */
    'portal-code-register': {
      request: { items: readonly CodeRegisterItem[] };
      reply: { ok: true; alreadyRunning?: true; submitted?: readonly unknown[] };
    };
    'portal-code-list': { request: { openIfNeeded: boolean }; reply: { ok: true } };
    'portal-code-events-clear': { reply: { ok: true } };
    'item-code-choose': { request: { code: string }; reply: { ok: true } };
  }
}
