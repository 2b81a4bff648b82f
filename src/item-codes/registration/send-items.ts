import { validatePortalCodePayload } from '../../documents/catalog/code-payload';
import { nextInternalNumber } from '../../documents/catalog/item-codes';
import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { syncPortalCodeRequestStatuses } from '../requests/sync-requests';
import { keepSentCode, linkKnownCode, type SentCode } from './keep-sent-code';
import { KnownCodes } from './known-codes';
import { newItemCode, payloadOf } from './payload';
import { submitPortalItemCode } from './submit-code';

/** What became of the items, each in one of the lists. */
export interface Outcome {
  submitted: SentCode[];
  /** The portal has them, or has been asked for them; `itemCode` is the code that it knows. */
  skipped: {
    reason: 'DUPLICATE_NAME' | 'ALREADY_EXISTS';
    itemCode: string;
    status?: string;
    name_ar: string;
  }[];
  failed: { itemCode: string; error: string; status?: number; name_ar: string }[];
}

export interface RegisterOptions {
  /** Every item asks for the use of a published code. */
  reuse: boolean;
  /** What the owner's system calls an item that doesn't say it itself. */
  externalCode: string;
}

/** Sends one request after the other; a refused item never keeps the next one back. */
export async function sendItems(
  tabId: number,
  taxRin: string,
  items: readonly unknown[],
  { reuse: reuseAll, externalCode }: RegisterOptions,
  tell: (step: number, percent: number, text: string) => void,
): Promise<Outcome> {
  tell(2, 30, 'جاري فحص الأكواد الحالية لمنع أي تكرار…');
  const { codes, requests } = await syncPortalCodeRequestStatuses(tabId, { taxRin });
  const known = new KnownCodes(codes, requests);
  let number = nextInternalNumber([...codes, ...requests], taxRin);
  const outcome: Outcome = { submitted: [], skipped: [], failed: [] };

  const send = async (item: Fields, position: number): Promise<void> => {
    const reuse = reuseAll || item.reuse === true;
    const named = { external_code: externalCode, ...item };
    const given = asText(item.itemCode).trim();
    const payload = payloadOf(item, reuse);
    const name_ar = payload.codeNameAr;
    const namesake = reuse ? undefined : known.named(name_ar);
    if (namesake !== undefined) {
      outcome.skipped.push({ reason: 'DUPLICATE_NAME', itemCode: namesake, name_ar });
      await linkKnownCode(namesake, known.statusOf(namesake) ?? '', named);
      return;
    }
    const itemCode = reuse ? given : newItemCode(given, taxRin, () => number++);
    const status = known.statusOf(itemCode);
    if (status !== undefined) {
      outcome.skipped.push({ reason: 'ALREADY_EXISTS', itemCode, status, name_ar });
      await linkKnownCode(itemCode, status, named);
      return;
    }
    const checked = validatePortalCodePayload({ ...payload, itemCode }, reuse ? 'usage' : 'create');
    if (!checked.ok) {
      outcome.failed.push({ itemCode, error: checked.error, name_ar });
      return;
    }
    const percent = Math.min(90, Math.round(35 + (55 * position) / items.length));
    tell(3, percent, `جاري إرسال كود ${position} من ${items.length}: ${name_ar || itemCode}`);
    const sent = await submitPortalItemCode(tabId, { ...checked, comment: payload.comment }, reuse);
    // Without an answer the portal may have taken it all the same.
    const isLost = !sent.ok && (sent.status === 0 || sent.status >= 500);
    if (!sent.ok && !(isLost && (await hasArrived(tabId, taxRin, itemCode)))) {
      outcome.failed.push({ itemCode, error: sent.error, status: sent.status, name_ar });
      return;
    }
    const { codeType, parentCode, codeName: name_en } = payload;
    const code: SentCode = { itemCode, codeType, parentCode, name_ar, name_en, reuse };
    known.add(itemCode, name_ar, 'submitted');
    outcome.submitted.push(code);
    await keepSentCode(code, taxRin, named);
  };
  for (const [index, item] of items.entries()) await send(fieldsOf(item), index + 1);
  return outcome;
}

async function hasArrived(tabId: number, taxRin: string, itemCode: string): Promise<boolean> {
  const { codes, requests } = await syncPortalCodeRequestStatuses(tabId, { taxRin });
  return new KnownCodes(codes, requests).statusOf(itemCode) !== undefined;
}
