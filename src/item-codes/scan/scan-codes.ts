import { invoiceQueue } from '../../queue/chosen-queue';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { qSync } from '../../queue/sync';
import { type Fields, isFields, listOf, numberOf, textOf } from '../../shared/records';
import { TAX_PORTAL } from '../../shared/settings';
import { localArea, storageSet } from '../../shared/storage';
import type { PortalCode } from '../portal-code';
import { readPortalCodes } from '../read-portal-codes';
import {
  type CodeSuggestion,
  type ItemCodeChoice,
  type ItemCodesState,
  KEY_ITEM_CODES,
  type NamedCode,
  REGISTER_PAGE,
} from '../records';

const MAX_SENT = 300;
const MAX_SUGGESTIONS = 10;
const MAX_CHOICES = 20;

/**
 * Reads the taxpayer's codes on a logged-in tab and hands them to the account server, which picks one for
 * invoices that came without. Whatever goes wrong is part of the stored outcome. A run names its own queue.
 */
export async function scanItemCodes(
  tabId: number,
  why: string,
  ofRun?: InvoiceQueue,
): Promise<ItemCodesState> {
  const queue = ofRun ?? (await invoiceQueue());
  const read = await readPortalCodes(tabId);
  const found = read.ok ? await useCodes(queue, read.codes) : { state: 'unreadable', reason: read.reason };
  const outcome: ItemCodesState = { at: Date.now(), why, register_url: REGISTER_PAGE, ...found };
  // Another account may be linked by now.
  if ((await invoiceQueue()).company.id !== queue.company.id) return outcome;
  await storageSet(localArea(), { [KEY_ITEM_CODES]: outcome });
  // The table shows the completed invoices at once, and they may be approved.
  if (outcome.patched) await qSync();
  return outcome;
}

async function useCodes(queue: InvoiceQueue, codes: readonly PortalCode[]): Promise<ItemCodesState> {
  const sent = codes.slice(0, MAX_SENT);
  const answer = await queue.offerItemCodes(sent);
  if (!answer) return { state: 'local_only', localOnly: true, registered_count: codes.length, codes: sent };
  return answer.ok ? serverChoice(answer.body) : { state: 'server_error', reason: answer.error };
}

function serverChoice(body: Fields): ItemCodesState {
  const { register_url } = body;
  return {
    state: textOf(body.state),
    picked: isFields(body.picked) ? (body.picked as unknown as NamedCode) : null,
    manual: body.manual === true,
    tie: body.tie === true,
    patched: numberOf(body.patched) ?? 0,
    registered_count: numberOf(body.registered_count) ?? 0,
    suggestions: listOf(body.suggestions).slice(0, MAX_SUGGESTIONS) as CodeSuggestion[],
    choices: listOf(body.choices).slice(0, MAX_CHOICES) as ItemCodeChoice[],
    // The page makes a link of it: only the portal's own pages are let through.
    ...(textOf(register_url).startsWith(`${TAX_PORTAL.origin}/`) && { register_url: textOf(register_url) }),
  };
}
