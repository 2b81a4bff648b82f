import { platform, type Sender } from '../shared/platform';
import { TAX_PORTAL } from '../shared/settings';

/**
 * The runner passes this record to the sign gate in place of a sender. It is compared by identity,
 * so no message from outside can pass for it.
 */
export const INTERNAL_SENDER = { internal: true } as const;

/** Likewise for a paired device, whose request the token's owner has just approved. */
export const APPROVED_DEVICE = { internal: true } as const;

function ownId(): string {
  return platform.runtime.id ?? '';
}

/** The sender's exact origin; the browser leaves it out for some senders, whose address then tells it. */
function senderOrigin(sender: Sender | undefined): string {
  if (!sender) return '';
  if (sender.origin) return sender.origin;
  const origin = /^[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i.exec(sender.url ?? '');
  return origin ? origin[0].toLowerCase() : '';
}

/** Only the extension's own pages pass; its content scripts carry the same id but a web origin. */
export function isOwnExtensionPage(sender: Sender | undefined): boolean {
  return isOwnScriptOn(sender, `chrome-extension://${ownId()}`);
}

/** Only the extension's own scripts running on the origin pass. */
export function isOwnScriptOn(sender: Sender | undefined, origin: string): boolean {
  return ownId() !== '' && sender?.id === ownId() && senderOrigin(sender) === origin;
}

/** Only the extension's own script on the tax portal passes. */
export function isPortalScript(sender: Sender | undefined): boolean {
  return isOwnScriptOn(sender, TAX_PORTAL.origin);
}

export function isPortalTopFrame(sender: Sender | undefined): boolean {
  return isPortalScript(sender) && !sender?.frameId;
}
