/** A figure as its document held it. */
export type Figure = number | string;

/** The tax authority's e-receipt, version 1.2. The order of the members is part of it. */
export interface ReceiptObject {
  header: ReceiptHeader;
  documentType: { receiptType: 's'; typeVersion: '1.2' };
  seller: object;
  buyer: { type: string; id?: string; name?: string };
  itemData: ReceiptItem[];
  totalSales: Figure;
  totalCommercialDiscount?: number;
  totalItemsDiscount?: number;
  extraReceiptDiscountData?: ReceiptDiscount[];
  netAmount: Figure;
  totalAmount: Figure;
  taxTotals?: ReceiptTax[];
  paymentMethod: string;
}

export interface ReceiptHeader {
  dateTimeIssued: string;
  receiptNumber: string;
  /** Empty until the receipt is frozen. */
  uuid: string;
  /** The receipt before it on the same point-of-sale device; empty for the first. */
  previousUUID: string;
  referenceOldUUID?: string;
  currency: 'EGP';
}

export interface ReceiptItem {
  internalCode: string;
  description: string;
  itemType: string;
  itemCode: string;
  unitType: string;
  quantity: Figure;
  unitPrice: Figure;
  netSale: Figure;
  totalSale: Figure;
  total: Figure;
  commercialDiscountData?: ReceiptDiscount[];
  itemDiscountData?: ReceiptDiscount[];
  valueDifference?: Figure;
  taxableItems?: ReceiptTaxableItem[];
}

export interface ReceiptDiscount {
  amount: Figure;
  description: string;
}

export interface ReceiptTax {
  taxType: string;
  amount: Figure;
}

export interface ReceiptTaxableItem extends ReceiptTax {
  subType: string;
  rate?: Figure;
}
