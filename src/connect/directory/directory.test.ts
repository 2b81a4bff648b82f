import { expect, test } from 'vitest';
import { cardView } from './card-view';
import { directoryView } from './directory-view';

const NOW = Date.parse('2026-12-02T12:00:00Z');
const synced = { invoices_received: 1284, last_sync_at: '2026-12-02 11:50:00' };

test.each([
  ['a system that is not built yet', { kind: 'zoho', available: false }, null, 'قريبًا', 'soon', false],
  ['files, whatever the server says', { kind: 'excel', available: false }, null, 'رفع يدوي', 'upload', false],
  ['none so far', { kind: 'odoo' }, null, 'غير متصل', 'connect', false],
  ['one that was ended', { kind: 'odoo' }, { status: 'disconnected' }, 'غير متصل', 'connect', false],
  ['one that works', { kind: 'odoo' }, { status: 'connected', ...synced }, 'متصل', 'manage', false],
  ['one that was begun', { kind: 'odoo' }, { status: 'needs_setup' }, 'محتاج إعداد', 'manage', true],
  [
    'a fault',
    { kind: 'odoo' },
    { status: 'error', last_error_code: 'AUTH_FAILED' },
    'محتاج انتباه',
    'manage',
    true,
  ],
  [
    'refused keys',
    { kind: 'woocommerce' },
    { status: 'error', last_error_code: 'AUTH_FAILED' },
    'محتاج انتباه',
    'reauth',
    true,
  ],
])('%s', (_, entry, connection, pill, key, primary) => {
  const card = cardView(entry, connection && { kind: entry.kind, ...connection }, {}, NOW);
  expect(card).toMatchObject({ pill: { text: pill }, action: { key, primary } });
});

test('a connection tells its last sync, and a fault in words without its code twice', () => {
  const works = cardView({ kind: 'odoo' }, { kind: 'odoo', status: 'connected', ...synced }, {}, NOW);
  expect(works.sub).toBe('آخر مزامنة من 10 دقايق · 1,284 فاتورة');
  const fault = {
    kind: 'odoo',
    status: 'error',
    last_error_code: 'TIMEOUT',
    last_error: 'TIMEOUT: no answer',
  };
  expect(cardView({ kind: 'odoo' }, fault, {}, NOW).note).toMatch(/ \(TIMEOUT · no answer\)$/);
});

test('the directory groups what the list offers, known kinds in their order', () => {
  const catalog = [
    { kind: 'daftra', category: 'erp' },
    { kind: 'odoo', category: 'erp' },
    { kind: 'newone', category: 'erp' },
    { kind: 'api', category: 'direct' },
  ];
  const connections = [
    { kind: 'odoo', status: 'connected' },
    { kind: 'salla', status: 'error' },
  ];
  const list = {
    catalog,
    connections,
    channels: { api: { has_token: true } },
    stats: { needs_attention: 1 },
  };
  const { groups, stats, total, unmapped } = directoryView(list, NOW);
  expect(groups.map(({ key, cards }) => [key, cards.map(({ kind }) => kind)])).toEqual([
    ['erp', ['newone', 'odoo', 'daftra']],
    ['direct', ['api']],
  ]);
  expect(stats.map(({ value, tone, sub }) => [value, tone, sub])).toEqual([
    ['0', '', 'Odoo · API'],
    ['0', '', 'من كل القنوات'],
    ['1', 'warn', 'Salla'],
  ]);
  expect([total, unmapped]).toEqual([4, 0]);
  expect(directoryView({}, NOW).groups).toEqual([]);
});
