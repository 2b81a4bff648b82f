import type { AccountRecord } from '../../core/account/account-record';
import { documentFromSpec } from '../../documents/document-from-spec';
import type { TaxDocument } from '../../documents/tax-document';
import { lacksCode, linesOf } from '../../item-codes/line-codes';
import { INVOICE_NUMBER_IN_USE, ITEM_CODE_PENDING_APPROVAL } from '../../queue/status';
import type { Failure } from '../../shared/messages';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { extraDiscountOf, headerOf } from '../document/complete-document';
import { invoiceProblems } from '../document/invoice-problems';
import { lineSpecOf } from '../document/line-spec';
import type { LocalQueueItem, LocalStatus } from '../queue/records';
import { ensureLocalAdapterForAccount } from '../queue/runtime';
import { editedLine } from './edited-line';
import { withholdingRate, withWithholding } from './withholding';

const ENTERED: readonly LocalStatus[] = ['signing', 'posting', 'submitted', 'valid'];
/** What a source found wrong in the lines: it holds until they change. */
const LINE_PROBLEMS = [
  'DOWN_PAYMENT_DEDUCTION',
  'NEGATIVE_LINE_NOT_SUPPORTED_YET',
  'CURRENCY_NOT_EGP',
  'VAT_RATE_INVALID',
  'TAX_RATE_RANGE',
  'LINE_QTY_INVALID',
  'LINE_PRICE_INVALID',
  'TOTALS_DO_NOT_ADD_UP',
  'ORDER_PARTLY_REFUNDED',
  'CREDIT_EXCEEDS_REFERENCED',
  'WOO_ZERO_NET_WITH_TAX',
  'WOO_TAX_UNCONFIGURED',
  ITEM_CODE_PENDING_APPROVAL,
];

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
  if (ENTERED.includes(item.status)) return { ok: false, error: 'CANNOT_EDIT_AFTER_SUBMIT' };
  const before = fieldsOf(item.document);
  // Still as its source gave it, because nobody could read its figures: here they would count as nothing.
  if (!Array.isArray(before.invoiceLines)) return { ok: false, error: 'INVOICE_UNREADABLE' };
  try {
    const document = rebuilt({ ...before, receiver: receiverOf(fieldsOf(before.receiver), patch) }, patch);
    const after = { ...document };
    const stands = [
      INVOICE_NUMBER_IN_USE,
      ...(isSameContent(linesOf(before), linesOf(after)) ? LINE_PROBLEMS : []),
    ];
    const found = [...item.problems.filter((code) => stands.includes(code)), ...invoiceProblems(after)];
    const doc_kind =
      patch.doc_kind === 'receipt' || patch.doc_kind === 'invoice' ? patch.doc_kind : item.doc_kind;
    const pending_item_code = linesOf(after).some(lacksCode) ? item.pending_item_code : '';
    return {
      ok: true,
      item: {
        ...item,
        doc_kind,
        given_kind: item.given_kind ?? item.doc_kind,
        document,
        pending_item_code,
        problems: [...new Set(found)],
      },
    };
  } catch {
    return { ok: false, error: 'INVOICE_UNREADABLE' };
  }
}

function withExactFigures(document: Fields, patch: Fields): TaxDocument {
  return documentFromSpec({
    ...headerOf(document),
    lines: linesAfter(linesOf(document), patch),
    extraDiscount: extraDiscountOf(document),
  });
}

function receiverOf(held: Fields, { buyer_type, buyer_id, buyer_name }: Fields): Fields {
  const type = asText(buyer_type);
  return {
    ...held,
    ...(type && { type: ['P', 'F'].includes(type) ? type : 'B' }),
    ...(buyer_id !== undefined && { id: asText(buyer_id).trim() }),
    ...(buyer_name !== undefined && { name: asText(buyer_name).trim() }),
  };
}

function linesAfter(held: readonly Fields[], { lines, wht_rate }: Fields) {
  const patches = listOf(lines).map(fieldsOf);
  const specs =
    patches.length > 0
      ? patches.map((patch, index) => editedLine(held[index] ?? {}, patch))
      : held.map(lineSpecOf);
  const isSameRate = wht_rate === undefined || Number(wht_rate) === withholdingRate(held.map(lineSpecOf));
  return isSameRate ? specs : withWithholding(specs, Number(wht_rate));
}

function isSameContent(before: readonly Fields[], after: readonly Fields[]): boolean {
  const figures = (lines: readonly Fields[]) =>
    JSON.stringify(
      lines.map(({ itemCode, quantity, unitValue, discount, taxableItems }) => [
        itemCode,
        quantity,
        fieldsOf(unitValue).amountEGP,
        fieldsOf(discount).amount,
        taxableItems,
      ]),
    );
  return figures(before) === figures(after);
}
