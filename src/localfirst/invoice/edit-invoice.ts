import type { AccountRecord } from '../../core/account/account-record';
import { addressIn } from '../../documents/buyer';
import { documentFromSpec } from '../../documents/document-from-spec';
import { editedLines, linesLeft } from '../../documents/edited-line';
import { lineSpecOf } from '../../documents/line-spec';
import { isWithholding, type TaxEntry, taxTypeOf } from '../../documents/line-taxes';
import { type Numeric, toScaledOrNull } from '../../documents/money';
import { isNote } from '../../documents/note';
import { type Problem, problemsFound } from '../../documents/problem-codes';
import type { TaxDocument } from '../../documents/tax-document';
import { keptTotalOf, standOfTotal } from '../../documents/total-problem';
import { lacksCode, linesOf, withLines } from '../../item-codes/line-codes';
import { PARTS, type Part, problemKind } from '../../queue/problems';
import { NOTE_AS_RECEIPT, REFUND_RATES_UNCLEAR, TOTALS_DO_NOT_ADD_UP } from '../../queue/status';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { extraDiscountOf, headerOf } from '../document/complete-document';
import { invoiceProblems } from '../document/invoice-problems';
import { isReceiptLeaving } from '../queue/decisions';
import { asKind } from '../queue/fences';
import type { LocalQueueItem, LocalStatus } from '../queue/records';
import { ensureLocalAdapterForAccount } from '../queue/runtime';

const ENTERED: readonly LocalStatus[] = ['signing', 'posting', 'attention', 'submitted', 'valid'];
/** Each as a text that is the same for the same content. */
type Parts = Record<Part, string>;
/** What the total of an invoice is made of. */
const SUMMED: readonly Part[] = ['amounts', 'taxes', 'withholding'];

/** Nothing but the total that its source names ends these; an older record may lack that. */
const OF_TOTAL: readonly Problem[] = [TOTALS_DO_NOT_ADD_UP, REFUND_RATES_UNCLEAR];

/** Takes the owner's corrections of an invoice that waits in this device's queue. */
export async function editInvoice(
  account: AccountRecord,
  id: string,
  patch: Fields,
): Promise<{ ok: true; item: LocalQueueItem } | Failure> {
  if (!id) return { ok: false, error: 'ITEM_ID_REQUIRED' };
  return ensureLocalAdapterForAccount(account).updateItem(id, (held) => corrected(held, patch));
}

/** The invoice with the corrections; `rebuilt` works out its document, whose buyer is corrected already. */
export function corrected(
  item: LocalQueueItem,
  patch: Fields,
  rebuilt: (document: Fields, patch: Fields) => TaxDocument = withExactFigures,
): { ok: true; item: LocalQueueItem } | Failure {
  if (ENTERED.includes(item.status) || isReceiptLeaving(item))
    return { ok: false, error: 'CANNOT_EDIT_AFTER_SUBMIT' };
  const before = fieldsOf(item.document);
  // Still as its source gave it, because nobody could read its figures: here they would count as nothing.
  if (!Array.isArray(before.invoiceLines)) return { ok: false, error: 'INVOICE_UNREADABLE' };
  try {
    const references = patch.references ?? before.references;
    const receiver = receiverOf(fieldsOf(before.receiver), patch);
    const built = rebuilt({ ...before, receiver, references }, patch);
    const left = linesLeft(linesOf(before), patch);
    const document = withLines(
      built,
      linesOf(built).map((line, index) => withoutSettled(line, left[index]!)),
    );
    const after = { ...document };
    const [old, now] = [partsOf(before), partsOf(after)];
    const changed = PARTS.filter((part) => old[part] !== now[part]);
    const kept_total = 'kept_total' in patch ? keptTotalOf(patch.kept_total) : item.kept_total;
    const total = standOfTotal({ ...item, kept_total }, document);
    // What he left undone of the amounts and taxes shows in the total.
    const stands = (code: Problem) => {
      if (code === NOTE_AS_RECEIPT) return false;
      if (item.source_total && OF_TOTAL.includes(code)) return total === 'differs';
      const { parts } = problemKind(code);
      const isOfTotal = parts.length > 0 && parts.every((part) => SUMMED.includes(part));
      return !(isOfTotal && total === 'kept') && !parts.some((part) => changed.includes(part));
    };
    const found = [
      ...item.problems.filter(stands),
      ...invoiceProblems(after),
      ...problemsFound({ [TOTALS_DO_NOT_ADD_UP]: total === 'differs' }),
    ];
    const wanted =
      patch.doc_kind === 'receipt' || patch.doc_kind === 'invoice' ? patch.doc_kind : item.doc_kind;
    const doc_kind = isNote(after) ? 'invoice' : wanted;
    const pending_item_code = linesOf(after).some(lacksCode) ? item.pending_item_code : '';
    return {
      ok: true,
      item: {
        ...item,
        ...asKind(item, doc_kind),
        given_kind: item.given_kind ?? item.doc_kind,
        document,
        kept_total,
        pending_item_code,
        problems: [...new Set(found)],
        ...(isNote(after) && { corrected: [...new Set([...(item.corrected ?? []), ...changed])] }),
      },
    };
  } catch {
    return { ok: false, error: 'INVOICE_UNREADABLE' };
  }
}

