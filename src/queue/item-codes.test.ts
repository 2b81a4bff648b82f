import { expect, test } from 'vitest';
import { itemCodeView, needsMapText } from './item-codes';

const found = {
  picked: { code: 'EG-1', name_en: 'Consulting' },
  registered_count: 0,
  choices: [{ code: 'EG-1' }, { code: 'EG-2' }],
  suggestions: [{ name_ar: 'صيانة' }],
  register_url: 'https://portal.example/codes',
};

test.each([
  ['picked', { tie: true }, 'اخترنا الكود EG-1 – Consulting من', 'choices'],
  ['picked', {}, 'اخترنا الكود EG-1 – Consulting من', ''],
  ['picked', { picked: null }, null, ''],
  ['manual', {}, 'كود الصنف المستخدم في فواتيرك: EG-1 – Consulting', ''],
  ['none', {}, 'مالقيناش أي كود', 'suggestions registerUrl'],
  ['no_match', {}, 'أكوادك المسجّلة على البوابة: 2', 'choices suggestions registerUrl'],
  ['unreadable', {}, 'مقدرناش نقرا', 'suggestions'],
  ['local_only', {}, null, ''],
  ['not_applicable', {}, null, ''],
])('after a scan that ended as %s with %o', (state, more, text, offers) => {
  const note = itemCodeView({ ...found, state, ...more }, true);
  if (text === null) return expect(note).toBeNull();
  expect(note?.text).toContain(text);
  const offered = (['choices', 'suggestions', 'registerUrl'] as const).filter((name) => note?.[name].length);
  expect(offered.join(' ')).toBe(offers);
});

test('a failed scan is worth telling only while an invoice waits for it', () => {
  expect(itemCodeView({ state: 'unreadable' }, false)).toBeNull();
  expect(itemCodeView({ state: 'server_error' }, false)).toBeNull();
});

test('three codes are named, the others counted', () => {
  const unmapped_codes = ['A', { external_code: ' B ' }, { code: 'C' }, '', { description: 'D' }, 'E'];
  expect(needsMapText({ id: '1', unmapped_codes })).toContain('الصنف A، B، C و2 كمان مش مربوط');
});
