import { spelledSubtype } from '../../documents/codes/taxes';
import { isWithholding } from '../../documents/line-taxes';
import { FOREIGN_COMPANY } from '../../exports/upload-sheets/codes';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import { copiedLines, withheldRate } from '../../quick-invoice/copied-lines';
import { copyNotes } from '../../quick-invoice/copy-notes';
import { cut } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { numeric, r2, r5 } from '../../tax-engine/cents';
import type { LedgerDocument, LedgerLine } from '../../tax-engine/ledger-document';
import { isUsuallyDeductible, normalizeManualDocument } from '../../tax-engine/manual-document';
import { manualLine } from '../../tax-engine/manual-lines';
import { ownDocument } from '../../tax-engine/merge-ledger';
import { utcDate } from '../../tax-engine/periods';
import type { AccountingPrefs } from '../preferences';
import {
  draftOf,
  emptyForm,
  type ManualForm,
  type ManualFormLine,
  newLine,
  type PartyNumbers,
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
    ...numbersOf(doc),
    country: doc.receiverCountry ?? '',
    address: cut(address || usualAddress(direction, prefs), LONGEST_ADDRESS),
    copiedUuid: (doc.kind === 'invoice' && (doc.isManual ? doc.portalUuid : uuid)) || '',
    // A supplier without a number gives no VAT back, whatever an earlier purchase says.
    vatDeductible: chosenDeduction(doc) === false ? false : undefined,
  };
}

/** What the copy lacks of its original, and what in it needs a look: a line has one tax here. */
export function notesOnCopy(doc: CopiedDocument, form: ManualForm): string {
  const { scheduleTax, whtAmount, totalAmount } = normalizeManualDocument(draftOf(form));
  const { currency } = form;
  return copyNotes(doc, { tableTax: scheduleTax, withheld: whtAmount, total: totalAmount, currency });
}

function contentOf(doc: CopiedDocument, prefs: AccountingPrefs): ManualForm {
  const direction = doc.direction === 'purchase' ? 'purchase' : 'sale';
  return {
    ...emptyForm(direction, '', prefs),
    kind: doc.kind ?? 'invoice',
    // An export's lines tell it themselves.
    sapDocTyp:
      doc.sapDocTyp || (isForeigner(doc) && !doc.taxSubTypes?.includes('V001') ? FOREIGN_COMPANY : ''),
    currency: doc.currency || 'EGP',
    fxRate: String(doc.fxRate || 1),
    counterpartyName: doc.counterpartyName ?? '',
    counterpartyFileNo: doc.counterpartyFileNo ?? '',
    counterpartyPhone: doc.counterpartyPhone ?? '',
    paymentMethod: doc.paymentMethod || 'bank',
    vatDeductible: chosenDeduction(doc),
    ...linesOf(doc),
  };
}

/** Only where it is other than the supplier's number tells: the owner said so, or the portal. */
function chosenDeduction({
  direction,
  kind = 'invoice',
  counterpartyRin = '',
  vatDeductible,
}: CopiedDocument) {
  const isUsual = vatDeductible === isUsuallyDeductible(kind, counterpartyRin);
  return direction === 'purchase' && !isUsual ? vatDeductible : undefined;
}

const isForeigner = ({ source, receiverType }: CopiedDocument) =>
  source === 'eta_portal' && receiverType === 'F';

/** Whether the other party is. */
export const isOfAbroad = (doc: CopiedDocument) => doc.isExport === true || isForeigner(doc);

/** The portal names companies by nine digits and persons by fourteen, and the books keep of either the digits alone. */
export function numbersOf(doc: CopiedDocument): PartyNumbers {
  const { counterpartyNationalId, foreignId } = doc;
  // Of a party abroad they may be half of its number.
  const digits = isOfAbroad(doc) ? '' : digitsOf(doc.counterpartyRin);
  return {
    counterpartyRin: digits.length === 9 ? digits : '',
    counterpartyNationalId: counterpartyNationalId || foreignId || (digits.length === 14 ? digits : ''),
  };
}

/** The lines, and whether their prices hold the tax. */
function linesOf(doc: CopiedDocument): Pick<ManualForm, 'lines' | 'priceMode'> {
  const usual = newLine(doc.direction ?? 'sale').desc;
  const { lines, estimates } = copiedLines({
    ...doc,
    sapProductName: doc.sapProductName || doc.counterpartyName || usual,
  });
  const whtRate = withheldRate(doc) || doc.lines?.find(isWithholding)?.rate || 0;
  if (estimates.includes('net'))
    return {
      lines: lines.map((line) => lineOf({ ...line, net: doc.totalAmount }, doc, whtRate)),
      priceMode: 'inclusive',
    };
  return {
    lines: lines.map((line) => lineOf(line, doc, whtRate)),
    priceMode: doc.priceMode ?? 'exclusive',
  };
}

function lineOf(line: Partial<LedgerLine>, doc: CopiedDocument, whtRate: number): ManualFormLine {
  const { desc, code, unit, sales, net, tax = 0 } = line;
  const value = numeric(sales ?? net ?? doc.netAmount);
  const type = (line.taxType || 'T1').toUpperCase();
  const rate = line.rate ?? (tax > 0 && value > 0 ? Math.round((tax / value) * 100) : 14);
  const subType = line.subType || usualSubtype(type, rate, doc.isExport);
  return {
    desc: desc || newLine(doc.direction ?? 'sale').desc,
    code: code ?? '',
    unit: unit || 'EA',
    ...enteredFigures(line, doc, value),
    tax: [type, spelledSubtype(type, subType), rate].join(':'),
    whtRate: String(line.whtRate ?? whtRate),
  };
}

/** In the document's own currency. */
function enteredFigures(
  line: Partial<LedgerLine>,
  doc: CopiedDocument,
  value: number,
): Pick<ManualFormLine, 'qty' | 'unitPrice' | 'disc'> {
  const { unitPrice, discount = 0, unitPriceForeign, net } = line;
  const qty = numeric(line.qty) || 1;
  const fx = numeric(doc.fxRate) || 1;
  const figures = (price: number, disc: number) => ({
    ...{ qty: String(qty), unitPrice: String(price), disc: String(disc) },
  });
  if (unitPrice !== undefined) return figures(r5(unitPrice / fx), r5(discount / fx));
  if (unitPriceForeign !== undefined) {
    const disc = r2(numeric(line.disc) / fx);
    return figures(enteredPrice({ ...line, qty, disc }, doc, fx), disc);
  }
  // An older archive has figures before and after a discount, and none of it.
  const disc = net === undefined ? numeric(line.disc) : Math.max(value - net, 0);
  return figures(r5(value / qty / fx), r2(disc / fx));
}

/** The books keep a unit price at piastres, which doesn't tell what a thousand screws came to. */
function enteredPrice(line: Partial<LedgerLine>, { priceMode }: CopiedDocument, fxRate: number): number {
  const { unitPriceForeign = 0, sales, qty = 1, disc = 0, rate = 0 } = line;
  const inclusive = priceMode === 'inclusive';
  const { item } = manualLine({ ...line, unitPrice: unitPriceForeign }, { fxRate, inclusive, whtRate: 0 });
  if (sales === undefined || item.sales === sales) return unitPriceForeign;
  const gross = sales / fxRate;
  return r5((inclusive ? (gross - disc) * (1 + rate / 100) + disc : gross) / qty);
}

function usualSubtype(type: string, rate: number, isExport = false): string {
  if (type !== 'T1') return type === 'T2' ? 'Tbl01' : '';
  if (rate === 14) return 'V009';
  if (rate === 5) return 'V010';
  return isExport ? 'V001' : 'V003';
}
