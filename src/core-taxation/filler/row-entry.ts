import { CUSTOMS_PERMIT } from '../../exports/upload-sheets/codes';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import type { Fields } from '../../shared/records';
import { asText, cut } from '../../shared/text';
import { trimmed } from '../../tax-engine/reading';
import { resolveComboPreset } from './combo-keys';
import type { ComboKeys, Mode } from './mappings';
import {
  amountsOf,
  type Form10CanonicalRow,
  NUMBER_NAMES,
  normalizeInvoiceNumber,
  pickDefined,
  rowKey,
} from './rows';

/** What is typed for one row, field by field in the order of typing. */
export interface Form10RowEntry {
  key: string;
  canonicalRow: Form10CanonicalRow;
  combos: ComboKeys;
  inputs: [fieldKey: string, value: string][];
  /** The row as it came. */
  source: Fields;
}

/** Fields that the screen works out itself; it keeps them disabled then. */
export const CALCULATED = ['taxCat', 'totalAmount', 'netAmount', 'taxAmount', 'grandTotal'];

/** Fields without which no row can be entered. */
export const REQUIRED: Record<Mode, string[]> = {
  sales: ['invoiceNumber', 'customerName', 'address', 'dateIssued', 'unitPrice'],
  purchases: ['invoiceNumber', 'supplierName', 'regNo', 'dateIssued', 'unitPrice'],
};

/** The names under which a row may hold what the two sides ask of a party. */
const PARTY = {
  sales: {
    name: ['customerName', 'receiverName', 'CUST_NAME'],
    address: ['customerAddr', 'receiverAddr', 'address', 'ADDRESS'],
    regNo: ['customerRegNo', 'regNo'],
  },
  purchases: {
    name: ['supplierName', 'issuerName'],
    address: ['supplierAddr', 'issuerAddr', 'address'],
    regNo: ['taxId', 'supplierRegNo', 'issuerId', 'regNo'],
  },
};

export function rowEntry(mode: Mode, row: Fields): Form10RowEntry {
  const combos = resolveComboPreset(mode, row);
  const { net, tax, unitPrice, discount, total } = amountsOf(row);
  const InvoiceNo = normalizeInvoiceNumber(pickDefined(row, ...NUMBER_NAMES), mode, combos.docTyp);
  const canonicalRow = {
    DocTyp: Number(combos.docTyp) || combos.docTyp,
    InvoiceNo,
    CommTyp: Number(combos.commTyp) || combos.commTyp,
    amount: net,
    netAmount: net,
    taxAmount: tax,
    total,
  };
  const isSale = mode === 'sales';
  const text = (...names: string[]) => asText(pickDefined(row, ...names));
  const party = PARTY[mode];
  const address = text(...party.address).trim();
  return {
    key: rowKey({ ...canonicalRow }),
    canonicalRow,
    combos,
    source: row,
    inputs: [
      ['invoiceNumber', InvoiceNo],
      [isSale ? 'customerName' : 'supplierName', text(...party.name).trim()],
      ['regNo', text(...party.regNo)],
      ['fileNo', text('fileNo')],
      ['address', isSale ? cut(address, LONGEST_ADDRESS) : address],
      ['nationalId', text('nationalId')],
      ['mobile', text('mobile')],
      ['dateIssued', text('dateIssued', 'DOC_TIN_NUM')],
      ['productName', text('productName', 'PROD_NAME') || (isSale ? 'مبيعات' : 'مشتريات')],
      ['productCode', text('productCode')],
      ['unit', text('unit', 'PMU') || 'وحدة'],
      ['unitPrice', String(unitPrice)],
      ['taxCat', text('taxRate', 'rate') || '0'],
      ['quantity', text('quantity').replace(/^0$/, '') || '1'],
      ['totalAmount', String(unitPrice)],
      ['discount', String(discount)],
      ['netAmount', String(net)],
      ['taxAmount', String(tax)],
      ['grandTotal', String(total)],
    ],
  };
}

/** What the return needs of a party and the row lacks; the portal would refuse it. */
export function missingOfParty(mode: Mode, { combos, inputs }: Form10RowEntry) {
  const isEmpty = (wanted: string) => !trimmed(inputs.find(([key]) => key === wanted)?.[1]);
  if (mode === 'sales')
    return isEmpty('address') ? { field: 'address', reason: 'MISSING_CUSTOMER_ADDRESS' as const } : null;
  // Goods from abroad come in with a permit of the customs, whose sender has no number here.
  if (combos.docTyp === CUSTOMS_PERMIT) return null;
  return isEmpty('regNo') ? { field: 'regNo', reason: 'MISSING_SUPPLIER_TAX_ID' as const } : null;
}
