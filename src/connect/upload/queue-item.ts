import type { LocalSettings } from '../../company/settings-record';
import { addressIn } from '../../documents/buyer';
import { problemsFound } from '../../documents/problem-codes';
import { isUntaxed, vatSubtype } from '../../documents/vat-rate';
import type { ItemMap } from '../../item-codes/item-map';
import { codedLine, entryOf, lacksCode } from '../../item-codes/line-codes';
import { completeDocument } from '../../localfirst/document/complete-document';
import { CODE_PROBLEMS } from '../../localfirst/document/invoice-problems';
import type { RowFault } from '../../queue/problem-texts';
import { contentHashOf } from '../../shared/content-hash';
import { figureOf } from '../../shared/records';
import { timeOfIssue } from '../../shared/right-time';
import { oneLine } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { cairoDay, isInFuture } from './columns/dates';
import type { UploadField } from './columns/fields';
import { contentOf, type FileInvoice } from './invoices';
import type { FileLine } from './lines';
import type { UploadedInvoice, UploadMapping } from './messages';

/** The column where a fault of the whole invoice lies. */
const PLACES: Partial<Record<RowFault, UploadField>> = {
  DATE_INVALID: 'date',
  DATE_IN_FUTURE: 'date',
  BUYER_NAME_MISSING: 'buyer_name',
  BUYER_TAX_ID_INVALID: 'buyer_tax_id',
  BUYER_NATIONAL_ID_INVALID: 'buyer_tax_id',
  BUYER_ID_REQUIRED_OVER_THRESHOLD: 'buyer_tax_id',
  RECEIVER_ID_REQUIRED: 'buyer_tax_id',
  NON_POSITIVE_AMOUNT: 'unit_price',
};

/** The invoice's line in the report, and how to make the item that the queue takes. */
export function readyInvoice(
  given: FileInvoice,
  { uploadId, fields }: { uploadId: string; fields: UploadMapping['fields'] },
  map: ItemMap,
  settings: LocalSettings,
) {
  const invoice = { ...given, buyerName: given.buyerName || NOBODY, country: given.country || 'EG' };
  const lines = invoice.lines.map((line) => lineOf(line, map, settings));
  const receiver = receiverOf(invoice);
  const document = {
    documentType: 'i',
    internalID: invoice.number,
    dateTimeIssued: invoice.date || `${new Date(timeOfIssue()).toISOString().slice(0, 19)}Z`,
    receiver,
    lines,
  };
  const complete = completeDocument(document, map);
  // With these it waits in the queue for its code; anything else is to be mended in the file.
  const codeProblems = complete.problems.filter((code) => CODE_PROBLEMS.includes(code));
  const faults = [
    ...problemsFound<RowFault>({
      DATE_INVALID: !invoice.date && Boolean(fields.date),
      DATE_IN_FUTURE: isInFuture(invoice.date),
      BUYER_NAME_MISSING: receiver.type !== 'P' && !given.buyerName,
    }),
    ...complete.problems.filter((code) => !CODE_PROBLEMS.includes(code)),
  ].map((code) => ({ row: invoice.rows[0]!, sheet: invoice.sheet, code, ...columnOf(code, fields) }));
  // What a row says wrongly is told there; the invoice as a whole is judged once its rows can be read.
  const found = invoice.problems.length > 0 ? invoice.problems : faults;
  const row_problems = invoice.isCalledOff ? [] : found;
  const isBlocked = row_problems.length > 0;
  const entry: UploadedInvoice = {
    number: invoice.number,
    rows: invoice.rows,
    sheet: invoice.sheet,
    day: invoice.date && cairoDay(invoice.date),
    buyer_tax_id: digitsOf(invoice.buyerTaxId),
    total: Number((figureOf(complete.document.totalAmount) ?? 0).toFixed(2)),
    status: isBlocked ? 'blocked' : codeProblems.length > 0 ? 'needs_item_map' : 'ready',
    row_problems,
    problems: isBlocked ? ['ROW_ERROR'] : codeProblems,
    ...(invoice.isCalledOff && { status: 'called_off', problems: [] }),
  };
  const itemAs = async (internal_id: string) => ({
    id: `excel:${uploadId}:${internal_id}`,
    internal_id,
    source: 'excel',
    doc_kind: kindOf(settings, digitsOf(invoice.buyerTaxId)),
    pending_item_code: lines.find(lacksCode)?.externalCode ?? '',
    problems: codeProblems,
    // The file's own words: a code that the owner linked since does not make it another invoice.
    content_hash: await contentHashOf({ ...contentOf(invoice), number: internal_id }),
    document,
  });
  const { number, storedNumber } = invoice;
  return { entry, item: () => itemAs(number), storedNumber, storedItem: () => itemAs(storedNumber) };
}

function columnOf(code: RowFault, fields: UploadMapping['fields']): { column?: string } {
  const place = PLACES[code];
  const column = place && fields[place];
  return column ? { column } : {};
}

/** Stands for a person who bought without giving a name. */
const NOBODY = 'عميل';

function kindOf({ doc_kind }: LocalSettings, buyerDigits: string): 'invoice' | 'receipt' {
  if (doc_kind === 'auto') return buyerDigits.length === 9 ? 'invoice' : 'receipt';
  return doc_kind === 'receipt' ? 'receipt' : 'invoice';
}

/** Nine digits are a business's tax number, fourteen a person's own. */
function receiverOf({ buyerName, buyerTaxId, buyerAddress, country }: FileInvoice) {
  const isPerson = !buyerTaxId || digitsOf(buyerTaxId).length === 14;
  return {
    type: country !== 'EG' ? 'F' : isPerson ? 'P' : 'B',
    id: buyerTaxId,
    name: oneLine(buyerName),
    address: addressIn(oneLine(buyerAddress), country),
  };
}

function lineOf(line: FileLine, map: ItemMap, settings: LocalSettings) {
  const { quantity, price, discount, vatRate } = line;
  const [description, externalCode] = [oneLine(line.description), oneLine(line.externalCode)];
  return {
    ...codedLine({ externalCode, unitType: 'EA' }, map),
    description,
    externalCode,
    quantity: quantity.toFixed(5),
    currency: 'EGP',
    unitPriceEgp: price.toFixed(5),
    discAmount: discount.toFixed(5),
    taxes: taxesAt(vatRate, taxOf(externalCode, map, settings), settings),
  };
}

/** Who sells without VAT names the exemption at each line: the item's own, or that of his settings. */
function taxesAt(rate: number, { taxType, subType }: ReturnType<typeof taxOf>, settings: LocalSettings) {
  const sellsUntaxed = isUntaxed(settings);
  const isExempt = sellsUntaxed && isUntaxed({ tax_type: taxType, tax_subtype: subType });
  if (rate === 0)
    return sellsUntaxed
      ? [{ taxType: 'T1', subType: isExempt ? subType : settings.tax_subtype, rate: '0' }]
      : [];
  return [
    { taxType, subType: isExempt || subType === 'V009' ? vatSubtype(rate) : subType, rate: String(rate) },
  ];
}

/** The tax that the rates of an item are of. */
export function taxOf(externalCode: string, map: ItemMap, { tax_type, tax_subtype }: LocalSettings) {
  const entry = entryOf(map, externalCode);
  return {
    taxType: entry?.tax_type || tax_type || 'T1',
    subType: entry?.tax_subtype || tax_subtype || 'V009',
  };
}
