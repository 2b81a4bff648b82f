import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { askServer } from '../core/account/server';
import { quickDocument } from '../localfirst/invoice/quick-document';
import { isAhead } from '../queue/item';
import { usePlatform } from './platform';
import { readClockGap, useClockGap } from './right-time';

const TRUE_TIME = Date.parse('2026-12-27T10:00:00Z');
let platform: FakePlatform;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  platform = fakePlatform();
  usePlatform(platform);
  vi.stubGlobal('fetch', async () => {
    const headers = { Date: new Date(TRUE_TIME).toUTCString() };
    return new Response('{}', { headers });
  });
  return () => {
    useClockGap();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

const written = () => quickDocument({ lines: [{}] }, 'A', '', {});

test.each([-24 * 60, -1, 1, 24 * 60])(
  'a clock that is %i minutes ahead dates no invoice wrongly, and keeps none waiting',
  async (minutes) => {
    vi.setSystemTime(TRUE_TIME + minutes * 60_000);
    const earlier = written();
    await askServer('ping');
    const document = written();
    expect(document.dateTimeIssued).toBe('2026-12-27T09:59:55Z');
    expect(isAhead({ document })).toBe(false);
    // The portal would refuse it until then.
    expect(isAhead({ document: earlier })).toBe(minutes > 0);

    // A new worker knows it, too, and hears when the clock is right again.
    useClockGap();
    await readClockGap();
    expect(written()).toEqual(document);
    vi.setSystemTime(TRUE_TIME);
    await askServer('ping');
    expect(written()).toEqual(document);
  },
);
