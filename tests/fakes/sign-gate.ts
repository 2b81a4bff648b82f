import { vi } from 'vitest';
import { usePlatform } from '../../src/shared/platform';
import { TAX_PORTAL } from '../../src/shared/settings';
import { EXTENSION_ID, type FakeNativePort, fakePlatform } from './platform';

/** The extension's script on the tax portal's page. */
export const PORTAL_SCRIPT = { id: EXTENSION_ID, origin: TAX_PORTAL.origin };

/** A digest made of one letter, so that a test can name it. */
export const digest = (letter: string) => letter.repeat(64);
const letterOf = (text: string) => text.charAt(0);

interface Mark {
  state: 'in_flight' | 'signed' | 'unknown';
  cms?: string;
  /** How long ago, in ms. */
  age?: number;
}

/**
 * The sign gate's records and a signing application that signs everything, at a fixed time.
 * `vi.useRealTimers()` afterwards.
 */
export function fakeSignGate() {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const fake = fakePlatform();
  usePlatform(fake);
  const local = fake.storage.local.records;
  const gate = {
    fake,
    local,
    sent: fake.native.requests,
    /** Plays the signing application from now on. */
    answerWith(answer: (port: FakeNativePort, digests: string[]) => void) {
      fake.native.onRequest = (request, port) => answer(port, (request as { digests: string[] }).digests);
    },
    isPinArmed: () => 'quorvalen_armed_pin' in fake.storage.session.records,
    /** Puts marks into the digest table, by letter. */
    mark(marks: Record<string, Mark>) {
      const entries = Object.entries(marks).map(([letter, { age = 0, ...entry }]) => [
        digest(letter),
        { ...entry, at: Date.now() - age },
      ]);
      local.quorvalen_digests = Object.fromEntries(entries);
    },
    /** The digests' states by letter. */
    marks() {
      const table = Object.entries((local.quorvalen_digests ?? {}) as Record<string, Mark>);
      return Object.fromEntries(table.map(([name, { state }]) => [letterOf(name), state]));
    },
  };
  gate.answerWith((port, digests) =>
    port.answer({ ok: true, cms: digests.map((name) => `cms of ${letterOf(name)}`) }),
  );
  return gate;
}
