import { type Fields, fieldsOf, listOf } from '../shared/records';
import { digitsOf } from '../shared/typed-figure';
import { numeric, r2 } from './cents';
import type {
  Direction,
  DocumentKind,
  LedgerLine,
  ManualDocument,
  ManualDocumentDraft,
} from './ledger-document';
import { type ManualLine, manualLine, withholdingLine } from './manual-lines';
import { quarterOfDate, utcDate } from './periods';
import { compareText, dateOf, firstGiven, trimmed } from './reading';
import { natureCodeOfRate } from './withholding/nature-codes';

const KINDS: readonly DocumentKind[] = ['invoice', 'credit', 'debit', 'receipt', 'customs'];
const PAYMENT_STATUSES = ['paid', 'unpaid', 'partial'] as const;
const UNIT = 'وحدة';

/** The ledger document of what was entered. Whatever is missing or unusable falls back to a default. */
export function normalizeManualDocument(given: ManualDocumentDraft): ManualDocument {
  const draft = fieldsOf(given);
  const direction = draft.direction === 'purchase' ? 'purchase' : 'sale';
  const kind = oneOf(KINDS, trimmed(draft.kind).toLowerCase()) ?? 'invoice';
  const dateIssued = dateOf(draft.dateIssued) || utcDate();
  const currency = trimmed(draft.currency).toUpperCase() || 'EGP';
  const fxRate = currency === 'EGP' ? 1 : Math.max(numeric(draft.fxRate) || 1, 0.0001);
  const priceMode = draft.priceMode === 'inclusive' ? 'inclusive' : 'exclusive';

  const lines = linesOf(draft, direction).map((line) =>
    manualLine(line, { fxRate, inclusive: priceMode === 'inclusive', whtRate: draft.whtRate }),
  );
  const figures = totalsOf(lines);
  const whtRate = lines.find(({ item }) => item.whtRate > 0)?.item.whtRate ?? 0;
  const counterpartyRin = digitsOf(draft.counterpartyRin);
  const registered = isRegistered(counterpartyRin);
  const sapDocTyp = trimmed(draft.sapDocTyp);
  const abroad = sapDocTyp === '7' || sapDocTyp === '8';
  const receiverType = trimmed(draft.receiverType).toUpperCase() || (registered ? 'B' : abroad ? 'F' : 'P');
  const taxSubTypes = [...new Set(lines.map(({ item }) => item.subType).filter(Boolean))].sort(compareText);
  const id = trimmed(draft.id) || trimmed(draft.uuid) || newId();
  const sale = direction === 'sale';
  const address =
    [draft.address, sale ? draft.receiverAddr : draft.issuerAddr].map(trimmed).find(Boolean) ?? '';

  return {
    id,
    uuid: id,
    internalId: trimmed(draft.internalId) || `MAN-${dateIssued.replaceAll('-', '')}-${id.slice(-4)}`,
    source: kind === 'customs' ? 'manual_import' : 'manual',
    isManual: true,
    direction,
    kind,
    status: trimmed(draft.status) || 'valid',
    dateIssued,
    dueDate: dateOf(draft.dueDate) || dateIssued,
    monthKey: dateIssued.slice(0, 7),
    quarterKey: quarterOfDate(dateIssued),
    year: dateIssued.slice(0, 4),
    counterpartyName: trimmed(draft.counterpartyName) || (sale ? 'مستهلك نهائي' : 'مورد'),
    counterpartyRin,
    counterpartyNationalId: trimmed(draft.counterpartyNationalId),
    counterpartyFileNo: trimmed(draft.counterpartyFileNo),
    counterpartyPhone: trimmed(draft.counterpartyPhone),
    receiverType,
    receiverAddr: sale ? address : '',
    issuerAddr: sale ? '' : address,
    missingAddress: sale && !address,
    ...figures,
    whtRate,
    whtNatureCode: trimmed(draft.whtNatureCode) || natureCodeOfRate(whtRate),
    vatDeductible: !sale && Boolean(draft.vatDeductible ?? isUsuallyDeductible(kind, counterpartyRin)),
    taxSubTypes,
    isExport: taxSubTypes.includes('V001') || receiverType === 'F' || abroad,
    isMixed: new Set(lines.filter(isVatLine).map(({ item }) => Math.round(item.rate))).size > 1,
    currency,
    fxRate,
    priceMode,
    ...paymentOf(draft, figures.totalAmount),
    referenceNo: trimmed(draft.referenceNo),
    notes: trimmed(draft.notes),
    sapDocTyp,
    sapTaxTyp: trimmed(draft.sapTaxTyp) || '1',
    sapTypSch: trimmed(draft.sapTypSch) || '0',
    sapStatTyp: trimmed(draft.sapStatTyp),
    sapCommTyp: trimmed(draft.sapCommTyp),
    sapProductName: trimmed(draft.productName) || (lines[0]?.item.desc ?? ''),
    sapProductCode: trimmed(draft.productCode) || (lines[0]?.item.code ?? ''),
    sapUnit: trimmed(draft.unit) || lines[0]?.item.unit || UNIT,
    lines: lines.flatMap(({ item }): LedgerLine[] =>
      item.whtTax > 0 ? [item, withholdingLine(item)] : [item],
    ),
    hydrated: true,
  };
}

