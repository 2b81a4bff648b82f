import { afterEach, expect, test } from 'vitest';
import { fakePlatform } from '../../../../tests/fakes/platform';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { usePlatform } from '../../../shared/platform';
import { type UnlinkState, unlink } from './unlink';

afterEach(() => {
  pageNeighbours.backup = null;
});

test.each([
  ['a failed upload', async () => ({ ok: false }), { ok: true }, 0, 'bad'],
  ['a broken backup', () => Promise.reject(new Error('no room')), { ok: true }, 0, 'bad'],
  ['a saved backup', async () => ({ ok: true }), { ok: true }, 1, undefined],
  ['a refused unlink', async () => ({ ok: true }), { ok: false, error: 'INTERNAL' }, 1, 'bad'],
  ['an unlink without an answer', null, undefined, 1, 'bad'],
] as const)(
  'after %s the owner can go on and knows where he stands',
  async (_, backup, answer, sent, tone) => {
    const fake = fakePlatform();
    const messages: unknown[] = [];
    Object.assign(fake.runtime, {
      sendMessage: async (message: unknown) => {
        messages.push(message);
        return answer;
      },
    });
    usePlatform(fake);
    pageNeighbours.backup = backup && {
      refreshUi: () => undefined,
      downloadCard: async () => undefined,
      openWithKey: () => undefined,
      bringLeft: () => undefined,
      backupBeforeLogout: backup,
      autoBackup: () => undefined,
      scheduleActionGroupBackup: () => undefined,
    };

    const states: UnlinkState[] = [];
    await unlink((state) => states.push(state));
    expect(messages).toEqual(Array(sent).fill({ type: 'unlink-account' }));
    const last = states.at(-1);
    expect(last).toMatchObject({ busy: false });
    expect(last?.tone).toBe(tone);
    expect(last?.text === '').toBe(tone === undefined);
  },
);
