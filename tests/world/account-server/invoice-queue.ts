/*
 * Keeps a queue of invoices in memory and moves them through approval, signing, submission and
 * verdict. `answer` names the operation, records it, offers it to `intercept`, and otherwise lets
 * `operate` run the matching handler on the shared `items`. An invoice normally has to be approved
 * before it can be claimed, and claimed before a result is taken; a verdict needs a submission.
 * The handlers check the status before they change anything, and a refusal comes back as an error
 * code. Listings go through `handedOut`, which leaves out the document and the claim token.
 */
import { randomBytes } from 'node:crypto';
import type { Answer, WorldRequest } from '../system';
import { type InvoiceDocument, invoiceDocument } from './invoice-document';

type Fields = Record<string, unknown>;

/** One invoice of the queue as the server keeps it; what it hands out beside it is made on the way. */
export interface QueuedInvoice {
  id: string;
  seq: number;
  source: string;
  internal_id: string;
  doc_kind: 'invoice' | 'receipt';
  status: string;
  problems: string[];
  document: InvoiceDocument | Fields;
  claim_token: string;
  /**
   * Milliseconds on the server's clock, as `now` gives them; 0 stands for no lease.
   */
  lease_until: number;
  eta_uuid: string;
  [more: string]: unknown;
}

const LEASE_MS = 10 * 60_000;
/**
 * The statuses in which the owner may still decide. `approved` is among them, so an approval can
 * be repeated or turned into a rejection; an invoice in signing, submitted, valid or cancelled is
 * out of reach.
 */
const DECIDABLE = ['queued_review', 'ready_for_sign', 'failed', 'invalid', 'rejected', 'approved'];

/** The invoices that wait on the account server, with its rules for who may do what to them. */
export class InvoiceQueue {
  items: QueuedInvoice[] = [];
  /** Tax ids of the companies that belong to the account. */
  companies: string[] = ['123456789'];
  feedPageSize = 50;
  /** Its table lists only so many of the newest. */
  tableSize = 600;
  /** How far the devices' clocks are behind the server's. */
  clockAheadMs = 0;
  /** What reached the queue, in order: "feed", "table", "approve", "claim" and so on. */
  calls: { operation: string; fields: Fields }[] = [];
  /** Gives the answer in the queue's place, or waits before it; undefined lets the queue answer. */
  intercept: (operation: string, fields: Fields) => Answer | undefined | Promise<Answer | undefined> = () =>
    undefined;

  /** Queues an invoice; whatever is given replaces its defaults. */
  add(given: Partial<QueuedInvoice> = {}): QueuedInvoice {
    // Counts on from the last item and not from the length, so `items` must stay in ascending
    // order of `seq`. The first invoice of an empty queue gets 1.
    const seq = (this.items.at(-1)?.seq ?? 0) + 1;
    const internal_id = given.internal_id ?? `INV-${String(seq).padStart(4, '0')}`;
    // The default amounts agree with each other: `seq` 3 gives a net of 300, a VAT of 42 and a
    // total of 342. Since `given` is spread last and the document is built beforehand, a replaced
    // `total` or `seq` doesn't change the document.
    const item: QueuedInvoice = {
      id: randomBytes(16).toString('hex'),
      seq,
      source: 'dranto',
      internal_id,
      doc_kind: 'invoice',
      status: 'queued_review',
      problems: [],
      document: invoiceDocument(internal_id, 100 * seq),
      claim_token: '',
      lease_until: 0,
      eta_uuid: '',
      buyer_name: 'شركة الدلتا للتجارة',
      currency: 'EGP',
      total: 114 * seq,
      issued_at: new Date().toISOString(),
      ...given,
    };
    this.items.push(item);
    return item;
  }

  async answer({ method, query, json }: Pick<WorldRequest, 'method' | 'query' | 'json'>): Promise<Answer> {
    const fields = method === 'GET' ? query : (json as Fields);
    // A GET has no action, so `since` tells what is read: without it the table, with `latest` just
    // the cursor, with a number the feed.
    const reading = fields.since === undefined ? 'table' : fields.since === 'latest' ? 'cursor' : 'feed';
    const operation = method === 'GET' ? reading : String(fields.action);
    // Recorded before `intercept` runs, so calls that are held back or answered in the queue's
    // place are listed too.
    this.calls.push({ operation, fields });
    return (await this.intercept(operation, fields)) ?? this.operate(operation, fields);
  }

