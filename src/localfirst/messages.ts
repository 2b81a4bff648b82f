import type { LocalSettings } from '../company/settings-record';
import type { InvoicePatch } from '../queue/invoice-patch';
import type { ConnectorRule } from '../queue/records';
import type { Fields } from '../shared/records';
import type { QuickInvoiceReply } from './invoice/quick-invoice';
import type { ItemMapList } from './item-codes/map';
import type { LocalQueueItem } from './queue/records';

/** What the owner asks of the queue that this device keeps. */

/** An invoice as the owner writes it; prices and discounts are in pounds. */
export interface QuickInvoice {
  internal_id: string;
  /** The tax number of the books that it comes from: it goes out under no other. */
  seller?: string;
  /** As those books call it. */
  seller_name?: string;
  doc_kind?: 'invoice' | 'receipt';
  /** Invoice, credit note or debit note. */
  doc_type?: 'I' | 'C' | 'D';
  buyer_type: 'B' | 'P' | 'F';
  buyer_id: string;
  buyer_name: string;
  buyer_address?: string;
  /** Its two letters, of a foreign buyer. */
  buyer_country?: string;
  /** Percent; 0 for none. For lines that name no rate of their own. */
  wht_rate?: number;
  /** The portal's ids of the invoices that a note refers to. */
  references?: readonly string[];
  /** The id of the queued invoice that it was copied from. */
  copy_of?: string;
  lines: readonly QuickLine[];
}

export interface QuickLine {
  description: string;
  itemCode: string;
  unitType?: string;
  quantity: number;
  unitPrice: number;
  discount?: number;
  taxType?: string;
  subType?: string;
  taxRate?: number;
  /** Percent of table tax beside that tax. */
  tableRate?: number;
  whtRate?: number;
}

interface SettingsReply {
  ok: true;
  settings: LocalSettings;
}

interface PosRulesReply {
  ok: true;
  settings: LocalSettings;
  /** By source, in lower case. */
  rules: Record<string, ConnectorRule>;
}

interface MapChange {
  ok: true;
  body: { ok: true; count: number; reevaluated: number };
}

declare module '../shared/messages' {
  interface Messages {
    'local-settings-get': { reply: SettingsReply };
    'local-settings-set': { request: { settings: Partial<LocalSettings> }; reply: SettingsReply };
    'local-pos-rules-get': { reply: PosRulesReply };
    'local-pos-rules-set': {
      request: { pos?: LocalSettings['pos']; source?: string; rule?: ConnectorRule };
      reply: PosRulesReply;
    };

    'local-handover-export': { reply: { ok: true; bundle: Fields } };
    'local-purge-server': { reply: { ok: true; purged: Fields } };
    'local-recovery-create': {
      reply: { ok: true; recovery_code: string; rkKey: string; epoch: number };
    };
    /** The key that a recovery code was made for takes the place of this device's. */
    'local-recovery-restore': { request: { code: string }; reply: { ok: true; epoch: number } };
    /** This device's key becomes the company's; every other device waits until it has joined this one. */
    'local-key-alone': { reply: { ok: true; epoch: number } };
    'local-device-confirm': {
      request: { code: string; peer_pub_b64?: string };
      reply: { ok: true; sas: string; confirmed_code: string; epoch: number };
    };
    'local-invite-create': {
      reply: { ok: true; id: string; fragment: string; epoch: number; url: string };
    };
    'local-invite-accept': {
      request: { url?: string; fragment?: string; wrapped_b64?: string; epoch?: number };
      reply: { ok: true; epoch: number };
    };

    'local-item-map-get': { reply: { ok: true; body: ItemMapList } };
    'local-item-map-set': { request: { params: Fields }; reply: MapChange };
    'local-item-map-bulk': { request: { params: { items: readonly Fields[] } }; reply: MapChange };
    /** "hold" without a code keeps back every invoice that has a line without an item code. */
    'local-item-code-op': {
      request: {
        op: 'hold' | 'approve';
        id?: string;
        code?: string;
        external_code?: string;
        egs_code?: string;
        tax_type?: string;
        tax_subtype?: string;
        doc_kind?: string;
      };
      reply: HoldReply | ApproveCodeReply;
    };

    'local-invoice-edit': {
      request: { id: string; patch: InvoicePatch };
      reply: { ok: true; item: LocalQueueItem };
    };
    /** The owner knows what an invoice's own system says that it comes to since it left. */
    'local-source-seen': { request: { id: string }; reply: { ok: true } };
    'local-quick-invoice-create': {
      request: { invoice: QuickInvoice; approve_now: boolean; sign_now: boolean };
      reply: QuickInvoiceReply;
    };
  }
}

interface HoldReply {
  ok: true;
  status: 'queued_review';
  problem: string;
  held_count: number;
  held_ids: readonly string[];
}

interface ApproveCodeReply {
  ok: true;
  code: string;
  count: number;
  reevaluated: number;
}
