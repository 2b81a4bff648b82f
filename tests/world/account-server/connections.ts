/*
 * Answers an account's requests about its ERP and shop connections, its API token and its webhook,
 * from state held in one instance. `answer` takes the fields from the query or the JSON body,
 * `body` picks the handler by `action`, and the `ok` flag in the result decides the HTTP status.
 * Whatever one request changes, such as a new row or a renewed token, later requests see. The
 * fields are public, and `keysReceived` has to be set from outside: no method here changes it, yet
 * a shop can't become connected without it.
 */
import { randomBytes } from 'node:crypto';
import type { Answer, WorldRequest } from '../system';

type Row = Record<string, unknown>;

/**
 * The connections that the account server keeps for an ordinary account, with its API token and webhook.
 * A full secret is told once, when it is made.
 */
export class Connections {
  rows: Row[] = [];
  /** The owner agreed in his shop, and the shop handed its keys over. */
  keysReceived = false;
  authorizeUrl = 'https://shop.delta.example/wc-auth/v1/authorize';
  token: string = '';
  webhookSecret = 'whsec_first';
  recent: Row[] = [];

  answer({ method, query, json }: WorldRequest): Answer {
    const asked = method === 'GET' ? query : (json as Row);
    const body = this.body(asked);
    // Just a literal `ok: false` gives 400, so a handler reports a refusal through its body and
    // never sets a status itself.
    return { status: body.ok === false ? 400 : 200, body };
  }

  private body(asked: Row): Row {
    switch (asked.action) {
      case 'list':
        return this.list();
      case 'connect':
        return this.connect(asked);
      case 'test':
      case 'sync_now':
        return this.rows.some(({ id }) => id === asked.id)
          ? { ok: true, step: 'connected', info: { version: '17.0', found_last_30_days: 128 } }
          : { ok: false, error: 'CONNECTION_NOT_FOUND' };
      case 'disconnect':
        // An id that matches no row still ends in `ok: true`, so a repeated disconnect does no
        // harm.
        this.rows = this.rows.filter(({ id }) => id !== asked.id);
        return { ok: true };
      case 'api_token':
        return this.apiToken(asked.op === 'regenerate');
      case 'webhook':
        return this.webhook(asked.op === 'regenerate');
      default:
        return { ok: false, error: 'UNKNOWN_ACTION' };
    }
  }

  private list(): Row {
    const kinds = ['odoo', 'zoho', 'daftra', 'sap_b1', 'dynamics_bc', 'quickbooks'];
    const catalog = [
      ...kinds.map((kind) => ({ kind, category: 'erp', available: kind === 'odoo' })),
      ...['woocommerce', 'shopify', 'salla'].map((kind) => ({
        kind,
        category: 'store',
        available: kind === 'woocommerce',
      })),
      ...['excel', 'api', 'json_local'].map((kind) => ({
        kind,
        category: 'direct',
        available: kind !== 'json_local',
      })),
    ];
    // The flag is merged in while listing and isn't stored, so a shop row made before the owner
    // agreed shows the present value. Its `status` stays as stored until `connect` runs again.
    const connections = this.rows.map((row) =>
      row.kind === 'woocommerce'
        ? { ...row, summary: { ...(row.summary as Row), keys_received: this.keysReceived } }
        : row,
    );
    const count = (...states: string[]) =>
      connections.filter((row: Row) => states.includes(String(row.status))).length;
    const stats = {
      connected: count('connected'),
      received_today: 12,
      needs_attention: count('error', 'needs_setup'),
      unmapped_codes: 3,
    };
    const channels = { excel: {}, api: { has_token: this.token !== '' } };
    return { ok: true, catalog, connections, channels, stats };
  }

  /** A shop is connected once its owner agreed there; until then every call leads to the shop's page. */
  private connect({ kind, action: _, ...given }: Row): Row {
    const isShop = kind === 'woocommerce';
    const status = isShop && !this.keysReceived ? 'needs_setup' : 'connected';
    // The key and the device id are taken out here because what remains becomes the stored
    // `summary`, which `list` hands back.
    const { api_key: _key, device_id: _device, ...summary } = given;
    const connection = { id: `srv-${kind}`, kind, status, summary, invoices_received: 0 };
    // One row per kind: connecting again replaces the old row and moves it to the end. The id
    // comes from the kind, as in `srv-odoo`, so it stays the same.
    this.rows = [...this.rows.filter((row) => row.kind !== kind), connection];
    if (status === 'needs_setup')
      return { ok: true, step: 'authorize', authorize_url: this.authorizeUrl, expires_in: 1800 };
    const info = isShop ? { orders_since_start: 42 } : { version: '17.0', found_last_30_days: 128 };
    return { ok: true, step: 'connected', connection, info };
  }

  private apiToken(renew: boolean): Row {
    // Renewal comes before masking, so the mask in the same reply belongs to the new token. A
    // token that ends in 3f9a shows as `qvap••••3f9a`.
    if (renew) this.token = `qvapi_${randomBytes(12).toString('hex')}`;
    const masked = this.token && `${this.token.slice(0, 4)}••••${this.token.slice(-4)}`;
    const facts = { ok: true, masked, created_at: '2026-12-01 08:00:00' };
    return renew
      ? { ...facts, token: this.token }
      : { ...facts, exists: this.token !== '', last_used_at: null, recent: this.recent };
  }

  private webhook(renew: boolean): Row {
    // As with the token, the new secret must stand before the reply is built: the mask shows its
    // last four characters.
    if (renew) this.webhookSecret = `whsec_${randomBytes(12).toString('hex')}`;
    return {
      ok: true,
      url: 'https://account.quorvalen.example/account/api/erp/v1/webhook.php?c=12',
      signature_header: 'X-Quorva-Signature',
      secret_masked: `whse••••${this.webhookSecret.slice(-4)}`,
      recent: this.recent,
      ...(renew && { secret: this.webhookSecret }),
    };
  }
}