  private operate(operation: string, fields: Fields): Answer {
    switch (operation) {
      case 'table':
        return { body: { ok: true, items: this.items.slice(-this.tableSize).map(handedOut) } };
      case 'cursor':
        return { body: { ok: true, cursor: String(this.items.at(-1)?.seq ?? 0) } };
      case 'feed':
        return this.feed(Number(fields.since));
      case 'approve':
      case 'reject':
        return this.decide(operation, fields.ids as string[]);
      case 'claim':
        return this.claim(fields);
      case 'result':
        // Every status other than `submitted` is taken as a refusal.
        return fields.status === 'submitted' ? this.takeSubmitted(fields) : this.takeRefused(fields);
      case 'status':
        return this.takeVerdict(fields);
      case 'cancel':
        // Cancelling asks for no particular status; the invoice just has to exist.
        return this.change(fields, () => true, { status: 'cancelled' });
      default:
        return failure('UNKNOWN_ACTION', 400);
    }
  }

  private feed(since: number): Answer {
    // `since` is the last `seq` the caller has seen. No operation raises a `seq`, so the feed
    // brings new invoices, and a mere change of status doesn't make one appear again.
    const newer = this.items.filter(({ seq }) => seq > since);
    // With 120 invoices and a page of 50, the cursor goes from 0 to 50, 100 and 120, and
    // `has_more` is false on the third page. An empty page hands back the caller's own `since`, so
    // the position isn't lost.
    const page = newer.slice(0, this.feedPageSize);
    return {
      body: {
        ok: true,
        items: page.map(handedOut),
        cursor: String(page.at(-1)?.seq ?? since),
        has_more: newer.length > page.length,
      },
    };
  }

  private decide(action: 'approve' | 'reject', ids: readonly string[]): Answer {
    if (ids.length === 0 || ids.length > 25) return failure('BAD_IDS', 400);
    // Each id is judged by itself and nothing is rolled back: a mixed batch answers `ok: true`,
    // and the refusals stand in `results`.
    const results = ids.map((id) => {
      const item = this.find(id);
      const error = item ? refusalOf(action, item) : 'ITEM_NOT_FOUND';
      if (!item || error) return { id, ok: false, error };
      item.status = action === 'approve' ? 'approved' : 'rejected';
      return { id, ok: true, status: item.status };
    });
    return { body: { ok: true, results } };
  }

  private claim({ ids, claim_token, issuer, activity_code }: Fields): Answer {
    const wanted = ids as string[];
    if (wanted.length > 10) return failure('BAD_IDS', 400);
    const claimed: object[] = [];
    const skipped: object[] = [];
    // One refused invoice doesn't stop the others; it goes to `skipped` with its reason, while the
    // rest are leased.
    for (const id of wanted) {
      const item = this.find(id);
      const error = this.claimRefusal(item, claim_token, issuer as Fields | undefined);
      if (!item || error) {
        skipped.push({ id, error, ...(error === 'HAS_PROBLEMS' && { problems: item?.problems }) });
        continue;
      }
      // The issuer is put in just once. A later claim finds it in the document and keeps it, even
      // if it brings another issuer, and `issuer_from_portal` is then left out.
      const fromPortal = !('issuer' in item.document) && issuer !== undefined;
      if (fromPortal) item.document = withIssuer(item.document, issuer, activity_code);
      // Each claim makes a new token, renewals included, so the token of an earlier holder no
      // longer fits. The lease runs for ten minutes from the server's time, which may differ from
      // the device's.
      Object.assign(item, {
        status: 'signing',
        claim_token: randomBytes(8).toString('hex'),
        lease_until: this.now() + LEASE_MS,
      });
      claimed.push({
        ...handedOut(item),
        claim_token: item.claim_token,
        document: item.document,
        ...(fromPortal && { issuer_from_portal: true }),
      });
    }
    return { body: { ok: true, claimed, skipped } };
  }

