import { FETCH_TIMEOUT_MS } from '../core/account/server';
import type { Fields } from '../shared/records';
import { ACCOUNT_SERVER } from '../shared/settings';

/** The server calls out to the owner's own system, or reads a file of several megabytes. */
const CONNECT_LONG_TIMEOUT_MS = 70_000;

const CONNECT = '/account/api/suite/connect.php';
const INVOICES = ACCOUNT_SERVER.invoicesPath;

export interface ConnectAction {
  endpoint: string;
  /** Sent whatever the page gives. A request without a body is a GET. */
  query?: Fields;
  body?: Fields;
  /** What is taken over from the page; nothing else reaches the server. */
  params: readonly string[];
  timeoutMs: number;
}

/** Everything that a page may ask of the account server about the owner's systems. */
export const CONNECT_ACTIONS: ReadonlyMap<string, ConnectAction> = new Map(
  Object.entries({
    list: get('list'),
    item_map_get: get('item_map', { op: 'get' }, ['filter', 'q']),
    item_map_set: post('item_map', { op: 'set' }, [
      'external_code',
      'egs_code',
      'unit_type',
      'tax_type',
      'tax_subtype',
      'description',
    ]),
    item_map_bulk: post('item_map', { op: 'bulk' }, ['items']),
    connect: slow(
      post('connect', {}, [
        'kind',
        'url',
        'db',
        'user',
        'api_key',
        'since',
        'company_id',
        'store_url',
        'status',
        'sku_codes',
        'include_credit_notes',
        'codes_from_internal_ref',
        'reauthorize',
      ]),
    ),
    test: slow(post('test', {}, ['id'])),
    disconnect: post('disconnect', {}, ['id']),
    sync_now: slow(post('sync_now', {}, ['id'])),
    api_token: post('api_token', {}, ['op']),
    webhook: post('webhook', {}, ['op']),
    upload_preview: upload('upload_preview', ['file_b64', 'file_name']),
    upload_commit: upload('upload_commit', ['upload_id', 'mapping', 'save_mapping']),
  }),
);

function get(action: string, fixed: Fields = {}, params: readonly string[] = []): ConnectAction {
  return { endpoint: CONNECT, query: { action, ...fixed }, params, timeoutMs: FETCH_TIMEOUT_MS };
}

function post(action: string, fixed: Fields, params: readonly string[]): ConnectAction {
  return { endpoint: CONNECT, body: { action, ...fixed }, params, timeoutMs: FETCH_TIMEOUT_MS };
}

function upload(action: string, params: readonly string[]): ConnectAction {
  return slow({ endpoint: INVOICES, query: { action }, body: {}, params, timeoutMs: FETCH_TIMEOUT_MS });
}

function slow(action: ConnectAction): ConnectAction {
  return { ...action, timeoutMs: CONNECT_LONG_TIMEOUT_MS };
}
