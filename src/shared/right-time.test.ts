import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { askServer } from '../core/account/server';
import { quickDocument } from '../localfirst/invoice/quick-document';
import { takeWritten } from '../localfirst/invoice/quick-invoice';
import { isAhead } from '../queue/item';
import { usePlatform } from './platform';
import { fieldsOf } from './records';
import { readClockGap, useClockGap } from './right-time';

const TRUE_TIME = Date.parse('2026-12-27T10:00:00Z');
let platform: FakePlatform;
/** What the server says that it is. */
let told: string;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  platform = fakePlatform();
  usePlatform(platform);
  told = new Date(TRUE_TIME).toUTCString();
  vi.stubGlobal('fetch', async () => new Response('{}', { headers: { Date: told } }));
  return () => {
    useClockGap();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/** An invoice as the owner writes it. */
async function written() {
  let document = {};
  await takeWritten(
    { internal_id: 'A', lines: [{}] },
    {
      company: { id: '12', formerId: '' },
      documentOf: quickDocument,
      async put(raw) {
        document = fieldsOf(raw.document);
        return { ok: true, id: 'A', problems: [] };
      },
      giveUp: async () => undefined,
      approve: async () => true,
    },
  );
  return { document };
}
const issuedAt = (dateTimeIssued: string) => ({ document: { dateTimeIssued } });
const AT_ONCE = issuedAt('2026-12-27T09:59:55Z');

test.each([
  [-60, AT_ONCE],
  // Or it is right, and the server's is ahead.
  [-10, issuedAt('2026-12-27T09:49:55Z')],
  [0.5, AT_ONCE],
  [1, AT_ONCE],
  [24 * 60, AT_ONCE],
])(
  'a clock that is %d minutes ahead dates no invoice wrongly, and keeps none waiting',
  async (minutes, expected) => {
    vi.setSystemTime(TRUE_TIME + minutes * 60_000);
    const earlier = await written();
    await askServer('ping');
    const invoice = await written();
    expect(invoice).toMatchObject(expected);
    expect(isAhead(invoice)).toBe(false);
    // The portal would refuse it until then.
    expect(isAhead(earlier)).toBe(minutes > 0);

    // A new worker knows it, too.
    useClockGap();
    await readClockGap();
    expect(await written()).toMatchObject(expected);
    // Nobody has asked the server since its owner set it right.
    vi.setSystemTime(TRUE_TIME);
    expect(await written()).toMatchObject(AT_ONCE);
  },
);

test.each(['', 'soon', 'Thu, 01 Jan 1970 00:00:00 GMT'])(
  'where the server says that it is "%s", the device goes by its own clock',
  async (date) => {
    vi.setSystemTime(TRUE_TIME);
    told = date;
    await askServer('ping');
    expect(await written()).toMatchObject(AT_ONCE);
  },
);