function oneOf<T extends string>(choices: readonly T[], text: unknown): T | undefined {
  return choices.find((choice) => choice === text);
}

function newId(): string {
  return `man-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`;
}

/** A draft without lines is one line made of its own fields. */
function linesOf(draft: Fields, direction: Direction): readonly unknown[] {
  const lines = listOf(draft.lines);
  if (lines.length > 0) return lines;
  return [
    {
      desc: trimmed(draft.productName) || (direction === 'sale' ? 'مبيعات' : 'مشتريات'),
      code: draft.productCode,
      unit: trimmed(draft.unit) || UNIT,
      qty: draft.qty,
      unitPrice: firstGiven(draft.unitPrice, draft.netAmount),
      disc: draft.discount,
      taxType: draft.taxType,
      subType: firstGiven(draft.subType, 'V009'),
      rate: firstGiven(draft.vatRate, 14),
      whtRate: draft.whtRate,
    },
  ];
}

/** Each sum is rounded after every addition. */
function totalsOf(lines: readonly ManualLine[]) {
  const sum = (figure: (line: ManualLine) => number) =>
    lines.reduce((total, line) => r2(total + figure(line)), 0);
  const netAmount = sum(({ item }) => item.net);
  const vatAmount = sum((line) => (isVatLine(line) ? line.item.tax : 0));
  const scheduleTax = sum((line) => (isVatLine(line) ? 0 : line.item.tax));
  const whtAmount = sum(({ item }) => item.whtTax);
  return {
    totalSales: sum(({ item }) => item.sales),
    totalDiscount: sum(({ item }) => item.disc),
    netAmount,
    vatAmount,
    scheduleTax,
    whtAmount,
    totalAmount: r2(netAmount + vatAmount + scheduleTax - whtAmount),
    foreignNetAmount: sum(({ foreignNet }) => foreignNet),
    foreignTotalAmount: sum(({ foreignTotal }) => foreignTotal),
  };
}

function isVatLine({ item }: ManualLine): boolean {
  return item.taxType === 'T1';
}

const isRegistered = (rin: string) => digitsOf(rin).length === 9;

/** Whether a purchase's VAT may be taken off, unless its owner says otherwise. */
export function isUsuallyDeductible(kind: DocumentKind, supplierRin: string): boolean {
  return kind === 'customs' || (kind !== 'receipt' && isRegistered(supplierRin));
}

function paymentOf(draft: Fields, total: number) {
  const paymentStatus = oneOf(PAYMENT_STATUSES, draft.paymentStatus) ?? 'unpaid';
  const part = Math.min(Math.max(r2(draft.paidAmount), 0), total);
  return {
    paymentStatus,
    paidAmount: { paid: total, partial: part, unpaid: 0 }[paymentStatus],
    paymentMethod: trimmed(draft.paymentMethod) || 'bank',
  };
}
