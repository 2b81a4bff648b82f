import { ACCOUNT_SERVER } from '../shared/settings';
import { asText } from '../shared/text';
import type { Tone } from '../shared/tone';

const INGEST_PATH = `${ACCOUNT_SERVER.invoicesPath}?action=ingest`;

const INVOICE = `{
  "number": "INV-1001",
  "date": "2026-12-02",
  "currency": "EGP",
  "type": "invoice",
  "buyer": { "type": "B", "name": "Al Reem Foods", "id": "123456782", "country": "EG" },
  "lines": [{ "code": "SKU-1", "name": "Sun oil 1L", "qty": 24, "unit_price": 62.5, "vat_rate": 14 }]
}`;

/** How the owner's own system sends an invoice; never with the whole token. */
export function ingestSample(maskedToken: unknown, form: unknown): string {
  const token = asText(maskedToken) || `${ACCOUNT_SERVER.apiTokenPrefix}${'•'.repeat(16)}`;
  if (form !== 'curl')
    return [
      `POST ${INGEST_PATH}`,
      `Host: ${new URL(ACCOUNT_SERVER.origin).host}`,
      `Authorization: Bearer ${token}`,
      'Content-Type: application/json',
      '',
      INVOICE,
    ].join('\n');
  return [
    `curl -X POST '${ACCOUNT_SERVER.origin}${INGEST_PATH}'`,
    `  -H 'Authorization: Bearer ${token}'`,
    "  -H 'Content-Type: application/json'",
    `  -d '${INVOICE.replace(/\n\s*/g, ' ')}'`,
  ].join(' \\\n');
}

const RESULTS: ReadonlyMap<string, { text: string; tone: Tone }> = new Map([
  ['staged', { text: 'اتقبلت', tone: 'ok' }],
  ['replayed', { text: 'اتقبلت (مكررة)', tone: 'ok' }],
  ['bad_signature', { text: 'اترفضت: التوقيع مش مطابق', tone: 'bad' }],
  ['invalid', { text: 'اترفضت: بيانات غلط', tone: 'bad' }],
  ['before_start', { text: 'اترفضت: قبل تاريخ البداية', tone: 'bad' }],
  ['duplicate', { text: 'اترفضت: رقم مكرر', tone: 'bad' }],
  ['changed', { text: 'اترفضت: نفس الرقم بمحتوى مختلف', tone: 'bad' }],
  ['ready', { text: 'اتقبلت', tone: 'ok' }],
  ['needs_item_map', { text: 'اتقبلت: محتاج ربط كود', tone: 'wait' }],
  ['blocked', { text: 'اترفضت: صف غلط', tone: 'bad' }],
  ['already_exists', { text: 'موجودة قبل كده', tone: 'muted' }],
]);

/** What became of a request of the owner's system. */
export function resultLabel(result: unknown): { text: string; tone: Tone } {
  const code = asText(result);
  return RESULTS.get(code) ?? { text: code || '—', tone: 'muted' };
}
