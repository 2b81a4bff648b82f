import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { buildDocument } from './build-document';
import { buildReceiptObject, receiptPaymentMethod } from './build-receipt';
import { freezeReceipt, receiptBatchJson } from './freeze-receipt';

const SALE = buildDocument({ receiver: { type: 'P', id: ' 29001011234567 ', name: 'منى' } }, [
  {
    description: 'قهوة',
    itemCode: 'EG-100200300-1001',
    unitType: 'EA',
    quantity: 2,
    unitPriceEgp: '12.50',
    discAmount: '0.1',
    taxes: [{ taxType: 'T1', subType: 'V009', rate: 14 }],
  },
  {
    description: 'كعك',
    itemCode: 'EG-100200300-1002',
    unitType: 'EA',
    quantity: 1,
    unitPriceEgp: 5,
    discAmount: '0.2',
  },
]);

const receiptAfter = (previousUuid: string) =>
  buildReceiptObject(
    SALE,
    { payment_method: 'c' },
    { rin: '100200300' },
    '2026-01-02T10:00:00Z',
    '17',
    previousUuid,
  );

it('is built from a document, leaving out what the sale has not', () => {
  const receipt = receiptAfter('');
  expect(receipt).toStrictEqual({
    header: {
      dateTimeIssued: '2026-01-02T10:00:00Z',
      receiptNumber: '17',
      uuid: '',
      previousUUID: '',
      currency: 'EGP',
    },
    documentType: { receiptType: 's', typeVersion: '1.2' },
    seller: { rin: '100200300' },
    buyer: { type: 'P', id: '29001011234567', name: 'منى' },
    itemData: [
      {
        internalCode: 'EG-100200300-1001',
        description: 'قهوة',
        itemType: 'EGS',
        itemCode: 'EG-100200300-1001',
        unitType: 'EA',
        quantity: 2,
        unitPrice: 12.5,
        netSale: 24.9,
        totalSale: 25,
        total: 28.386,
        commercialDiscountData: [{ amount: 0.1, description: 'Discount' }],
        taxableItems: [{ taxType: 'T1', amount: 3.486, subType: 'V009', rate: 14 }],
      },
      {
        internalCode: 'EG-100200300-1002',
        description: 'كعك',
        itemType: 'EGS',
        itemCode: 'EG-100200300-1002',
        unitType: 'EA',
        quantity: 1,
        unitPrice: 5,
        netSale: 4.8,
        totalSale: 5,
        total: 4.8,
        commercialDiscountData: [{ amount: 0.2, description: 'Discount' }],
      },
    ],
    totalSales: 30,
    totalCommercialDiscount: 0.3,
    netAmount: 29.7,
    totalAmount: 33.186,
    taxTotals: [{ taxType: 'T1', amount: 3.486 }],
    paymentMethod: 'C',
  });
});

it('has the digest of its own content as uuid, the receipt before it included', async () => {
  const header =
    '"HEADER""DATETIMEISSUED""2026-01-02T10:00:00Z""RECEIPTNUMBER""17""UUID""""PREVIOUSUUID""abc""CURRENCY""EGP"';
  const first =
    '"ITEMDATA""INTERNALCODE""EG-100200300-1001""DESCRIPTION""قهوة""ITEMTYPE""EGS""ITEMCODE""EG-100200300-1001"' +
    '"UNITTYPE""EA""QUANTITY""2""UNITPRICE""12.5""NETSALE""24.9""TOTALSALE""25""TOTAL""28.386"' +
    '"COMMERCIALDISCOUNTDATA""COMMERCIALDISCOUNTDATA""AMOUNT""0.1""DESCRIPTION""Discount"' +
    '"TAXABLEITEMS""TAXABLEITEMS""TAXTYPE""T1""AMOUNT""3.486""SUBTYPE""V009""RATE""14"';
  const second =
    '"ITEMDATA""INTERNALCODE""EG-100200300-1002""DESCRIPTION""كعك""ITEMTYPE""EGS""ITEMCODE""EG-100200300-1002"' +
    '"UNITTYPE""EA""QUANTITY""1""UNITPRICE""5""NETSALE""4.8""TOTALSALE""5""TOTAL""4.8"' +
    '"COMMERCIALDISCOUNTDATA""COMMERCIALDISCOUNTDATA""AMOUNT""0.2""DESCRIPTION""Discount"';
  const canonical =
    `${header}"DOCUMENTTYPE""RECEIPTTYPE""s""TYPEVERSION""1.2""SELLER""RIN""100200300"` +
    `"BUYER""TYPE""P""ID""29001011234567""NAME""منى""ITEMDATA"${first}${second}` +
    '"TOTALSALES""30""TOTALCOMMERCIALDISCOUNT""0.3""NETAMOUNT""29.7""TOTALAMOUNT""33.186"' +
    '"TAXTOTALS""TAXTOTALS""TAXTYPE""T1""AMOUNT""3.486""PAYMENTMETHOD""C"';
  const uuid = createHash('sha256').update(canonical, 'utf8').digest('hex');

  const receipt = receiptAfter('abc');
  const frozen = await freezeReceipt(receipt);
  expect(frozen.uuid).toBe(uuid);
  expect(JSON.parse(frozen.json)).toEqual({ ...receipt, header: { ...receipt.header, uuid } });
  expect(await freezeReceipt(frozen.object)).toEqual(frozen);
  expect((await freezeReceipt(receiptAfter('abd'))).uuid).not.toBe(uuid);
  expect(JSON.parse(receiptBatchJson([frozen.json, frozen.json]))).toEqual({
    receipts: [frozen.object, frozen.object],
  });
});

it('takes defaults for what is missing and cuts what is too long', () => {
  const document = {
    receiver: { name: 'x'.repeat(120) },
    invoiceLines: [{ internalCode: ' ', itemCode: 'EG-1', description: `${'x'.repeat(499)}😀` }],
  };
  const receipt = buildReceiptObject(document, undefined, undefined, '', '', '', 'old');
  expect(Object.keys(receipt.header)).toEqual([
    'dateTimeIssued',
    'receiptNumber',
    'uuid',
    'previousUUID',
    'referenceOldUUID',
    'currency',
  ]);
  expect(receipt).toMatchObject({
    header: { receiptNumber: '1', referenceOldUUID: 'old' },
    buyer: { type: 'P', name: 'x'.repeat(100) },
    itemData: [{ internalCode: 'EG-1', description: 'x'.repeat(499), quantity: 1, unitPrice: 0 }],
  });
  expect(receipt).not.toHaveProperty('totalCommercialDiscount');
});

it.each(['c', 'D', 'ec', { receiptType: 'r' }])('is none of a note: %j', (documentType) => {
  expect(() => buildReceiptObject({ ...SALE, documentType })).toThrow('note');
});

it.each([
  [' cc ', '', 'CC'],
  ['cash', '', 'O'],
  ['', 'dranto', 'V'],
  ['', 'kavro', 'V'],
])('paid by %j from %j is %s', (payment_method, source, code) => {
  expect(receiptPaymentMethod({ payment_method, source })).toBe(code);
});
