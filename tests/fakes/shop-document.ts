/** An order's document as a shop's connector hands it over, with figures that don't come out even. */
export const shopDocument = (internalId: string) => ({
  documentType: 'i',
  internalId,
  dateTimeIssued: '2026-03-01 10:20:30',
  receiver: { type: 'P', id: '', name: 'Mona', address: { country: 'EG' } },
  lines: [
    {
      description: 'Tea',
      itemCode: 'EG-123456789-1001',
      unitType: 'EA',
      quantity: '3',
      currency: 'EGP',
      unitPriceEgp: '33.33333',
      discAmount: '0',
      taxes: [{ taxType: 'T1', subType: 'V009', rate: '14' }],
    },
  ],
});
