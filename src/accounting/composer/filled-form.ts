import { allLinesOf } from '../../exports/document/from-ledger';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import { cut } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { numeric, r2 } from '../../tax-engine/cents';
import { type LedgerDocument, type LedgerLine, MOST_PORTAL_LINES } from '../../tax-engine/ledger-document';
import { ownDocument } from '../../tax-engine/merge-ledger';
import { utcDate } from '../../tax-engine/periods';
import type { AccountingPrefs } from '../preferences';
import { TAXES } from './choices';
import {
  emptyForm,
  type ManualForm,
  type ManualFormLine,
  newLine,
  STANDARD_TAX,
  usualAddress,
} from './manual-form';

/** A document of the books, or a template that has only some of its fields. */
export type CopiedDocument = Partial<Omit<LedgerDocument, 'lines'>> & {
  lines?: readonly Partial<LedgerLine>[];
};

/** A stored document as it stands: saving it unchanged changes nothing. */
export function editedForm(doc: LedgerDocument, prefs: AccountingPrefs): ManualForm {
  const { direction, dateIssued, dueDate, notes, paymentStatus, paidAmount } = doc;
  const { referenceNo, sapTaxTyp, sapTypSch, sapStatTyp, sapCommTyp } = doc;
  return {
    ...contentOf(doc, prefs),
    id: doc.id || doc.uuid,
    internalId: doc.internalId,
    dateIssued: dateIssued.slice(0, 10) || utcDate(),
    dueDate: (dueDate || dateIssued).slice(0, 10) || utcDate(),
    counterpartyRin: doc.counterpartyRin,
    counterpartyNationalId: doc.counterpartyNationalId ?? '',
    address: (direction === 'sale' ? doc.receiverAddr : doc.issuerAddr) ?? '',
    ...(paymentStatus && { paymentStatus }),
    paidAmount: String(paidAmount ?? 0),
    notes: notes ?? '',
    unseen: { referenceNo, sapTaxTyp, sapTypSch, sapStatTyp, sapCommTyp },
  };
}

/** What an edit would begin with: another page may have changed the document since it was opened here. */
export function storedContent(doc: LedgerDocument | undefined, prefs: AccountingPrefs): string {
  return doc ? JSON.stringify(editedForm(ownDocument(doc), prefs)) : '';
}

/** A new document like an earlier one: of today, unpaid, and under its own number. */
export function copiedForm(
  doc: CopiedDocument,
  number: string,
  prefs: AccountingPrefs,
  addresses: Readonly<Record<string, string>> = {},
): ManualForm {
  const { direction = 'sale', receiverAddr, issuerAddr, uuid = '', internalId = '' } = doc;
  const address = direction === 'sale' ? receiverAddr || addresses[uuid || internalId] : issuerAddr;
  return {
    ...contentOf(doc, prefs),
    internalId: number,
    ...partyNumbers(doc),
    address: cut(address || usualAddress(direction, prefs), LONGEST_ADDRESS),
    copiedUuid: doc.kind === 'invoice' && !doc.isManual ? uuid : '',
  };
}

function contentOf(doc: CopiedDocument, prefs: AccountingPrefs): ManualForm {
  const direction = doc.direction === 'purchase' ? 'purchase' : 'sale';
  return {
    ...emptyForm(direction, '', prefs),
    kind: doc.kind ?? 'invoice',
    sapDocTyp: doc.sapDocTyp ?? '',
    currency: doc.currency || 'EGP',
    fxRate: String(doc.fxRate || 1),
    priceMode: doc.priceMode ?? 'exclusive',
    counterpartyName: doc.counterpartyName ?? '',
    counterpartyFileNo: doc.counterpartyFileNo ?? '',
    counterpartyPhone: doc.counterpartyPhone ?? '',
    paymentMethod: doc.paymentMethod || 'bank',
    vatDeductible: direction === 'purchase' && doc.vatDeductible !== false,
    lines: linesOf(doc),
  };
}

/** The portal names companies by nine digits and persons by fourteen, and the books keep of either the digits alone. */
function partyNumbers({ counterpartyRin, counterpartyNationalId = '', isExport }: CopiedDocument) {
  const digits = digitsOf(counterpartyRin);
  return {
    // Of a party abroad they may be half of its number.
    counterpartyRin: digits.length === 9 && !isExport ? digits : '',
    counterpartyNationalId: counterpartyNationalId || (digits.length === 14 && !isExport ? digits : ''),
  };
}

function linesOf(doc: CopiedDocument): ManualFormLine[] {
  const isWithheld = ({ taxType = '' }: Partial<LedgerLine>) => taxType.toUpperCase() === 'T4';
  const { direction, isExport, netAmount, vatAmount = 0 } = doc;
  const lines = allLines(doc);
  const whtRate = doc.whtRate || lines.find(isWithheld)?.rate || 0;
  const items = lines.filter((line) => !isWithheld(line));
  if (items.length) return items.map((line) => lineOf(line, doc, whtRate));
  return [
    {
      ...newLine(direction === 'purchase' ? 'purchase' : 'sale'),
      ...((doc.sapProductName || doc.counterpartyName) && {
        desc: doc.sapProductName || doc.counterpartyName,
      }),
      code: doc.sapProductCode ?? '',
      unit: 'EA',
      unitPrice: String(netAmount || doc.totalSales || 0),
      tax: vatAmount > 0 ? STANDARD_TAX : offeredTax(`T1:${usualSubtype('T1', 0, isExport)}:0`),
      whtRate: String(whtRate),
    },
  ];
}

function allLines(doc: CopiedDocument): readonly Partial<LedgerLine>[] {
  const { lines = [] } = doc;
  return lines.length < MOST_PORTAL_LINES ? lines : allLinesOf(doc as LedgerDocument);
}

function lineOf(line: Partial<LedgerLine>, doc: CopiedDocument, whtRate: number): ManualFormLine {
  const { desc, code, unit, unitPriceForeign, tax = 0 } = line;
  const qty = numeric(line.qty) || 1;
  const fx = numeric(doc.fxRate) || 1;
  const value = numeric(line.sales ?? line.net ?? doc.netAmount);
  const type = (line.taxType || 'T1').toUpperCase();
  const rate = line.rate ?? (tax > 0 && value > 0 ? Math.round((tax / value) * 100) : 14);
  return {
    desc: desc || newLine(doc.direction ?? 'sale').desc,
    code: code ?? '',
    unit: unit || 'EA',
    qty: String(qty),
    unitPrice: String(unitPriceForeign ?? r2(value / qty / fx)),
    disc: String(r2(numeric(line.disc) / fx)),
    tax: offeredTax([type, line.subType || usualSubtype(type, rate, doc.isExport), rate].join(':')),
    whtRate: String(line.whtRate ?? whtRate),
  };
}

function usualSubtype(type: string, rate: number, isExport = false): string {
  if (type !== 'T1') return type === 'T2' ? 'Tbl01' : '';
  if (rate === 14) return 'V009';
  if (rate === 5) return 'V010';
  return isExport ? 'V001' : 'V003';
}

/** The books write codes in capitals; the authority knows them only as they are offered. */
function offeredTax(tax: string): string {
  return TAXES.find(({ value }) => value.toLowerCase() === tax.toLowerCase())?.value ?? tax;
}
