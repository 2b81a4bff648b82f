import { readCertTaxId } from '../../core/signing-app/token-status';
import { isLoggedIn } from '../../portal/calls/answers';
import { portalSession } from '../../portal/calls/portal-call';
import { queueItems } from '../../queue/items-store';
import type { QueueItem } from '../../queue/records';
import type { Incoming } from '../../shared/messages';
import type { Sender } from '../../shared/platform';
import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { areDifferent, likenessOf } from '../portal/likeness';
import { likenessIn, readSignable } from './signing-data';

/**
 * Whether a request of the portal's own page may be signed with the saved PIN: each new document of it is
 * an invoice that the owner approved, as far as its content is known here, and the company logged in there
 * is the token's. Never rejects.
 */
export async function portalPageMayUseSavedPin(
  sender: Sender,
  request: Incoming<'sign'>,
  digests: readonly string[],
  newDigests: readonly string[],
): Promise<boolean> {
  try {
    const tabId = sender.tab?.id;
    const signables = listOf(request.signables);
    if (tabId === undefined || signables.length !== digests.length) return false;
    const approved = await approvedInvoices();
    for (const [place, digest] of digests.entries()) {
      if (!newDigests.includes(digest)) continue;
      const { data, hash } = fieldsOf(signables[place]);
      const entry = await readSignable(asText(data), asText(hash));
      if (typeof entry === 'string' || entry.digest !== digest) return false;
      const meant = approved.findIndex(
        (item) => item.internal_id === entry.internalId && isContentOf(item, asText(data)),
      );
      if (meant < 0) return false;
      // Each approval counts once.
      approved.splice(meant, 1);
    }
    const session = await portalSession(tabId);
    if (!isLoggedIn(session) || !session.taxRin) return false;
    const certificate = await readCertTaxId();
    return certificate.ok && certificate.tax === session.taxRin;
  } catch {
    return false;
  }
}

async function approvedInvoices(): Promise<QueueItem[]> {
  return [...(await queueItems()).values()].filter(
    ({ status, legacy, doc_kind, problems = [] }) =>
      (status === 'approved' || status === 'signing') &&
      !legacy &&
      doc_kind !== 'receipt' &&
      problems.length === 0,
  );
}

/** The portal's form may round and order differently; buyer and total tell. The account server keeps the document. */
function isContentOf({ document }: QueueItem, data: string): boolean {
  if (!document) return true;
  const approved = likenessOf(document);
  const signed = likenessIn(data);
  return (
    signed?.total !== undefined &&
    signed.buyerId === approved.buyerId &&
    (signed.buyerId !== '' || signed.buyer === approved.buyer) &&
    !areDifferent(signed, approved)
  );
}
