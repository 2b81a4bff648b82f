import type { PortalHudState } from '../runner/portal-hud';
import type { BroadcastsReply } from './account/broadcasts';
import type { DiagEvent, DiagReply } from './account/diagnostics';
import type { LinkReply } from './account/link';
import type { ArmPinReply } from './sign-gate/arm-pin';
import type { Refusal, SignReply } from './sign-gate/sign-reply';
import type { SignRequest } from './sign-gate/sign-request';
import type { ForgetPinReply, TokenStatus } from './signing-app/token-status';

/** What pages, the tax portal's panel and the account server's sync page ask of the core. */

declare module '../shared/messages' {
  interface Messages {
    'token-status': { reply: TokenStatus };
    'forget-pin': { reply: ForgetPinReply };
    'arm-pin': { request: { pin: string }; reply: ArmPinReply };
    'clear-halt': { reply: { ok: true } | Refusal };
    sign: { request: SignRequest; reply: SignReply };

    'link-account': { request: { token: string; email: string }; reply: LinkReply };
    'unlink-account': { reply: { ok: true } | Failure };
    'refresh-broadcasts': { reply: BroadcastsReply };
    /** Without `event` the message itself is the event. */
    'diag-log': { request: { event: DiagEvent } | DiagEvent; reply: DiagReply };

    'portal-hud-arm-pin': { request: { pin: string }; reply: ArmPinReply };
    /** `pin_armed`: a PIN waits for the next press of the sign button. */
    'portal-hud-sync': { reply: { ok: true; state: PortalHudState; pin_armed: boolean } };
    'portal-open-app': { reply: { ok: true } };
    'welcome-portal-status': { reply: { ok: true; portalOpen: boolean; portalLoggedIn: boolean } };
  }
}
