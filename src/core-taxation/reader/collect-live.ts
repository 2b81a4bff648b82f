/*
 * Reads an account's lists from the portal, one request at a time, and turns them into a snapshot.
 * The login found in the page, or else the first account the portal lists, decides whose data is
 * asked for. A failure in a required list can end the reading, while other lists come back empty
 * and may be noted as unread. Once the lists are in, a few returns get their figures added to the
 * same raw record, before the snapshot is made from it.
 */
import { fieldsOf } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import { PORTAL_ID, SUBSCRIPTION_SERVICE } from '../portals';
import { bundlesFrom, type SapBundle } from '../position/bundles';
import type { Read, SapRawCollections } from '../position/collections';
import type { FormSummaries } from '../position/form-summaries';
import { normalizeSapSnapshot, type SapSnapshot } from '../position/snapshot';
import { accountListAddress, accountsAddress, entityAddress, RETURNS_QUERY } from './addresses';
import { type ClientOptions, createPoliteClient, type PoliteClient } from './client';
import { loginOfPage, type PortalPage } from './page-runtime';
import { fetchParsedSummaryForBundle, mayAnswerLater } from './read-return';

export interface CollectorOptions extends Omit<ClientOptions, 'isCancelled'> {
  window?: PortalPage;
}

export interface LiveOptions extends CollectorOptions {
  cachedFormSummaries?: FormSummaries;
  skipFormSummaries?: boolean;
  maxAnnualSummaries?: number;
  maxVatSummaries?: number;
}

export type Collected =
  | { ok: true; raw: SapRawCollections; snapshot: SapSnapshot }
  | { ok: false; error: 'SAP_NOT_LOGGED_IN_OR_NO_ACCOUNT' };

/** The portal hears one reading at a time: one whose worker has ended stops here once the next begins. */
export function clientInPage(options: CollectorOptions): PoliteClient {
  const page = options.window ?? (globalThis as PortalPage);
  const reading = {};
  // Overwriting the mark cancels whichever reading set it before, at that one's next check. Make
  // one client per reading, since a second would stop the first.
  page.__quorvaSapReading = reading;
  return createPoliteClient({
    fetchFn: page.fetch?.bind(page),
    ...options,
    isCancelled: () => page.__quorvaSapSyncCancel === true || page.__quorvaSapReading !== reading,
  });
}

/** What isn't missing because the portal says that it doesn't offer it. */
const EVERYBODY_HAS: readonly Read[] = ['ContractObjects', 'FormBundles', 'FilingObligations', 'Invoices'];

const LETTER_FIELDS =
  'DocumentID,AccountID,ContractAccountID,CorrespondenceTypeID,CreatedDate,MimeType,Description';
const INVOICE_FIELDS =
  'InvoiceID,ContractAccountID,InvoiceDescription,InvoiceDate,DueDate,AmountDue,AmountPaid,AmountRemaining,Currency,InvoiceStatusID,FormBundleID';
const PAYMENT_FIELDS =
  'PaymentDocumentID,PaymentMethodDescription,ExecutionDate,Amount,Currency,PaymentStatusID,FormBundleID';

