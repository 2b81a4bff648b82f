import { toBase64 } from '../../shared/bytes';
import { type Bytes, randomBytes, utf8 } from '../crypto/ciphers';
import { inviteMaterial, unwrapInvite, wrapForDevice, wrapForInvite } from '../crypto/wraps';
import type { CompanyKey } from './company-key';
import { ensureDeviceKey } from './device-key';

/** The ways in which the company's key reaches another of its devices. */

/** The six digits that this device and its peer both show, whichever of them computes it. */
export async function cdkConfirmDevice({ cdk, epoch, companyId }: CompanyKey, peerPub: Uint8Array) {
  const { spki } = await ensureDeviceKey();
  const [own, peer] = [toBase64(spki), toBase64(peerPub)];
  const text = utf8([companyId, epoch, ...(own < peer ? [own, peer] : [peer, own])].join('|'));
  const digest = new DataView(await crypto.subtle.digest('SHA-256', text));
  const sas = String(digest.getUint32(0) % 1_000_000).padStart(6, '0');
  return { sas, epoch, wrapped: await wrapForDevice(cdk, peerPub) };
}

/** The secret stands in the link's fragment alone, which browsers send to no server. */
export async function cdkCreateInvite({ cdk, epoch }: CompanyKey) {
  const { id, secret } = inviteMaterial();
  return { id, fragment: `#k=${secret}&i=${id}`, wrapped: await wrapForInvite(cdk, secret), epoch };
}

export async function cdkAcceptInvite(fragment: string, wrapped: Bytes): Promise<Bytes> {
  const secret = invitePart(fragment, 'k');
  if (!secret) throw new Error('INVITE_SECRET_MISSING');
  return unwrapInvite(wrapped, secret);
}

/** "k" the secret and "i" the invite's id of a link, of its fragment, or of what was copied of it. */
export function invitePart(text: string, name: 'k' | 'i'): string {
  const fragment = text.slice(text.indexOf('#') + 1);
  return new RegExp(`(?:^|&)${name}=([^&]*)`).exec(fragment)?.[1] ?? '';
}

export interface Recipient {
  id?: string;
  /** The public key of the device; one without gets no key. */
  pub?: Uint8Array;
}

/**
 * A key for the next epoch, for the devices that stay; to be put in place by the caller. Published without one here:
 * the extension never takes a device out.
 */
export async function cdkRotateEpoch(currentEpoch: number, recipients: readonly Recipient[]) {
  const cdk = randomBytes(32);
  const wraps = recipients.map(async ({ id, pub }, index) =>
    pub ? [{ id: id ?? String(index), blob: await wrapForDevice(cdk, pub) }] : [],
  );
  return { epoch: (currentEpoch || 1) + 1, cdk, wraps: (await Promise.all(wraps)).flat() };
}