function withExactFigures(document: Fields, patch: Fields): TaxDocument {
  return documentFromSpec({
    ...headerOf(document),
    lines: editedLines(linesOf(document), patch),
    extraDiscount: extraDiscountOf(document),
  });
}

/** A line without what the queue had noted of a code or a tax that its owner has replaced since. */
function withoutSettled(line: Fields, held: Fields): Fields {
  const [before, after] = [held, line].map((one) => partsOf({ invoiceLines: [one] })) as [Parts, Parts];
  return {
    ...line,
    ...(after.codes !== before.codes &&
      !lacksCode(line) && { item_code_pending: false, item_code_status: undefined }),
    ...(after.taxes !== before.taxes && { unclear_taxes: undefined }),
  };
}

function receiverOf(
  held: Fields,
  { buyer_type, buyer_id, buyer_name, buyer_country, buyer_address }: Fields,
): Fields {
  const type = asText(buyer_type);
  const before = fieldsOf(held.address);
  const isMoved = type !== '' && type !== held.type;
  const moved = type === 'F' ? asText(buyer_country) : isMoved ? 'EG' : '';
  const country = moved || asText(before.country);
  return {
    ...held,
    ...(type && { type: ['P', 'F'].includes(type) ? type : 'B' }),
    ...(buyer_id !== undefined && { id: asText(buyer_id).trim() }),
    ...(buyer_name !== undefined && { name: asText(buyer_name).trim() }),
    ...(moved && { address: movedTo(moved, before) }),
    ...(buyer_address !== undefined && { address: addressIn(asText(buyer_address).trim(), country) }),
  };
}

/** The places of a buyer who turned out to live here are places abroad. */
function movedTo(country: string, held: Fields): Fields {
  const wasAbroad = Boolean(held.country) && held.country !== 'EG';
  return country === 'EG' && wasAbroad ? { country } : { ...held, country };
}

/** What the owner can correct. */
function partsOf(document: Fields): Parts {
  const lines = linesOf(document).map(lineSpecOf);
  const { type, id, name } = fieldsOf(document.receiver);
  const taxes = (isMeant: (tax: TaxEntry) => boolean) =>
    lines.map((line) =>
      listOf(line.taxes)
        .map((tax) => fieldsOf(tax) as TaxEntry)
        .filter(isMeant)
        .map((tax) => [taxTypeOf(tax), tax.subType, exact(tax.rate)]),
    );
  const parts = {
    buyer: [type, id, name],
    references: listOf(document.references),
    codes: lines.map(({ itemCode }) => itemCode?.trim()),
    amounts: lines.map(({ quantity, currency, unitPriceEgp, sold, discRate, discAmount }) => [
      exact(quantity),
      exact((currency || 'EGP') === 'EGP' ? unitPriceEgp : sold),
      exact(discRate),
      // Sources round what comes out of a rate in their own way.
      Number(discRate) ? '' : exact(discAmount),
    ]),
    taxes: taxes((tax) => !isWithholding(tax)),
    withholding: taxes(isWithholding),
  };
  return Object.fromEntries(PARTS.map((part) => [part, JSON.stringify(parts[part])])) as Parts;
}

/** Sources and storage write one figure in several ways. */
function exact(figure: Numeric): string {
  return String(toScaledOrNull(figure) ?? 0n);
}
