import { PORTAL_ORIGINS } from '../../core/senders';
import type { SignRequest } from '../../core/sign-gate/sign-request';
import { fieldsOf, listOf, textOf } from '../../shared/records';
import { send } from '../../shared/view/send';
import type { SignatureAnswer } from '../sign-messages';

/** Passes the page hook's requests on to the worker; each gets exactly one answer. */
export function relaySignRequests(): void {
  window.addEventListener('message', (event) => {
    const request = fieldsOf(event.data);
    const isOwnPage = event.source === window && PORTAL_ORIGINS.includes(event.origin);
    if (!isOwnPage || request.source !== 'quorvalen-sign') return;
    const digests = listOf(request.digests);
    // The sign gate examines both lists.
    const asked = { digests, signables: listOf(request.signables) } as SignRequest;
    void send('sign', asked).then((reply) => {
      const answer: SignatureAnswer = {
        source: 'quorvalen-signature',
        digests,
        idempotency_key: textOf(request.idempotency_key),
        ...outcomeOf(reply),
      };
      window.postMessage(answer, event.origin);
    });
  });
}

function outcomeOf(reply: unknown) {
  const { signatures, error, halted, tries_left = null } = fieldsOf(reply);
  return {
    signatures: listOf(signatures),
    error: reply === undefined ? 'EXTENSION_UNAVAILABLE' : textOf(error),
    halted: halted === true,
    tries_left,
  };
}
