import { expect, test } from 'vitest';
import { failReason, reasonsOf, refusalText } from './reasons';
import type { QueueStatus } from './records';
import { statusOf } from './status';

test.each<[QueueStatus, string, string]>([
  ['failed', '"PORTAL_VALIDATION: {}"', 'البوابة رفضت شكل البيانات'],
  ['failed', ` ' VERIFY_FAILED`, 'مقدرناش نتأكد من بيانات التوقيع'],
  ['failed', 'the portal said PORTAL_VALIDATION', 'الإدخال فشل'],
  ['invalid', 'ITIDA 4043', 'التوقيع اترفض من البوابة'],
  ['invalid', 'ITIDA Signature Validator', 'التوقيع اترفض من البوابة'],
  ['invalid', 'order 14043', 'البوابة رفضت الفاتورة بعد الإدخال'],
  ['approved', 'PORTAL_VALIDATION', ''],
  [
    'failed',
    'NUMBER_TAKEN: 5',
    'الرقم ده مستخدم في فاتورة تانية. لو هي نفسها ارفض دي، ولو لأ غيّره في المصدر',
  ],
  [
    'failed',
    'SENT_RENUMBERED: A-1',
    'على البوابة فاتورة أو إيصال زيها برقم A-1. لو هي نفسها ارفض دي، ولو دي بيعة تانية اضغط «جرّب تاني»',
  ],
])('%s with the text %o', (status, error_text, reason) => {
  expect(failReason({ id: '1', status, error_text })).toBe(reason);
});

test.each([
  ['BUYER_ID_REQUIRED_OVER_THRESHOLD', 'رقم العميل مطلوب للمبلغ ده'],
  ['PORTAL_DUPLICATE', 'موجودة على البوابة مرتين، امسح التانية.'],
])('an approved invoice that the run passed over tells why: %s', (problem, text) => {
  const item = { id: '1', status: 'approved' } as const;
  expect(reasonsOf(item, statusOf(item, { problem }), { problem })).toEqual([{ text, tone: 'bad' }]);
});

test('an approved invoice waits for its date, and says so', () => {
  const item = { id: '1', status: 'approved', issued_at: '2099-01-01T00:00:00Z' } as const;
  const [told] = reasonsOf(item, statusOf(item));
  expect(told).toMatchObject({ tone: 'wait', text: expect.stringContaining('لسه مجاش') });
});

test('a new invoice says that something in it is free', () => {
  const item = { id: '1', detail: { lines: [{ unit_price: 50 }, { unit_price: 0 }] } };
  expect(reasonsOf(item, statusOf(item))).toEqual([{ text: 'فيه صنف سعره صفر', tone: 'muted' }]);
});

test('a credit note whose lines are still to be filled in tells how much was given back', () => {
  const item = {
    id: '1',
    problems: ['REFUND_RATES_UNCLEAR', 'NON_POSITIVE_AMOUNT'],
    source_total: { total: 57, currency: 'EGP', rounding: 0 },
  } as const;
  expect(reasonsOf(item, statusOf(item))).toEqual([
    { text: expect.stringContaining('57.00 جنيه'), tone: 'bad' },
  ]);
});

test('what no field here mends leads to the system that the invoice came from', () => {
  const item = { id: '1', problems: ['WEIGHT_MISSING'] } as const;
  expect(reasonsOf(item, statusOf(item)).map(({ text }) => text)).toEqual([
    expect.stringContaining('الوزن'),
    expect.stringContaining('مش من هنا'),
  ]);
});

test('an invoice that the owner has rejected tells no more what held it back', () => {
  const item = { id: '1', status: 'rejected', problems: ['INVOICE_WITHDRAWN'] } as const;
  const label = statusOf(item);
  expect([label.key, reasonsOf(item, label)]).toEqual(['rejected', []]);
});

const refused = (...errors: (string | undefined)[]) => errors.map((error) => ({ id: '1', ok: false, error }));

test.each([
  ['nothing when some were approved', { ok: true, done: 1, results: refused('HAS_PROBLEMS') }, ''],
  ['nothing when the request itself failed', { ok: false, error: 'NOT_LINKED' }, ''],
  ['that none was taken', { ok: true, done: 0, results: [] }, 'السيرفر مقبلش الطلب.'],
  ['the same of an answer that tells nothing', { ok: true } as never, 'السيرفر مقبلش الطلب.'],
  [
    'in words what the device refused itself',
    { ok: true, done: 0, results: refused('ITEM_HAS_PROBLEMS') },
    'الفاتورة فيها مشكلة مكتوبة جنبها، ولازم تتصلح الأول.',
  ],
  [
    'each reason once, in the order met',
    { ok: true, done: 0, results: refused('HAS_PROBLEMS', 'NEW_CODE', 'HAS_PROBLEMS', undefined) },
    'الفاتورة فيها مشكلة لازم تتصلح الأول (HAS_PROBLEMS) — السيرفر رفض: NEW_CODE',
  ],
] as const)('an approval says %s', (_what, answer, text) => {
  expect(refusalText(answer)).toBe(text);
});
