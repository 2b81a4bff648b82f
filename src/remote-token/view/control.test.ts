/*
 * Checks when revoking a pair clears the code on show, with the view's control wired straight to a
 * fake relay.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { RemoteRelay } from '../../../tests/world/account-server/remote-relay';
import { usePlatform } from '../../shared/platform';
import { RemoteControl } from './control';

afterEach(() => vi.unstubAllGlobals());

test('a pairing code stays on show while its owner clears away an older one, and goes with its own', async () => {
  vi.stubGlobal('document', { getElementById: () => null });
  const fake = fakePlatform();
  const relay = new RemoteRelay();
  // Stands in for the worker: the operation becomes the relay's action, and only the policy is
  // answered here.
  const sendMessage = async ({ op, ...json }: { op: string }) =>
    op === 'policy_set'
      ? { ok: true }
      : relay.answer({ method: 'POST', json: { ...json, action: op, device_id: 'owner' } } as never).body;
  Object.assign(fake.runtime, { sendMessage });
  usePlatform(fake);
  const control = new RemoteControl(() => undefined);
  // Each new code replaces the one on show, so after three only the last pair's is left.
  for (const label of ['oldest', 'older', 'shown'])
    await control.createPair({ mode: 'approve_each', dailyCap: 1 }, label);
  const { code } = control.state;
  const [oldest, , shown] = relay.pairs.map(({ pair_id }) => pair_id);
  // This pair was already waiting when the shown code was made.
  await control.revoke(oldest!);
  expect(control.state.code).toBe(code);
  await control.revoke(shown!);
  expect(control.state.code).toBe('');
});
