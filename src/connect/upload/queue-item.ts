import { documentFromSpec } from '../../documents/document-from-spec';
import type { ItemMap } from '../../item-codes/item-map';
import { codedLine, entryOf, lacksCode } from '../../localfirst/document/line-codes';
import type { LocalSettings } from '../../localfirst/settings-record';
import { digitsOf } from '../../shared/typed-figure';
import { contentHashOf } from '../pull/item-identity';
import type { FileInvoice, FileLine } from './invoices';
import type { UploadedInvoice } from './messages';

/** The total from which on a buyer must be named with a number. */
const BUYER_ID_FROM = 25_000;

/** The invoice's line in the report, and how to make the item that the queue takes. */
export function readyInvoice(invoice: FileInvoice, uploadId: string, map: ItemMap, settings: LocalSettings) {
  const lines = invoice.lines.map((line) => lineOf(line, map, settings));
  const document = {
    documentType: 'i',
    internalID: invoice.number,
    dateTimeIssued: invoice.date || `${new Date().toISOString().slice(0, 19)}Z`,
    receiver: receiverOf(invoice),
    lines,
  };
  const total = documentFromSpec(document).totalAmount;
  const uncoded = lines.find(({ item_code_pending }) => item_code_pending);
  const digits = digitsOf(invoice.buyerTaxId);
  const problems = uncoded ? ['ITEM_CODE_PENDING_APPROVAL'] : [];
  if (!digits && total >= BUYER_ID_FROM) problems.push('BUYER_ID_REQUIRED_OVER_THRESHOLD');
  const isBlocked = invoice.problems.length > 0;
  const entry: UploadedInvoice = {
    number: invoice.number,
    rows: invoice.rows,
    total: Number(total.toFixed(2)),
    status: isBlocked ? 'blocked' : uncoded ? 'needs_item_map' : 'ready',
    row_problems: invoice.problems,
    problems: isBlocked ? ['ROW_ERROR'] : problems,
  };
  const item = async () => ({
    id: `excel:${uploadId}:${invoice.number}`,
    internal_id: invoice.number,
    source: 'excel',
    doc_kind: kindOf(settings, digits),
    item_code_pending: Boolean(uncoded),
    pending_item_code: uncoded?.externalCode ?? '',
    problems,
    // The file's own words: a code that the owner linked since does not make it another invoice.
    content_hash: await contentHashOf({ ...invoice, rows: undefined, problems: undefined }),
    document,
  });
  return { entry, item };
}

function kindOf({ doc_kind }: LocalSettings, buyerDigits: string): 'invoice' | 'receipt' {
  if (doc_kind === 'auto') return buyerDigits.length === 9 ? 'invoice' : 'receipt';
  return doc_kind === 'receipt' ? 'receipt' : 'invoice';
}

/** Nine digits are a business's tax number, fourteen a person's own. */
function receiverOf({ buyerName, buyerTaxId, country }: FileInvoice) {
  const isPerson = !buyerTaxId || digitsOf(buyerTaxId).length === 14;
  return {
    type: country !== 'EG' ? 'F' : isPerson ? 'P' : 'B',
    id: buyerTaxId,
    name: buyerName,
    address: { country },
  };
}

function lineOf(line: FileLine, map: ItemMap, settings: LocalSettings) {
  const { description, externalCode, quantity, price, discount, vatRate } = line;
  const coded = codedLine({ externalCode, unitType: 'EA' }, map);
  return {
    ...coded,
    description,
    externalCode,
    item_code_pending: lacksCode(coded),
    quantity: quantity.toFixed(5),
    currency: 'EGP',
    unitPriceEgp: price.toFixed(5),
    discAmount: discount.toFixed(5),
    taxes: vatRate > 0 ? [{ ...taxOf(externalCode, map, settings), rate: String(vatRate) }] : [],
  };
}

/** The tax that the rates of an item are of. */
export function taxOf(externalCode: string, map: ItemMap, { tax_type, tax_subtype }: LocalSettings) {
  const entry = entryOf(map, externalCode);
  return {
    taxType: entry?.tax_type || tax_type || 'T1',
    subType: entry?.tax_subtype || tax_subtype || 'V009',
  };
}
