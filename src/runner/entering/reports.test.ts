import { beforeEach, expect, test } from 'vitest';
import { fakeInvoiceQueue } from '../../../tests/fakes/invoice-queue';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import type { InvoiceQueue, QueuedInvoice } from '../../../tests/world/account-server/invoice-queue';
import { KEY_TOKEN } from '../../core/account/account-record';
import { invoiceQueue, useDeviceQueue } from '../../queue/chosen-queue';
import { KEY_Q_ITEMS } from '../../queue/records';
import { qSync } from '../../queue/sync';
import { usePlatform } from '../../shared/platform';
import { loadSubmitted, putSubmissions, type Submission } from '../../submissions/submitted';
import { reportAllRejected, reportSubmitted } from './reports';

let platform: FakePlatform;
let server: InvoiceQueue;
const noticeIds = () => Object.keys(platform.notifications.shown);
const record = async () => (await loadSubmitted())[0]?.record;

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  useDeviceQueue(null);
  server = fakeInvoiceQueue();
  platform.storage.local.records[KEY_TOKEN] = 'token-a';
});

/** An invoice that was entered under the uuid U, while the server's row says this. */
async function entered(row: Partial<QueuedInvoice>): Promise<Submission> {
  const item = server.add({ internal_id: 'INV-1', claim_token: 'claim', ...row });
  await qSync();
  const submitted = { state: 'submitted', at: Date.now(), uuid: 'U', item_id: item.id } as const;
  const [submission] = await putSubmissions(
    [{ internalId: 'INV-1', record: { ...submitted, claim_token: 'claim', longId: 'L' } }],
    { rin: '123456789' },
  );
  return submission!;
}

const report = async (submission: Submission) => reportSubmitted(await invoiceQueue(), submission);

test('a report that is taken shows in the table at once; taken again it is no duplicate', async () => {
  const submission = await entered({ status: 'signing' });
  expect(await report(submission)).toBe(true);
  expect(await report(submission)).toBe(true);
  expect(server.items[0]).toMatchObject({ status: 'submitted', eta_uuid: 'U', eta_long_id: 'L' });
  expect(await record()).toMatchObject({ reported: true });
  expect(platform.storage.local.records[KEY_Q_ITEMS]).toMatchObject({
    [server.items[0]!.id]: { status: 'submitted', eta_status: 'Submitted', eta_uuid: 'U', eta_long_id: 'L' },
  });
});

test('a second copy on the portal stops the run and is never reported again', async () => {
  const submission = await entered({ status: 'submitted', eta_uuid: 'FIRST' });
  await expect(report(submission)).rejects.toMatchObject({
    kind: 'blocked',
    code: 'PORTAL_DUPLICATE',
    text: expect.stringMatching(/INV-1.*FIRST.*U/),
  });
  expect(await record()).toMatchObject({
    reported: true,
    final: 'duplicate',
    problem: 'PORTAL_DUPLICATE',
    duplicate: { existing_uuid: 'FIRST', duplicate_uuid: 'U' },
  });
  expect(noticeIds()).toEqual(['qv-dup-INV-1']);
});

test('a row that cannot take the document is told to the owner, but only once it was seen', async () => {
  const submission = await entered({ status: 'approved' });
  server.intercept = (operation) => (operation === 'table' ? { status: 500, body: {} } : undefined);
  expect(await report(submission)).toBe(false);
  expect((await record())?.problem).toBeUndefined();

  server.intercept = () => undefined;
  expect(await report(submission)).toBe(false);
  expect(await record()).toMatchObject({ problem: 'SERVER_STATE_MISMATCH' });
  expect(noticeIds()).toEqual(['qv-state-INV-1']);
});

test.each([
  ['ITEM_NOT_FOUND', 'REPORT_REFUSED', ['qv-ref-INV-1']],
  ['BUSY', undefined, []],
])('%s leaves the problem %s', async (error, problem, notices) => {
  const submission = await entered({ status: 'signing' });
  server.intercept = (operation) =>
    operation === 'result' ? { status: 422, body: { ok: false, error } } : undefined;
  expect(await report(submission)).toBe(false);
  expect((await record())?.problem).toBe(problem);
  expect(noticeIds()).toEqual(notices);
});

test('a refused batch is reported invoice by invoice, with the version that failed', async () => {
  const claims = ['a', 'b'].map((claim_token) => ({
    ...server.add({ status: 'signing', claim_token }),
    claim_token,
  }));
  await reportAllRejected(await invoiceQueue(), claims, `PORTAL_VALIDATION: ${'x'.repeat(5000)}`);
  for (const item of server.items) {
    expect(item).toMatchObject({ status: 'failed', error_client_version: '0.1.12' });
    expect(item.error_text).toHaveLength(3500);
  }
});
