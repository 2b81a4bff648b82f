import { readFileSync } from 'node:fs';
import type { RunWorld } from '../fakes/run';
import { layOut, type StoredDevice } from '../fakes/stored-device';
import type { ArchivedDocument, ArchivedReceipt } from '../world/tax-portal/gateway/archived-documents';
import type { SentDocument } from '../world/tax-portal/gateway/sent-documents';
import type { Sale } from './accountant';

/** An order of the shop. */
export interface Order {
  id: number;
  sale: Sale;
  isRefunded: boolean;
}

/** A row of the owner's spreadsheet. */
export interface SheetRow {
  number: string;
  day: string;
  sale: Sale;
}

/** An owner's life with version 0.1.15, as a random one left it there. It can't be written anew. */
interface EarlierLife {
  at: number;
  device: StoredDevice;
  account: { fences: [string, never][]; entries: [string, never][]; wraps: never[] };
  portal: { sent: SentDocument[]; past: ArchivedDocument[]; receipts: ArchivedReceipt[] };
  shop: object;
  accountant: object;
  owner: { orders: Order[]; sheet: SheetRow[]; toCopy: string[]; typed: [string, string][] };
}

/** Puts it into a world that is still empty; gives what isn't part of that. */
export async function layOutEarlier({ platform, portal, account }: RunWorld): Promise<EarlierLife> {
  const earlier: EarlierLife = JSON.parse(readFileSync('tests/fixtures/life-0.1.15.json', 'utf8'));
  await layOut(earlier.device, platform);
  platform.storage.local.records.quorvalen_sync_token = account.token;
  for (const [name, fence] of earlier.account.fences) account.state.fences.set(name, fence);
  for (const [name, entry] of earlier.account.entries) account.state.entries.set(name, entry);
  account.state.wraps.push(...earlier.account.wraps);
  portal.sent.all = earlier.portal.sent;
  Object.assign(portal.past, { all: earlier.portal.past, receipts: earlier.portal.receipts });
  return earlier;
}
