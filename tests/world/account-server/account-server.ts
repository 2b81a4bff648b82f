/*
 * Plays the account server's host for the tests: it answers the login address, the sync page, the
 * invoice endpoint and the suite API. Requests are told apart by path alone, and `undefined` means
 * that nothing here answers them. Invoice and API calls are checked against the bearer token that
 * the sync page hands out, then passed to the object that keeps the state of their subject. One
 * invoice queue is shared by the item codes and the uploads. Tests steer the answers by changing
 * the public fields or by overriding an endpoint.
 */
import { ACCOUNT_SERVER } from '../../../src/shared/settings';
import { type Answer, hostOf, html, redirect, type System, type WorldRequest } from '../system';
import { CompanyState } from './company-state';
import { Connections } from './connections';
import { InvoiceQueue } from './invoice-queue';
import { ItemCodeDesk } from './item-codes';
import { RemoteRelay } from './remote-relay';
import { SupportDesk } from './support-desk';
import { Uploads } from './uploads';
import { Vault } from './vault';

/**
 * What follows this prefix is the endpoint's name: "/account/api/suite/state.php" gives
 * "state.php", which is also the key for an override.
 */
const API = '/account/api/suite/';
const INVOICES = '/account/api/erp/v1/invoices.php';
/**
 * Matches with or without a two-letter language in front, such as
 * "/ar/account/extension-sync.php".
 */
const SYNC_PAGE = /^\/(?:[a-z]{2}\/)?account\/extension-sync\.php$/;

/** The account server. What it does for one subject stands in a file of its own beside this one. */
export class AccountServer implements System {
  readonly hosts = [hostOf(ACCOUNT_SERVER.origin)];

  /** What the owner's browser is signed in as, and the token that the sync page hands out. */
  token = `${ACCOUNT_SERVER.tokenPrefix}${'0123456789abcdef'.repeat(2)}`;
  /**
   * Goes into both the sync page and the check-in answer, where an `email` in `account` would take
   * its place.
   */
  email = 'ahmed@delta-trade.example';

  /** The account's fields in every check-in answer. */
  account: Record<string, unknown> = {
    company_id: 12,
    member_email: 'ahmed@delta-trade.example',
    role: 'owner',
    is_seller: false,
    local_first: true,
  };
  /** Further parts of the check-in answer; each is left out while undefined. */
  hostPolicy: Record<string, unknown> | undefined;
  /**
   * While undefined, status.php still answers with an empty list.
   */
  broadcasts: readonly Record<string, unknown>[] | undefined;

  /**
   * Must stay above the item codes and the uploads: fields are set in order, and both are given
   * this same queue.
   */
  readonly invoices = new InvoiceQueue();
  readonly itemCodes = new ItemCodeDesk(this.invoices);
  readonly uploads = new Uploads(this.invoices);
  readonly state = new CompanyState();
  readonly connections = new Connections();
  readonly vault = new Vault();
  readonly support = new SupportDesk();
  readonly relay = new RemoteRelay();

  /**
   * A promise may stand here too, so a test can hold an answer back until it chooses.
   */
  private readonly overrides = new Map<string, Answer | Promise<Answer>>();

  /** Makes an endpoint ("extension-check.php") give this answer, once it is there, from now on; null: its own again. */
  override(endpoint: string, answer: Answer | Promise<Answer> | null): void {
    if (answer === null) this.overrides.delete(endpoint);
    else this.overrides.set(endpoint, answer);
  }

  /**
   * The login address and the sync page come before any token check, since a browser gets its
   * token there. Invoices have a path outside the API prefix, so they are matched before that
   * prefix rules them out.
   */
  answer(request: WorldRequest): Answer | Promise<Answer> | undefined {
    if (request.path === '/account/login.php') return redirect(request.query.next ?? '/');
    if (SYNC_PAGE.test(request.path)) return html(this.syncPage());
    if (request.path === INVOICES) return this.refusal(request) ?? this.invoiceCall(request);
    if (!request.path.startsWith(API)) return undefined;
    const endpoint = request.path.slice(API.length);
    // An override comes before `api` and thus before its token check, so it is given whatever
    // token the request bears.
    return this.overrides.get(endpoint) ?? this.api(endpoint, request);
  }

  /**
   * Uploads name their action in the query, other calls in the JSON body. An "item_codes" call
   * without codes goes to the queue like the rest.
   */
  private invoiceCall(request: WorldRequest): Answer | Promise<Answer> {
    if (request.query.action?.startsWith('upload_')) return this.uploads.answer(request);
    const { action, codes } = (request.json ?? {}) as { action?: string; codes?: [] };
    return action === 'item_codes' && codes ? this.itemCodes.scan(codes) : this.invoices.answer(request);
  }

  private api(endpoint: string, request: WorldRequest): Answer | Promise<Answer> | undefined {
    // Stands before the token check, so it answers devices that aren't signed in.
    if (endpoint === 'status.php') return { body: { ok: true, broadcasts: this.broadcasts ?? [] } };
    const refusal = this.refusal(request);
    if (refusal) return refusal;
    if (endpoint === ACCOUNT_SERVER.checkInEndpoint)
      return {
        body: {
          ok: true,
          email: this.email,
          ...this.account,
          host_policy: this.hostPolicy,
          support: this.support.summary,
          broadcasts: this.broadcasts,
        },
      };
    if (endpoint === 'feedback.php' || endpoint === 'support.php') return this.support.answer(request);
    if (endpoint === 'remote-relay.php') return this.relay.answer(request);
    if (endpoint === 'state.php') return this.state.answer(request.json as Record<string, unknown>);
    // GET requests carry their action in the query, others in the body; the empty object keeps a
    // request without either from throwing here.
    const { action } = ((request.method === 'GET' ? request.query : request.json) ?? {}) as Record<
      string,
      unknown
    >;
    // Has to come before the general connect.php line, which would otherwise take it.
    if (endpoint === 'connect.php' && action === 'item_map') return this.itemCodes.map(request);
    if (endpoint === 'connect.php') return this.connections.answer(request);
    if (endpoint === 'diag-log.php') return { body: { ok: true } };
    if (endpoint === 'vault-backup.php') return this.vault.answer(request.json as Record<string, unknown>);
    return undefined;
  }

  /**
   * Gives the 401 answer, or undefined when the call may go on, so callers can chain it with `??`.
   * The token is read at each call: changing it turns away devices that still use the former one.
   */
  private refusal({ headers }: WorldRequest): Answer | undefined {
    if (headers.authorization === `Bearer ${this.token}`) return undefined;
    return { status: 401, body: { error: 'INVALID_BEARER' } };
  }

  private syncPage(): string {
    return `<!doctype html>
<html lang="ar" dir="rtl">
<meta charset="utf-8">
<title>ربط الإضافة</title>
<style>
  body { font: 16px/1.6 system-ui, sans-serif; display: grid; place-items: center; min-height: 100vh; margin: 0; background: #f4f5f7 }
  .card { background: #fff; padding: 32px 40px; border-radius: 12px; max-width: 420px; border: 1px solid #dfe3e8 }
</style>
<div class="card">
  <span class="badge">✓ تم تسجيل الدخول</span>
  <h1>جاري ربط الإضافة بحسابك</h1>
  <p>هتتقفل الصفحة دي لوحدها بعد إتمام الربط.</p>
</div>
<div data-quorvalen-sync="1" data-quorvalen-token="${this.token}" data-quorvalen-email="${this.email}"></div>`;
  }
}
