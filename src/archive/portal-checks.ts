import { KEY_PORTAL_RIN_VERIFIED } from '../company/records';
import { ensureLoggedInPortal } from '../logins/logged-in-tab';
import type { Failure, Incoming } from '../shared/messages';
import { textOf } from '../shared/records';
import { localArea, storageSet } from '../shared/storage';
import { digitsOf } from '../shared/typed-figure';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { checkMonthCompleteness } from './completeness';
import { ownReceipts } from './job/own-receipts';
import { portalTab } from './job/portal-tab';
import { tellQueue } from './job/tell-queue';
import type { MonthCheckReply, VerifiedRinReply } from './messages';
import { KEY_MONTH_COMPLETENESS } from './records';
import { rereadDocument } from './reread-document';

/** Whose the open portal login is; it proves that the owner is who he says. */
export async function runPortalVerifyRin(): Promise<VerifiedRinReply | Failure> {
  const found = await ensureLoggedInPortal({ mayOpen: false });
  if (!found.ok) return { ok: false, error: found.error };
  const rin = digitsOf(found.session.taxRin);
  if (!rin) return { ok: false, error: 'PORTAL_LOGIN_REQUIRED' };
  if (rin.length !== 9) return { ok: false, error: 'INVALID_PORTAL_RIN' };
  const method = 'eta_portal_oidc';
  const proof = { [KEY_PORTAL_RIN_VERIFIED]: { rin, verifiedAt: Date.now(), method } as const };
  await storageSet(localArea(), proof).catch(() => undefined);
  return { ok: true, rin, taxRin: rin, method };
}

/** Asks the portal whether the archive has all of a month. */
export async function runPortalMonthCompleteness(
  message: Incoming<'portal-month-completeness'>,
): Promise<MonthCheckReply | Failure> {
  const found = await ensureLoggedInPortal({ mayOpen: true });
  if (!found.ok) return { ok: false, error: found.error };
  const tab = portalTab(found, false);
  try {
    const taxRin = tab.taxRin || textOf(message.taxRin) || 'default';
    const answer = await checkMonthCompleteness({
      taxRin,
      monthKey: textOf(message.monthKey),
      fetchPortal: tab.fetchPortal,
      sentReceipts: ownReceipts,
      onStored: tellQueue,
      onSessionExpired: tab.renew,
    });
    const record = { ...answer, taxRin };
    await storageSet(localArea(), { [KEY_MONTH_COMPLETENESS]: record }).catch(() => undefined);
    return record;
  } finally {
    await tab.close();
  }
}

/** The archive is that of whoever is logged in: another company's invoice isn't found there. */
export async function runPortalDocument({
  uuid,
  monthKey,
}: Incoming<'portal-document'>): Promise<{ ok: true; document: LedgerDocument } | Failure> {
  const found = await ensureLoggedInPortal({ mayOpen: false });
  if (!found.ok) return { ok: false, error: found.error };
  const { taxRin, fetchPortal } = portalTab(found, false);
  const asked = { uuid: textOf(uuid), monthKey: textOf(monthKey) };
  const document = await rereadDocument({ taxRin, fetchPortal }, asked);
  return document ? { ok: true, document } : { ok: false, error: 'NOT_FOUND' };
}
