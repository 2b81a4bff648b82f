import { isTaxOpen } from '../../archive/document-gaps';
import { toExporterDoc } from '../../exports/document/from-ledger';
import type { SapDateFormat } from '../../exports/upload-sheets/dates';
import type { SapUploadRow, SheetNote } from '../../exports/upload-sheets/row';
import { buildSapUploadSheets, type SapUploadPackage } from '../../exports/upload-sheets/upload-sheets';
import { asText } from '../../shared/text';
import { archiveOf } from '../thread/archived-documents';
import type { OpenBooks } from '../thread/open-books';
import { validDocuments } from './vat-return';

export interface SheetChoice {
  /** YYYY-MM or YYYY-Qn. */
  period: string;
  dateFormat: SapDateFormat;
  /** Whether the portal's own names of the columns stand in a second row. */
  includeTechHeader: boolean;
}

export type SheetSide = 'sales' | 'purchases';

/** More would take longer to paint than anybody reads; every row is in the files. */
const MOST_ROWS = 100;
const MOST_ERRORS = 8;
const MOST_WARNINGS = 6;
const MOST_NOTES = 4;

/** What the core-taxation portal's two upload sheets will hold, and what it would refuse. */
export async function uploadSheets(books: OpenBooks, choice: SheetChoice) {
  const { sales, purchases, parsed, excludedPurchases } = await packageOf(books, choice);
  const notes = (kind: 'errors' | 'warnings' | 'info') =>
    [...sales.validation[kind], ...purchases.validation[kind]].map(({ msg, rowId }: SheetNote) => ({
      msg,
      rowId,
    }));
  const [errors, warnings, info] = [notes('errors'), notes('warnings'), notes('info')];
  return {
    counts: {
      documents: parsed.items.length,
      sales: sales.rows.length,
      purchases: purchases.rows.length,
      withheld: parsed.t4Docs.length,
      mixed: parsed.mixed.length,
      exports: parsed.exports.length,
      errors: errors.length,
      warnings: warnings.length,
      missingAddresses: errors.filter(({ msg }) => msg.includes('العنوان')).length,
    },
    errors: errors.slice(0, MOST_ERRORS),
    warnings: warnings.slice(0, MOST_WARNINGS),
    info: info.slice(0, MOST_NOTES),
    rows: { sales: shownRows(sales.rows), purchases: shownRows(purchases.rows) },
    excludedPurchases: excludedPurchases.map(({ rowId, invNum, custName, netAmount, reason }) => ({
      ...{ rowId, invNum, custName, netAmount, reason },
    })),
  };
}

export type UploadSheets = Awaited<ReturnType<typeof uploadSheets>>;
export type SheetRow = ReturnType<typeof shownRow>;
export type LeftOutPurchase = UploadSheets['excludedPurchases'][number];

/** What the portal refuses comes first: further down nobody would find it, or it would not be shown at all. */
function shownRows(rows: readonly SapUploadRow[]) {
  const hasError = ({ rowErrors }: SapUploadRow) => rowErrors.length > 0;
  return [...rows.filter(hasError), ...rows.filter((row) => !hasError(row))]
    .slice(0, MOST_ROWS)
    .map(shownRow);
}

function shownRow(row: SapUploadRow) {
  const { rowId, uuid, invNum, rawInvNum, custName, custRegNo, docTyp, commType, docDate } = row;
  const { netAmount, taxVal, address, rowErrors } = row;
  return {
    ...{ rowId, uuid, invNum, rawInvNum, custName, custRegNo, docTyp, commType, docDate },
    ...{ netAmount, taxVal, address, rowErrors },
  };
}

const packages = new WeakMap<OpenBooks, { choice: string; built: Promise<SapUploadPackage> }>();

/** The sheets as they are shown and as they are downloaded are one and the same. */
export function packageOf(books: OpenBooks, choice: SheetChoice): Promise<SapUploadPackage> {
  const known = packages.get(books);
  const key = JSON.stringify([new Date().toDateString(), choice]);
  if (known?.choice === key) return known.built;
  const built = build(books, choice);
  packages.set(books, { choice: key, built });
  built.catch(() => packages.delete(books));
  return built;
}

async function build(books: OpenBooks, { period, dateFormat, includeTechHeader }: SheetChoice) {
  const documents = await exporterDocuments(books, period);
  const doubted = new Set(books.twins.filter(({ isOpen }) => isOpen).map(({ own }) => own.uuid));
  const isDoubted = ({ uuid }: (typeof documents)[number]) => doubted.has(asText(uuid));
  // The sheets take a number once: the portal's own document comes first.
  const inOrder = documents.toSorted((a, b) => Number(isDoubted(a)) - Number(isDoubted(b)));
  return buildSapUploadSheets(inOrder, books.taxNumber, {
    ...{ dateFormat, includeTechHeader, periodKey: period, rowOverrides: books.sapOverrides },
    ...partyOptions(books),
    doubted,
    autoHealSalesDocTyp: true,
    autoExcludeInvalidPurchases: true,
  });
}

/** What tells numbers and addresses that documents lack. */
export function partyOptions({ docs, prefs, addrOverrides }: OpenBooks) {
  return {
    addrOverrides,
    allDocs: onePerParty(docs, addrOverrides),
    defaultB2cAddress: prefs.defaultB2cAddress,
    autoFillB2cAddress: true,
    autoFillMissingAddress: true,
  };
}

/**
 * The ledger as far as it tells the numbers and addresses of parties: the first document of each way in which one
 * appears. All others would only take time.
 */
function onePerParty(docs: OpenBooks['docs'], addrOverrides: OpenBooks['addrOverrides']) {
  // Maps within maps: to join the texts of a long ledger takes ten times as long.
  const seen = new Map<string, Map<string, Set<string | undefined>>>();
  return docs.filter((doc) => {
    const { status, direction, counterpartyName: name, counterpartyRin: rin } = doc;
    if (status !== 'valid') return false;
    if (addrOverrides[doc.uuid || doc.internalId]) return true;
    const address = direction === 'sale' ? doc.receiverAddr : doc.issuerAddr;
    const numbers = seen.get(name) ?? new Map();
    const addresses = numbers.get(rin) ?? new Set();
    if (addresses.has(address)) return false;
    seen.set(name, numbers.set(rin, addresses.add(address)));
    return true;
  });
}

/**
 * The return's documents with their lines, as the exports read them. One of which nobody knows how much is tax would
 * stand there as exempt.
 */
export async function exporterDocuments(books: OpenBooks, period: string) {
  const { taxNumber: ownRin, addrOverrides } = books;
  const known = validDocuments(books, period).filter((doc) => !isTaxOpen(doc));
  const documents = await archiveOf(ownRin).withLines(known);
  return documents.map((doc) => toExporterDoc(doc, { ownRin, addrOverrides }));
}