/** Reads the whole position of the taxpayer who is logged in here, and the figures of his newest returns. */
export async function collectLiveFromSapTab(options: LiveOptions = {}): Promise<Collected> {
  const client = clientInPage(options);
  const login = loginOfPage(options.window ?? (globalThis as PortalPage));
  const { erpServiceUrl: erp, zgwServiceUrl: helps } = login;
  const account = login.accountId
    ? fieldsOf(login.account)
    : fieldsOf((await client.getJson('Accounts', accountsAddress(erp))).rows[0]);
  const accountId = login.accountId || trimmed(account.AccountID);
  if (!accountId) return { ok: false, error: 'SAP_NOT_LOGGED_IN_OR_NO_ACCOUNT' };

  const unread: Read[] = [];
  // A required read throws when the portal fails, though 400, 404 and 501 still give no rows. As
  // examples, a 404 on AccountAlerts isn't noted as unread but a 503 is; on Invoices both are.
  const read = async (name: Read, address: string, { required = false, isList = true } = {}) => {
    const { ok, status, rows, data } = await client.getJson(name, address, { optional: !required });
    // Half an answer holds no list, which is another thing than an empty one.
    if (ok && isList && !Array.isArray(fieldsOf(data).results)) {
      // The client turns an object without results into one row, so without this check it would
      // pass for a list of one.
      unread.push(name);
      return [];
    }
    if (!ok && (EVERYBODY_HAS.includes(name) || mayAnswerLater(status))) unread.push(name);
    return rows;
  };
  const list = (name: Read, query: Parameters<typeof accountListAddress>[3], required = false) =>
    read(name, accountListAddress(erp, accountId, name, query), { required });
  // A single entity has no results array, so the list check is off and the client's one row is
  // unwrapped.
  const entity = async (name: Read, address: string) =>
    fieldsOf((await read(name, address, { isList: false }))[0]);

  // Each await ends before the next property is evaluated. The client has no queue of its own, so
  // starting these together would send overlapping requests. The cached summaries are copied,
  // which keeps later additions out of the caller's object.
  const raw: SapRawCollections = {
    portalId: PORTAL_ID,
    accountId,
    account: {
      AccountID: trimmed(account.AccountID) || accountId,
      FullName: trimmed(account.FullName) || trimmed(account.Name1),
    },
    erpServiceUrl: erp,
    zgwServiceUrl: helps,
    // One after the other, in this order.
    contractObjects: await list('ContractObjects', { expand: 'ContractObjectFacts' }),
    formBundles: await list('FormBundles', RETURNS_QUERY, true),
    filingObligations: await list('FilingObligations', { expand: 'Period' }, true),
    accountAlerts: await list('AccountAlerts', {}),
    trmNotifications: await read('TRMNotificationSet', `${helps}/TRMNotificationSet?$format=json`),
    correspondences: await list('Correspondences', { select: LETTER_FIELDS }),
    contractAccounts: await list('ContractAccounts', { expand: 'ContractAccountBalance' }),
    invoices: await list('Invoices', { select: INVOICE_FIELDS }),
    payments: await list('PaymentDocuments', { select: PAYMENT_FIELDS, top: 100 }),
    profile: await entity('TaxpayerProfile', entityAddress(helps, 'TaxpayerProfileSet', accountId)),
    tinInfo: await entity('TINSet', entityAddress(SUBSCRIPTION_SERVICE, 'TINSet', accountId)),
    syncedAt: Date.now(),
    formSummaries: { ...options.cachedFormSummaries },
  };
  if (!options.skipFormSummaries)
    await readNewest(client, erp, bundlesFrom(raw.formBundles), raw.formSummaries, options);
  // Taken after the returns are read, so that their requests count too.
  raw.requestStats = { ...client.getStats(), unread };
  return { ok: true, raw, snapshot: normalizeSapSnapshot(raw) };
}

/** Adds the newest returns that aren't known yet; the older ones come in batches. */
async function readNewest(
  client: PoliteClient,
  service: string,
  bundles: readonly SapBundle[],
  summaries: FormSummaries,
  options: LiveOptions,
): Promise<void> {
  // Shared across the loop: once the form for a kind of return is found, later returns of that
  // kind skip the lookup.
  const cache = {};
  try {
    for (const bundle of newestReturns(bundles, summaries, options)) {
      const summary = await fetchParsedSummaryForBundle(client, service, bundle, cache);
      // Without a summary no entry is made, so the return stays unknown and can be asked for again
      // later.
      if (summary) summaries[bundle.bundleId] = summary;
    }
  } catch {
    // The lists are whole. What stops the reader here stops it again when it goes on with the returns.
  }
}

/**
 * Keeps the order it is given, so the bundles must come newest first for the newest to be picked.
 */
function newestReturns(
  bundles: readonly SapBundle[],
  summaries: FormSummaries,
  { maxAnnualSummaries = 6, maxVatSummaries = 2 }: LiveOptions,
): SapBundle[] {
  const latestOf = (wanted: string) => {
    const periods = new Set<string>();
    // The filter remembers periods as it goes: a second filed return for the same period is
    // dropped, even when the first is already known.
    return bundles.filter(({ category, isFiled, bundleId, periodKey }) => {
      const isLatest =
        category === wanted && isFiled && bundleId !== '' && periodKey !== '' && !periods.has(periodKey);
      if (isLatest) periods.add(periodKey);
      return isLatest;
    });
  };
  const isUnknown = ({ bundleId }: SapBundle) => !summaries[bundleId];
  // With 8 annual returns of which 6 are known, the other 2 are read, because known ones go before
  // the cut. For vat10 the cut comes first: if the 2 latest periods are known, nothing older is
  // read.
  return [
    ...latestOf('annual').filter(isUnknown).slice(0, maxAnnualSummaries),
    ...latestOf('vat10').slice(0, maxVatSummaries).filter(isUnknown),
  ];
}
