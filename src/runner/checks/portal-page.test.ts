import { createHash } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { KEY_Q_ITEMS } from '../../queue/records';
import { usePlatform } from '../../shared/platform';
import { portalPageMayUseSavedPin } from './portal-page';
import { canonicalOrder, etaSerialize } from './serialize';

let platform: FakePlatform;
let taxId = '';
beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  taxId = '123456789';
  platform.native.onRequest = (_request, port) =>
    port.answer({ ok: true, stdout: JSON.stringify({ certificate: 'present', tax_id: taxId }) });
  const session = { state: 'ok', exp: 0, taxRin: '123456789', branches: null };
  Object.assign(platform.scripting, { executeScript: async () => [{ result: session }] });
  platform.storage.local.records[KEY_Q_ITEMS] = {
    a: { id: 'a', internal_id: 'INV-1', status: 'approved' },
    b: { id: 'b', internal_id: 'INV-2', status: 'signing' },
    c: { id: 'c', internal_id: 'REC-1', status: 'approved', doc_kind: 'receipt' },
    d: { id: 'd', internal_id: 'INV-3', status: 'queued_review' },
    e: { id: 'e', internal_id: 'Q-1', status: 'approved', document: DOCUMENT },
    f: { id: 'f', internal_id: 'Q-2', status: 'approved', document: { ...DOCUMENT, receiver: PERSON } },
  };
});

const PERSON = { type: 'P', name: 'منى علي' };
const DOCUMENT = {
  documentType: 'i',
  issuer: { id: '123456789', name: 'شركة الدلتا' },
  receiver: { type: 'B', id: '987654321', name: 'شركة النيل' },
  totalAmount: 1150.005,
};

function ask(ids: string[], { given = ids, signedBefore = [] as string[], content = {} } = {}) {
  const signableOf = (id: string) => {
    const data = Buffer.from(etaSerialize({ internalID: id, ...content }));
    return { data: data.toString('base64'), hash: createHash('sha256').update(data).digest('hex') };
  };
  const digests = ids.map((id) => signableOf(id).hash);
  const fresh = digests.filter((_, place) => !signedBefore.includes(ids[place]!));
  return portalPageMayUseSavedPin(
    { tab: { id: 7 } as chrome.tabs.Tab },
    { signables: given.map(signableOf) },
    digests,
    fresh,
  );
}

test('the portal’s page may have approved invoices signed, each once', async () => {
  expect(await ask(['INV-1', 'INV-2'])).toBe(true);
  expect(await ask(['INV-1', 'INV-3'], { signedBefore: ['INV-3'] })).toBe(true);
  expect(await ask(['INV-1', 'INV-1'])).toBe(false);
  for (const other of ['REC-1', 'INV-3', 'INV-4']) expect(await ask(['INV-1', other])).toBe(false);
  expect(await ask(['INV-1', 'INV-2'], { given: ['INV-1'] })).toBe(false);
  expect(await ask(['INV-1', 'INV-3'], { given: ['INV-1', 'INV-2'] })).toBe(false);
});

test.each([
  ['Q-1', DOCUMENT, true],
  ['Q-1', canonicalOrder({ ...DOCUMENT, totalAmount: 1150.01 }), true],
  ['Q-1', { ...DOCUMENT, totalAmount: 9_999_999 }, false],
  ['Q-1', { ...DOCUMENT, documentType: 'c' }, false],
  ['Q-1', { ...DOCUMENT, receiver: { ...DOCUMENT.receiver, id: '111222333' } }, false],
  ['Q-1', { ...DOCUMENT, receiver: { type: 'P', name: 'شركة النيل' } }, false],
  ['Q-1', { ...DOCUMENT, totalAmount: 9_999_999, TotalAmount: 1150.01 }, false],
  ['Q-1', {}, false],
  ['Q-2', { ...DOCUMENT, receiver: PERSON }, true],
  ['Q-2', { ...DOCUMENT, receiver: { ...PERSON, name: 'غيرها' } }, false],
])('of an invoice that the device keeps only the approved content: %s %j', async (id, content, isSigned) => {
  expect(await ask([id], { content })).toBe(isSigned);
});

test('another company’s token signs nothing for it', async () => {
  taxId = '204815733';
  expect(await ask(['INV-1'])).toBe(false);
});
