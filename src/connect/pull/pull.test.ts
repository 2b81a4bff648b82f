import { describe, expect, test } from 'vitest';
import { normalizeItemKey } from '../../localfirst/queue/item-identity';
import { contentHashOf } from '../../shared/content-hash';
import { odooNextSecond } from './odoo-paging';
import { reviewPoll } from './review-poll';

test.each([
  ['2026-12-31 23:59:59.123', '2027-01-01 00:00:00'],
  ['2028-02-28T23:59:59', '2028-02-29 00:00:00'],
  ['2026-12-31', ''],
])('after the second %j comes %j', (second, next) => expect(odooNextSecond(second)).toBe(next));

test('keys stay short, and hashes do not hang on the order of members', async () => {
  expect(await normalizeItemKey(` ${'a'.repeat(120)} `)).toBe('a'.repeat(120));
  expect(await normalizeItemKey('a'.repeat(121))).toMatch(/^h:[0-9a-f]{64}$/);
  const hash = await contentHashOf({ b: [1, { d: null, c: 'ب' }], a: undefined });
  expect(await contentHashOf({ b: [1, { c: 'ب', d: null }] })).toBe(hash);
  expect(await contentHashOf({ b: [1, { c: 'ب' }] })).not.toBe(hash);
});

describe('a poll under a lease', () => {
  const fence = { claim: async () => ({ ok: true }) };
  const fenceH = async () => new Uint8Array(32);
  const request = {
    url: 'https://erp.example',
    connId: 'c',
    pull: () => ({ invoices: [{ autoApprove: true }] }),
  };

  test('leaves everything for the owner to review', async () => {
    expect(await reviewPoll({ fence, fenceH })(request)).toMatchObject({
      ok: true,
      local: { invoices: [{ status: 'review', review_only: true, source: 'erp' }] },
    });
  });

  test('refuses a second poll of the same connection until the first has ended', async () => {
    const poll = reviewPoll({ fence, fenceH });
    let finish = () => {};
    const pulled = new Promise<void>((done) => {
      finish = done;
    });
    const first = poll({ ...request, pull: () => pulled });
    expect(await poll(request)).toEqual({ ok: false, error: 'LEASED', started: false });
    finish();
    expect(await first).toMatchObject({ ok: true });
    expect(await poll(request)).toMatchObject({ ok: true });
  });

  test.each([
    [{ autoApprove: true }, {}, 'CONNECT_BETA_REVIEW_ONLY'],
    [{ url: 'http://erp.example' }, {}, 'URL_NOT_HTTPS'],
    [{ connId: '' }, {}, 'CONN'],
    [{}, { fence: undefined }, 'NO_FENCE'],
    [{}, { fenceH: async () => new Uint8Array(31) }, 'FENCE_KEY'],
    [{}, { fence: { claim: async () => ({ ok: false, error: 'NOT_LINKED' }) } }, 'NOT_LINKED'],
  ])('is refused for %j and %j', async (change, parts, error) => {
    const poll = reviewPoll({ fence, fenceH, ...parts });
    expect(await poll({ ...request, ...change })).toEqual({ ok: false, error, started: false });
  });
});
