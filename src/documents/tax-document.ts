/**
 * The tax authority's invoice document. The order of the members is part of it: signature and digest
 * follow that order. Figures are plain numbers where it is stored or sent, money while it is built.
 */
export interface TaxDocument<Figure = number> {
  issuer?: Party;
  receiver?: Party;
  /** "i" invoice, "c" credit note, "d" debit note; "ei", "ec" and "ed" for exports. */
  documentType?: string;
  documentTypeVersion: string;
  dateTimeIssued?: string;
  taxpayerActivityCode?: string;
  internalID?: string;
  /** Required on export documents. */
  serviceDeliveryDate?: string;
  /** The documents that a credit or debit note refers to. */
  references?: string[];
  invoiceLines: DocumentLine<Figure>[];
  totalSalesAmount: Figure;
  totalDiscountAmount: Figure;
  netAmount: Figure;
  taxTotals: TaxTotal<Figure>[];
  extraDiscountAmount: Figure;
  totalItemsDiscountAmount: Figure;
  totalAmount: Figure;
}

export interface Party {
  /** "B" a business, "P" a person, "F" a foreign party. */
  type?: string;
  id?: string;
  name?: string;
  address?: Address;
}

export interface Address {
  branchID?: string;
  country?: string;
  governate?: string;
  regionCity?: string;
  street?: string;
  buildingNumber?: string;
  postalCode?: string;
  floor?: string;
  room?: string;
  landmark?: string;
  additionalInformation?: string;
}

export interface DocumentLine<Figure = number> {
  description?: string;
  itemType: string;
  itemCode?: string;
  unitType?: string;
  internalCode?: string;
  /** Weight and its unit are required on export lines. */
  weightUnitType?: string;
  weightQuantity?: Figure | string;
  quantity: Figure;
  unitValue: UnitValue<Figure>;
  salesTotal: Figure;
  discount?: { rate: Figure; amount: Figure };
  netTotal: Figure;
  valueDifference: Figure;
  totalTaxableFees: Figure;
  /** Deducted after tax. */
  itemsDiscount: Figure;
  taxableItems: TaxableItem<Figure>[];
  total: Figure;
}

export interface UnitValue<Figure = number> {
  currencySold: string;
  amountEGP: Figure;
  amountSold?: Figure;
  currencyExchangeRate?: Figure;
}

export interface TaxableItem<Figure = number> extends TaxTotal<Figure> {
  subType?: string;
  rate: Figure;
}

export interface TaxTotal<Figure = number> {
  taxType: string;
  amount: Figure;
}
