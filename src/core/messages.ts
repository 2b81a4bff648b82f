import type { BroadcastsReply } from './account/broadcasts';
import type { DiagEvent, DiagReply } from './account/diagnostics';
import type { LinkReply } from './account/link';
import type { Refusal, SignReply } from './sign-gate/sign-reply';
import type { SignRequest } from './sign-gate/sign-request';
import type { ForgetPinReply } from './signing-app/token-status';

/** What pages and the account server's sync page ask of the core. */

declare module '../shared/messages' {
  interface Messages {
    'forget-pin': { reply: ForgetPinReply };
    'clear-halt': { reply: { ok: true } | Refusal };
    sign: { request: SignRequest; reply: SignReply };

    'link-account': { request: { token: string; email: string }; reply: LinkReply };
    'unlink-account': { reply: { ok: true } | Failure };
    'refresh-broadcasts': { reply: BroadcastsReply };
    /** Without `event` the message itself is the event. */
    'diag-log': { request: { event: DiagEvent } | DiagEvent; reply: DiagReply };
  }
}
