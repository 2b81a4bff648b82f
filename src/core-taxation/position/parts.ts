/*
 * Turns the portal's raw answers into the parts of a position, one parser for each collection.
 * When a collection is among the unread and an earlier position is given, its earlier part is kept
 * instead, so a failed read doesn't look like an empty answer. The taxpayer is merged field by
 * field, since no single read covers it.
 */
import type { Fields } from '../../shared/records';
import {
  contractAccountsFrom,
  invoicesFrom,
  paymentsFrom,
  type SapContractAccount,
  type SapInvoiceRow,
  type SapPaymentDoc,
} from './accounts';
import {
  accountAlertsFrom,
  correspondencesFrom,
  notificationsFrom,
  type SapAlert,
  type SapCorrespondence,
} from './alerts';
import { bundlesFrom, type SapBundle } from './bundles';
import type { Read } from './collections';
import { parseContractObjects, type SapTaxLiability } from './liabilities';
import { portalObligationsFrom, type SapObligation } from './obligations';
import { type SapTaxpayer, taxpayerFrom } from './taxpayer';

/** What comes straight from the portal's answers; all else of a position is worked out from it. */
export interface Parts {
  taxpayer: SapTaxpayer;
  taxLiabilities: SapTaxLiability[];
  bundles: SapBundle[];
  portalObligations: SapObligation[];
  accountAlerts: SapAlert[];
  notifications: SapAlert[];
  correspondences: SapCorrespondence[];
  contractAccounts: SapContractAccount[];
  invoices: SapInvoiceRow[];
  payments: SapPaymentDoc[];
}

/** What couldn't be read this time stays as it was before, where that is known. */
export function partsFrom(raw: Fields, now: Date, unread: readonly Read[], before?: Parts): Parts {
  // `fresh` is a function so that nothing is parsed when the earlier part is kept. That part is
  // returned as it is, with nothing worked out again for `now`. On a first run there is no
  // `before`, and even an unread collection is parsed from what `raw` holds.
  const part = <K extends keyof Parts>(name: K, read: Read, fresh: () => Parts[K]): Parts[K] =>
    before && unread.includes(read) ? before[name] : fresh();

  // Worked out ahead of the rest because the invoices are parsed with it. If the accounts were
  // unread, new invoices are matched with the earlier accounts.
  const contractAccounts = part('contractAccounts', 'ContractAccounts', () =>
    contractAccountsFrom(raw.contractAccounts),
  );
  return {
    taxpayer: completed(taxpayerFrom(raw), unread, before?.taxpayer),
    taxLiabilities: part('taxLiabilities', 'ContractObjects', () =>
      parseContractObjects(raw.contractObjects, now),
    ),
    bundles: part('bundles', 'FormBundles', () => bundlesFrom(raw.formBundles)),
    portalObligations: part('portalObligations', 'FilingObligations', () =>
      portalObligationsFrom(raw.filingObligations, now),
    ),
    accountAlerts: part('accountAlerts', 'AccountAlerts', () => accountAlertsFrom(raw.accountAlerts)),
    notifications: part('notifications', 'TRMNotificationSet', () => notificationsFrom(raw.trmNotifications)),
    correspondences: part('correspondences', 'Correspondences', () =>
      correspondencesFrom(raw.correspondences),
    ),
    contractAccounts,
    invoices: part('invoices', 'Invoices', () => invoicesFrom(raw.invoices, contractAccounts)),
    payments: part('payments', 'PaymentDocuments', () => paymentsFrom(raw.payments)),
  };
}

/** The taxpayer's fields come from several reads. */
function completed(read: SapTaxpayer, unread: readonly Read[], before?: SapTaxpayer): SapTaxpayer {
  // The tax number falls back whenever it is empty, whichever read failed. The other two fields
  // fall back by the read they come from, so an empty value that was really read replaces the old
  // one.
  if (!before) return read;
  return {
    ...read,
    tin: read.tin || before.tin,
    taxOffice: unread.includes('TaxpayerProfile') ? before.taxOffice : read.taxOffice,
    subscActive: unread.includes('TINSet') ? before.subscActive : read.subscActive,
  };
}
