import type { ArmPinReply } from '../core/sign-gate/arm-pin';
import type { TokenStatus } from '../core/signing-app/token-status';
import type { PortalHudState } from '../submissions/portal-hud';

/** What pages and the panel on the tax portal ask. */

declare module '../shared/messages' {
  interface Messages {
    'token-status': { reply: TokenStatus };
    'arm-pin': { request: { pin: string }; reply: ArmPinReply };
    'portal-hud-arm-pin': { request: { pin: string }; reply: ArmPinReply };
    /** `pin_armed`: the next press of the sign button has a PIN. */
    'portal-hud-sync': { reply: { ok: true; state: PortalHudState; pin_armed: boolean; halted: boolean } };
    'portal-open-app': { reply: { ok: true } };
    'welcome-portal-status': { reply: { ok: true; portalOpen: boolean; portalLoggedIn: boolean } };
    'portal-activity-dismiss': { reply: { ok: true } };
  }
}
