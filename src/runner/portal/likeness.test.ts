import { expect, test } from 'vitest';
import { areDifferent, likenessOf } from './likeness';

const SENT = {
  documentType: 'i',
  receiver: { type: 'B', id: '204-815-733', name: 'Nile  Foods' },
  totalAmount: 1234.56501,
};
const PERSON = { ...SENT, receiver: { type: 'P', id: '', name: 'Mona  Ali' } };
const ABROAD = {
  ...SENT,
  documentType: 'ei',
  receiver: { type: 'F', id: 'GB 123-45', name: 'Acme' },
  invoiceLines: [{ unitValue: { currencySold: 'USD', amountSold: 25, currencyExchangeRate: 49.38 } }],
};
const LISTED = { typeName: 'i', receiverId: '204815733', receiverName: 'Nile Foods Co.', total: 1234.57 };

test.each<[string, object, object, boolean]>([
  ['rounded by the portal', SENT, LISTED, false],
  ['a piastre less', SENT, { ...LISTED, total: 1234.56 }, false],
  ['a person without a number', PERSON, { ...LISTED, receiverId: null, receiverName: 'mona ali' }, false],
  [
    'a buyer abroad, in his currency',
    ABROAD,
    { ...LISTED, typeName: 'EI', receiverId: 'GB 123-45', receiverName: 'ACME' },
    false,
  ],
  ['a credit note', { ...SENT, documentType: 'c' }, { ...LISTED, typeName: 'C' }, false],
  ['a credit note beside its invoice', SENT, { ...LISTED, typeName: 'C' }, true],
  ['another buyer', SENT, { ...LISTED, receiverId: '100200300' }, true],
  ['another total', SENT, { ...LISTED, total: 1234.6 }, true],
])('%s: what the portal lists is another document %s', (_what, sent, listed, isOther) => {
  expect(areDifferent(likenessOf(sent), likenessOf(listed))).toBe(isOther);
});