  /**
   * Gives the reason against a claim, or an empty string when it may go ahead. The order counts: a
   * caller with a token is judged by that token alone, so its holder can renew even after the
   * lease has ended, without a look at problems or issuer.
   */
  private claimRefusal(item: QueuedInvoice | undefined, token: unknown, issuer: Fields | undefined): string {
    if (!item) return 'ITEM_NOT_FOUND';
    if (token) return item.status === 'signing' && item.claim_token === token ? '' : 'STALE_CLAIM';
    if (item.status === 'ready_for_sign') return 'LEGACY_READY_FOR_SIGN';
    // Just a running lease blocks others. Once it is over, the invoice is still `signing` but
    // passes the next check, so another device can take it over.
    if (item.status === 'signing' && item.lease_until > this.now()) return 'LEASED';
    if (item.status !== 'approved' && item.status !== 'signing') return 'INVALID_ITEM_STATE';
    if (item.problems.length) return 'HAS_PROBLEMS';
    return this.companies.includes(String(issuer?.id)) ? '' : 'ISSUER_INVALID_OR_NOT_BOUND_TAX_ID';
  }

  private takeSubmitted(fields: Fields): Answer {
    const { id, uuid, long_id } = fields;
    const item = this.find(id);
    // Stands before the status checks because the first report already moved the invoice to
    // `submitted`: the same report sent twice must succeed. The test for a non-empty `uuid` keeps
    // a report without one from matching an invoice without one.
    if (item?.eta_uuid === uuid && uuid) return { body: { ok: true, replay: true } };
    // Another uuid for an invoice that has one and isn't being signed means two submissions, so
    // the answer names both and the stored one stays.
    if (item?.eta_uuid && item.status !== 'signing')
      return failure('PORTAL_DUPLICATE', 409, { existing_uuid: item.eta_uuid, duplicate_uuid: uuid });
    if (!uuid) return failure('UUID_REQUIRED', 422);
    return this.change(fields, ({ status }) => status === 'signing', {
      status: 'submitted',
      eta_uuid: uuid,
      eta_long_id: long_id ?? '',
      eta_status: 'Submitted',
    });
  }

  private takeRefused(fields: Fields): Answer {
    // The token must be that of the present claim: a late failure from a device whose claim was
    // taken over must not end the newer one.
    return this.change(
      fields,
      (item) => item.status === 'signing' && item.claim_token === fields.claim_token,
      {
        status: 'failed',
        error_text: fields.errors,
        error_client_version: fields.client_version ?? '',
      },
    );
  }

  private takeVerdict(fields: Fields): Answer {
    // A verdict can follow another, so `valid` may still turn into `invalid` and back.
    return this.change(fields, ({ status }) => ['submitted', 'valid', 'invalid'].includes(status), {
      status: fields.status,
      eta_status: fields.status === 'valid' ? 'Valid' : 'Invalid',
      error_text: fields.errors ?? '',
      error_client_version: fields.client_version ?? '',
    });
  }

  private change({ id }: Fields, isAllowed: (item: QueuedInvoice) => boolean, changes: Fields): Answer {
    const item = this.find(id);
    if (!item) return failure('ITEM_NOT_FOUND', 404);
    if (!isAllowed(item)) return failure('INVALID_ITEM_STATE', 409);
    // Every change made through here ends the claim, so a lease can't outlive the signing it was
    // given for.
    Object.assign(item, changes, { claim_token: '', lease_until: 0 });
    return { body: { ok: true } };
  }

  private now(): number {
    return Date.now() + this.clockAheadMs;
  }

  private find(id: unknown): QueuedInvoice | undefined {
    return this.items.find((item) => item.id === id);
  }
}

function refusalOf(action: 'approve' | 'reject', item: QueuedInvoice): string {
  if (!DECIDABLE.includes(item.status)) return 'INVALID_ITEM_STATE';
  // Problems stand in the way of an approval but not of a rejection, so a faulty invoice can still
  // be turned down.
  return action === 'approve' && item.problems.length ? 'HAS_PROBLEMS' : '';
}

/** The order of the members counts. */
function withIssuer(
  { receiver, documentType, documentTypeVersion, dateTimeIssued, ...rest }: Fields,
  issuer: unknown,
  taxpayerActivityCode: unknown,
) {
  // The issuer must stand first. Spreading the document and adding the issuer afterwards would put
  // it last, so the leading members are written out and the rest follow in their old order.
  return {
    issuer,
    receiver,
    documentType,
    documentTypeVersion,
    dateTimeIssued,
    taxpayerActivityCode,
    ...rest,
  };
}

/** A listed item carries neither its document nor the claim. */
function handedOut({ document: _, claim_token: _token, lease_until, ...item }: QueuedInvoice): object {
  return { ...item, lease_expires_at: lease_until ? new Date(lease_until).toISOString() : '' };
}

function failure(error: string, status: number, more: object = {}): Answer {
  return { status, body: { ok: false, error, ...more } };
}
