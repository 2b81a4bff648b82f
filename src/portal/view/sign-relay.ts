import type { SignRequest } from '../../core/sign-gate/sign-request';
import { platform } from '../../shared/platform';
import { isRecent } from '../../shared/recent';
import { fieldsOf, listOf, numberOf, textOf } from '../../shared/records';
import { TAX_PORTAL } from '../../shared/settings';
import { send } from '../../shared/view/send';
import { documentsIn, type Press } from '../press';
import { SIGN_BUTTON, type SignatureAnswer } from '../sign-messages';

const UNAVAILABLE = 'EXTENSION_UNAVAILABLE';
/** The page hook asks at once, but a busy page may hand its message on late. */
const PRESS_MS = 5000;

/**
 * Passes the page hook's requests on to the worker; each gets exactly one answer. `show` hears what
 * becomes of each press, also of one that never came as far as a request.
 */
export function relaySignRequests(show: (press: Press) => void): void {
  const fail = (error: string, more: { triesLeft?: number | null; halted?: boolean } = {}) =>
    show({ state: 'failed', error, ...more, at: Date.now() });

  platform.runtime.onMessage.addListener((message: unknown) => {
    const { type, host } = fieldsOf(message);
    if (type === 'qv-token-owner-asked') show({ state: 'asked', host: textOf(host), at: Date.now() });
  });

  /** When the owner pressed the sign button, until a request came of it; any script of the page may send those. */
  let pressedAt = 0;
  const takePress = () => {
    const pressed = isRecent(pressedAt, PRESS_MS);
    pressedAt = 0;
    return pressed;
  };
  window.addEventListener(
    'click',
    ({ isTrusted, target }) => {
      if (isTrusted && target instanceof Element && target.closest(`#${SIGN_BUTTON}`)) pressedAt = Date.now();
    },
    true,
  );

  window.addEventListener('message', (event) => {
    const message = fieldsOf(event.data);
    if (event.source !== window || event.origin !== TAX_PORTAL.origin) return;
    if (message.source === 'quorvalen-unsigned') fail(textOf(message.error));
    if (message.source === 'quorvalen-sign') void relay(message, event.origin);
  });

  async function relay(request: Record<string, unknown>, origin: string) {
    const digests = listOf(request.digests);
    const signables = listOf(request.signables);
    const documents = documentsIn(signables);
    show({ state: 'signing', documents, at: Date.now() });
    // The sign gate examines both lists.
    const sent = { digests, signables, pressed: takePress() } as SignRequest;
    const outcome = outcomeOf(await send('sign', sent));
    // The page can't tell the two apart, but its owner can: only an update takes the script's extension away.
    if (outcome.error === UNAVAILABLE && platform.runtime?.id) fail('WORKER_ENDED');
    else if (outcome.error)
      fail(outcome.error, { triesLeft: numberOf(outcome.tries_left), halted: outcome.halted });
    else show({ state: 'signed', documents, at: Date.now() });
    const answer: SignatureAnswer = {
      source: 'quorvalen-signature',
      digests,
      idempotency_key: textOf(request.idempotency_key),
      ...outcome,
    };
    window.postMessage(answer, origin);
  }
}

function outcomeOf(reply: unknown) {
  const { signatures, error, halted, tries_left = null } = fieldsOf(reply);
  return {
    signatures: listOf(signatures),
    error: reply === undefined ? UNAVAILABLE : textOf(error),
    halted: halted === true,
    tries_left,
  };
}
