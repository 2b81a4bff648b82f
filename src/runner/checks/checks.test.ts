import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { canonicalOrder, etaSerialize } from './serialize';
import { hashToHex, type SigningEntry, verifySignables, verifySignedDocs } from './signing-data';
import { parseSubmission } from './submission';

test('a document is written as the portal signs it', () => {
  const document = canonicalOrder({
    internalID: 'INV-1',
    invoiceLines: [
      { quantity: 2.5, description: 'قطر 12" / \\ سطر\nثاني', signatures: 1 },
      { total: 0.1, Zone: null },
    ],
    references: [],
    documentType: 'i',
    signatures: [{ value: 'x' }],
    amount: 100,
    cash: true,
  });
  expect(etaSerialize(document)).toBe(
    [
      '"AMOUNT""100""CASH""true""DOCUMENTTYPE""i""INTERNALID""INV-1"',
      '"INVOICELINES""INVOICELINES""DESCRIPTION""قطر 12\\" / \\\\ سطر\\nثاني""QUANTITY""2.5""SIGNATURES""1"',
      '"INVOICELINES""ZONE""""TOTAL""0.1""REFERENCES"',
    ].join(''),
  );
});

const sha256 = (data: Buffer) => createHash('sha256').update(data).digest();
function signable(text: string, changes: object = {}) {
  const data = Buffer.from(text);
  return { signableDataBase64: data.toString('base64'), shA256: sha256(data).toString('base64'), ...changes };
}
const FIRST = signable('"INTERNALID""INV-1""TOTALAMOUNT""5"');
const SECOND = signable('{"internalId" : "INV-2"}');

test('the portal’s signing data is taken when each item is one claimed invoice', async () => {
  const answer = await verifySignables({ result: [SECOND, FIRST] }, ['INV-1', 'INV-2']);
  const digests = [SECOND, FIRST].map(({ shA256 }) => Buffer.from(shA256, 'base64').toString('hex'));
  expect(answer).toEqual({
    ok: true,
    entries: [
      { internalId: 'INV-2', digest: digests[0] },
      { internalId: 'INV-1', digest: digests[1] },
    ],
  });
});

test.each([
  ['SHAPE', [FIRST]],
  ['SHAPE', [FIRST, {}]],
  ['BAD_DATA', [FIRST, signable('x', { signableDataBase64: 'a b' })]],
  ['BAD_DATA', [FIRST, signable('x', { shA256: Buffer.alloc(31).toString('base64') })]],
  ['HASH_MISMATCH', [FIRST, { ...SECOND, shA256: FIRST.shA256 }]],
  ['NO_INTERNAL_ID', [FIRST, signable('"TOTALAMOUNT""5"')]],
  ['NO_INTERNAL_ID', [FIRST, signable('"INTERNALID""INV-2""INTERNALID""INV-3"')]],
  ['UNAPPROVED_DOCUMENT', [FIRST, signable('"INTERNALID""INV-3"')]],
  ['DUPLICATE_DOCUMENT', [FIRST, FIRST]],
])('signing data with the fault %s is refused', async (code, documents) => {
  expect(await verifySignables({ documents }, ['INV-1', 'INV-2'])).toEqual({ ok: false, code });
});

test('signing data of blanks without end holds nobody up', async () => {
  const documents = [signable(`"INTERNALID"${' '.repeat(1_000_000)}`)];
  expect(await verifySignables({ documents }, ['INV-1'])).toEqual({ ok: false, code: 'NO_INTERNAL_ID' });
});

test('an invoice whose content the portal changed is named, the others pass', async () => {
  const claimed = ['INV-1', 'INV-2'].map((internal_id) => ({
    internal_id,
    document: { internalID: internal_id, totalAmount: 5 },
  }));
  const entryOf = (internalId: string, total: number): SigningEntry => ({
    internalId,
    digest: sha256(Buffer.from(`"INTERNALID""${internalId}""TOTALAMOUNT""${total}"`)).toString('hex'),
  });
  expect(await verifySignedDocs(claimed, [entryOf('INV-1', 5), entryOf('INV-2', 5)])).toEqual({ ok: true });
  expect(await verifySignedDocs(claimed, [entryOf('INV-1', 6), entryOf('INV-2', 5)])).toMatchObject({
    bad: ['INV-1'],
    unmatched: false,
  });
  expect(await verifySignedDocs(claimed, [entryOf('INV-3', 5)])).toMatchObject({ bad: [], unmatched: true });
});

test('a digest is read in each form that the portal uses', () => {
  const digest = sha256(Buffer.from('x'));
  for (const form of [
    digest.toString('hex').toUpperCase(),
    digest.toString('base64'),
    digest.toString('base64url'),
  ])
    expect(hashToHex(` ${form} `)).toBe(digest.toString('hex'));
});

test.each([
  ['', (lists: object) => lists],
  ['nested under "result"', (result: object) => ({ result })],
  ['nested under "data"', (data: object) => ({ data })],
])('the portal’s answer to a batch is read %s', (_where, wrap) => {
  const answer = wrap({
    submissionUUID: 'S',
    acceptedDocuments: [{ internalId: 'INV-1', uuid: 'U', longId: 'L' }],
    rejectedDocuments: [
      { internalID: 'INV-2', error: { code: 7 } },
      { internalId: 'INV-3', error: null },
    ],
  });
  expect(parseSubmission(answer)).toEqual({
    submission: 'S',
    accepted: [{ internalId: 'INV-1', uuid: 'U', longId: 'L' }],
    rejected: [
      { internalId: 'INV-2', error: '{"code":7}' },
      { internalId: 'INV-3', error: '' },
    ],
  });
  expect(parseSubmission({ submissionId: 'S' })).toBeNull();
});
