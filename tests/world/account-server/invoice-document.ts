/** An invoice over one service with 14 % VAT, without an issuer: that comes from the taxpayer's own data. */
export type InvoiceDocument = ReturnType<typeof invoiceDocument>;

/**
 * `net` is the amount before tax. The single line has quantity 1, so the unit price, the line's
 * totals and the document's totals all use the same figures. The issue time is cut down to a whole
 * second, which makes the milliseconds `.000` and lets them be removed from the text.
 */
export function invoiceDocument(internalID: string, net: number) {
  // `net * 14` is already the tax in hundredths, so rounding it gives two decimals: 99.99 becomes
  // 1399.86, then 1400, then 14.
  const vat = Math.round(net * 14) / 100;
  // Rounded once more because adding two decimal fractions can leave a binary remainder: 99.99 and
  // 14 must give exactly 113.99.
  const total = Math.round((net + vat) * 100) / 100;
  return {
    receiver: {
      type: 'B',
      id: '313717919',
      name: 'شركة الدلتا للتجارة',
      address: {
        country: 'EG',
        governate: 'Cairo',
        regionCity: 'Nasr City',
        street: 'عباس العقاد',
        buildingNumber: '12',
      },
    },
    documentType: 'i',
    documentTypeVersion: '1.0',
    dateTimeIssued: new Date(Math.floor(Date.now() / 1000) * 1000).toISOString().replace('.000', ''),
    internalID,
    invoiceLines: [
      {
        description: 'اشتراك شهري',
        itemType: 'EGS',
        itemCode: 'EG-123456789-1001',
        unitType: 'EA',
        internalCode: 'SUB-1',
        quantity: 1,
        unitValue: { currencySold: 'EGP', amountEGP: net },
        salesTotal: net,
        discount: { rate: 0, amount: 0 },
        netTotal: net,
        valueDifference: 0,
        totalTaxableFees: 0,
        itemsDiscount: 0,
        taxableItems: [{ taxType: 'T1', amount: vat, subType: 'V009', rate: 14 }],
        total,
      },
    ],
    totalSalesAmount: net,
    totalDiscountAmount: 0,
    netAmount: net,
    taxTotals: [{ taxType: 'T1', amount: vat }],
    extraDiscountAmount: 0,
    totalItemsDiscountAmount: 0,
    totalAmount: total,
  };
}
