import { expect, test } from 'vitest';
import { areDifferent, likenessOf } from './likeness';

const SENT = {
  documentType: 'i',
  receiver: { type: 'B', id: '204-815-733', name: 'Nile  Foods' },
  totalAmount: 1234.56501,
  dateTimeIssued: '2027-01-04T09:00:00Z',
};
const PERSON = { ...SENT, receiver: { type: 'P', id: '', name: 'Mona  Ali' } };
const ABROAD = {
  ...SENT,
  documentType: 'ei',
  receiver: { type: 'F', id: 'GB 123-45', name: 'Acme' },
  invoiceLines: [{ unitValue: { currencySold: 'USD', amountSold: 25, currencyExchangeRate: 49.38 } }],
};
const LISTED = {
  typeName: 'i',
  receiverId: '204815733',
  receiverName: 'Nile Foods Co.',
  total: 1234.57,
  dateTimeIssued: '2026-12-30T22:30:00',
};

test.each<[string, object, object, boolean]>([
  ['rounded by the portal', SENT, LISTED, false],
  ['a piastre less', SENT, { ...LISTED, total: 1234.56 }, false],
  ['a person without a number', PERSON, { ...LISTED, receiverId: null, receiverName: 'mona ali' }, false],
  [
    'a name with its digits in the other form',
    { ...PERSON, receiver: { type: 'P', name: 'صيدلية ٦ أكتوبر' } },
    { ...LISTED, receiverId: null, receiverName: 'صيدلية 6 أكتوبر' },
    false,
  ],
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
  ['the same sale of a month before', SENT, { ...LISTED, dateTimeIssued: '2026-12-04T09:00:00Z' }, true],
  ['a document without a date', SENT, { ...LISTED, dateTimeIssued: null }, false],
])('%s: what the portal lists is another document %s', (_what, sent, listed, isOther) => {
  expect(areDifferent(likenessOf(sent), likenessOf(listed))).toBe(isOther);
});
