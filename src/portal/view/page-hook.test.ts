/*
 * Checks the page's side of signing without a real bridge: `signHash` posts into an array, and
 * `answer` passes a made-up reply straight to `onSignature`. The cases turn on what the page keeps
 * between the two calls, namely the pending request, the keys already signed and the last error.
 * Order matters, since each press that gets through replaces the pending request.
 */
import { describe, expect, test } from 'vitest';
import type { Unsigned } from '../sign-messages';
import { onSignature, type PortalWindow, signHash } from './page-hook';

const [A, B] = ['a', 'b'].map((name) => ({ hash: Buffer.alloc(32, name).toString('base64'), data: name }));

/** A portal page that keeps what was posted and what its callback got. */
function portal(globals: Partial<PortalWindow> = {}) {
  const posted: { digests: string[]; idempotency_key: string }[] = [];
  const received: string[] = [];
  /** What the panel has to tell the owner. */
  const unsigned: string[] = [];
  const page = {
    location: { origin: 'https://portal.example' },
    // Requests and notices to the panel leave through the same `postMessage`, so the source tells
    // them apart.
    postMessage: (message: never) => {
      const { source, error } = message as Unsigned;
      if (source === 'quorvalen-unsigned') unsigned.push(error);
      else posted.push(message);
    },
    componentCallback: (signatures: string) => received.push(signatures),
    ...globals,
  } as unknown as PortalWindow;
  /** The bridge's answer to the request at that place. */
  function answer(index: number, signatures: string[], more = {}) {
    // The reply repeats the digests and key of the chosen request, as `onSignature` matches by
    // digests. That lets a test answer an older press after a newer one.
    const { digests, idempotency_key } = posted[index]!;
    const answer = { source: 'quorvalen-signature', digests, idempotency_key, signatures, error: '' };
    return onSignature(page, { ...answer, ...more });
  }
  return { page, posted, received, unsigned, answer };
}

// Unreadable lists become empty ones, hence the same error for the first three. 101 items exceed
// `MAX_BATCH`, and one bad item refuses the whole list.
test.each([
  ['no list', undefined, 'NO_DIGESTS'],
  ['a text that is not JSON', '[', 'NO_DIGESTS'],
  ['JSON that is no list', '{}', 'NO_DIGESTS'],
  ['one item too many', Array(101).fill(A), 'TOO_MANY_DIGESTS'],
  ['an item without a digest', [A, { data: 'x' }], 'INVALID_DIGEST'],
])('%s is refused and nothing is posted', (_case, dataHashToBeSignedList, error) => {
  const { page, posted } = portal({ dataHashToBeSignedList });
  expect(signHash(page)).toEqual({ ok: false, error, signed: false });
  expect(posted).toEqual([]);
});

test('the signatures of a whole list reach the portal in its order', () => {
  // B stands twice on purpose: duplicates must be neither merged nor reordered, as the portal gets
  // bare signatures without digests.
  const { page, posted, received, answer } = portal({ dataHashToBeSignedList: JSON.stringify([B, A, B]) });
  expect(signHash(page)).toMatchObject({ ok: true, count: 3 });
  expect(posted).toMatchObject([{ signables: [B, A, B] }]);
  expect(answer(0, ['sb', 'sa', 'sb'])).toBe(true);
  expect(received).toEqual(['[{"signature":"sb"},{"signature":"sa"},{"signature":"sb"}]']);
});

describe('an answer', () => {
  test('for a document pressed before the present one is not handed over', () => {
    const { page, received, unsigned, answer } = portal();
    signHash(page, A);
    signHash(page, B);
    // The pending digests are B's by now, so A's reply doesn't match. It is complete in itself,
    // with one signature for one digest, which makes it a changed document and not a wrong count.
    expect(answer(0, ['sa'])).toBe(false);
    expect(unsigned).toEqual(['DOCUMENT_CHANGED']);
    expect(answer(1, ['sb'])).toBe(true);
    expect(received).toEqual(['[{"signature":"sb"}]']);
  });

  test('is held back while the page shows another document, and comes with the next press', () => {
    const { page, received, unsigned, answer } = portal({ dataHashToBeSignedList: [A] });
    signHash(page);
    page.dataHashToBeSignedList = [B];
    // Here the digests do match; what differs is the page's list, compared with the one noted at
    // the press.
    expect(answer(0, ['sa'])).toBe(false);
    expect(unsigned).toEqual(['DOCUMENT_CHANGED']);
    page.dataHashToBeSignedList = [A];
    signHash(page);
    expect(answer(1, ['sa'])).toBe(true);
    expect(received).toEqual(['[{"signature":"sa"}]']);
  });

  test('still arrives after the same list was pressed again and refused', () => {
    const { page, received, answer } = portal();
    signHash(page, A);
    signHash(page, A);
    // An error reply without signatures leaves the pending request in place, so the first reply,
    // with the same digest, still fits.
    answer(1, [], { error: 'IN_FLIGHT', tries_left: 3 });
    expect(page.__quorvaLastError).toEqual({ error: 'IN_FLIGHT', halted: false, tries_left: 3 });
    expect(answer(0, ['sa'])).toBe(true);
    expect(received).toHaveLength(1);
  });

  // The first has one signature for two digests, the second the right number but an empty one;
  // neither may reach the callback in part.
  test.each([[['sa']], [['sa', '']]])(
    'with the signatures %j for two documents is an error',
    (signatures) => {
      const { page, received, answer } = portal();
      signHash(page, [A, B]);
      expect(answer(0, signatures)).toBe(false);
      expect(page.__quorvaLastError?.error).toBe('SIGNATURE_COUNT_MISMATCH');
      expect(received).toEqual([]);
    },
  );
});

test('only a list whose items carry keys is refused once it was signed', () => {
  const { page, posted, answer } = portal();
  const keyed = { ...A, idempotency_key: 'k1' };
  // A goes through twice because without a key nothing is remembered. The third round stores `k1`
  // when its answer arrives, so the fourth press is refused before posting and the count stays at
  // 3.
  for (const [index, item] of [A, A, keyed].entries()) {
    expect(signHash(page, item).ok).toBe(true);
    answer(index, ['sa']);
  }
  expect(signHash(page, keyed)).toMatchObject({ error: 'DUPLICATE' });
  expect(posted).toHaveLength(3);
});
