/**
 * A document as the exports read it: one of the books (`toExporterDoc`), or the tax portal's own with its
 * full body. Any field may be missing or hold something else than expected; amounts are pounds.
 */
export interface ExporterDocument {
  uuid?: unknown;
  /** The issuer's own number, with two names that other sources give it. */
  internalId?: unknown;
  rawInvoiceNumber?: unknown;
  invoiceNumber?: unknown;
  /** "i", "c", "d" for invoices, credit and debit notes; "ei", "ec", "ed" for exports. */
  typeName?: unknown;
  documentType?: unknown;
  /** The kind in the books, where no type is given. */
  kind?: unknown;

  status?: unknown;
  documentStatusEN?: unknown;
  documentStatus?: unknown;
  documentStatusAR?: unknown;
  /** The portal's checks: `status`, and `validationSteps` with a `status` each. */
  validationResults?: unknown;

  /** "Sent" or "sale", "Received" or "purchase". */
  direction?: unknown;
  _direction?: unknown;
  issuerId?: unknown;
  issuerName?: unknown;
  issuerAddr?: unknown;
  issuerType?: unknown;
  receiverId?: unknown;
  receiverName?: unknown;
  receiverAddr?: unknown;
  /** "B" business, "P" person, "F" foreign. */
  receiverType?: unknown;
  counterpartyRin?: unknown;
  counterpartyNationalId?: unknown;
  counterpartyName?: unknown;
  counterpartyFileNo?: unknown;
  counterpartyPhone?: unknown;
  partyName?: unknown;
  address?: unknown;
  customerAddr?: unknown;
  supplierAddr?: unknown;
  hasAddress?: unknown;
  isExport?: unknown;
  /** "company" for a foreign buyer that is one. */
  foreignKind?: unknown;

  dateTimeIssued?: unknown;
  dateIssued?: unknown;

  totalSales?: unknown;
  totalDiscount?: unknown;
  netAmount?: unknown;
  total?: unknown;
  totalAmount?: unknown;
  vatAmount?: unknown;
  taxAmount?: unknown;
  whtAmount?: unknown;
  taxTotals?: unknown;
  vatDeductible?: unknown;

  /** Lines as the books keep them. */
  lines?: unknown;
  /** Lines as the tax portal writes them. */
  invoiceLines?: unknown;
  /** The portal's full document, as a record or as JSON text. */
  document?: unknown;

  /** What the owner chose for the upload sheet. */
  sapDocTyp?: unknown;
  sapTaxTyp?: unknown;
  sapTypSch?: unknown;
  sapStatTyp?: unknown;
  sapCommTyp?: unknown;
  sapProductName?: unknown;
  sapProductCode?: unknown;
  sapUnit?: unknown;

  source?: unknown;
  /** The document's own PDF. */
  pdfBytes?: unknown;
}
