/*
 * Tables of raw portal values run through the reading functions, so that each row pins one rule
 * for dates, amounts, period keys, due dates, forms, statuses or debts. The functions are called
 * directly with literals, without a portal or shared state, so the rows don't depend on their
 * order.
 */
import { expect, test } from 'vitest';
import { classifyBundleStatus } from './bundle-status';
import { classifySapForm } from './form-class';
import { mapLiabilityGroup } from './liabilities';
import { computeEgyptianDueDate, enumeratePeriodsBetween, parseSapPeriod } from './periods';
import { parseSapDate, parseSapNumber } from './values';

// Both epoch rows are midnight UTC of 10 January; neither the +0200 offset nor a time of 22:00 may
// move the day. Placeholders such as 31.12.9999 and 0 give null.
test.each([
  ['/Date(1704844800000)/', '2024-01-10'],
  ['/Date(1704844800000+0200)/', '2024-01-10'],
  ['31.03.2024', '2024-03-31'],
  ['32.01.2024', null],
  ['2024-03-31T22:00:00', '2024-03-31'],
  ['31.12.9999', null],
  ['00.00.0000', null],
  [0, null],
  ['soon', null],
])('the date %s', (value, day) => {
  expect(parseSapDate(value)).toBe(day);
});

// A minus may stand at either end. What can't be read as a whole gives 0, so "12a" isn't 12 and
// "(5)" isn't -5.
test.each([
  ['950.51-', -950.51],
  ['-1,250.00', -1250],
  ['١٢٣.٥', 123.5],
  ['1 200', 1200],
  ['(5)', 0],
  ['12a', 0],
  ['-', 0],
])('the amount %s', (value, amount) => {
  expect(parseSapNumber(value)).toBe(amount);
});

const dates = (StartDate: string, EndDate: string) => ({ StartDate, EndDate });
// Without an id the length decides: 28 days make a month, 91 a quarter, while 20 fit neither and
// leave the id itself as key.
test.each<[string, object | undefined, string, string]>([
  ['0125', undefined, '2025-01', 'يناير 2025'],
  ['202501', undefined, '2025-01', 'يناير 2025'],
  ['1224', undefined, '2024-12', 'ديسمبر 2024'],
  ['25q3', undefined, '2025-Q3', 'الربع الثالث 2025'],
  ['2025', undefined, '2025', 'سنة 2025'],
  ['', dates('2025-02-01', '2025-02-28'), '2025-02', 'فبراير 2025'],
  ['', dates('2025-04-01', '2025-06-30'), '2025-Q2', 'الربع الثاني 2025'],
  ['#0001', dates('2025-01-01', '2025-01-20'), '#0001', 'شهادة / إجراء لمرة واحدة'],
])('the period "%s" %j is %s', (id, period, key, label) => {
  expect(parseSapPeriod(id, period)).toMatchObject({ canonicalKey: key, labelAr: label });
});

test.each([
  ['vat10', '2024-01', '2024-02-29'],
  ['payroll_m', '2025-12', '2026-01-15'],
  ['wht41', '2025-Q4', '2026-01-31'],
  ['annual', '2024', '2025-04-30'],
  ['payroll_a', '2024', '2025-01-31'],
  ['annual', '#0001', null],
])('a return of %s for %s is due on %s', (category, key, due) => {
  expect(computeEgyptianDueDate(category, key)).toBe(due);
});

// The range holds 192 months; counting back from the last one stops at 120, which is 2016-01.
test('a list of periods that is too long keeps the newest', () => {
  const months = enumeratePeriodsBetween('monthly', '2010-01', '2025-12');
  expect([months.length, months[0], months.at(-1)]).toEqual([120, '2016-01', '2025-12']);
});

// Form 100 must not be taken for Form 10, whose number may also come in Arabic digits.
test.each([
  ['XYZ1', 'نموذج 101', 'annual'],
  ['', 'نموذج ١٠', 'vat10'],
  ['', 'نموذج 100', 'sap_form'],
  ['', 'نموذج رقم (41)', 'wht41'],
  ['', 'الخصم والتحصيل تحت حساب الضريبة', 'wht41'],
  ['PYM1', '', 'payroll_m'],
  ['', 'نموذج 4 مرتبات', 'payroll_q'],
  ['ZR01', 'القيمة المضافة سارية حتى', 'registration'],
  ['TPP1', '', 'payment'],
])('the form %s "%s" is of %s', (code, description, category) => {
  const row = { FormBundleTypeID: code, FormBundleTypeDescription: description };
  expect(classifySapForm(row, parseSapPeriod('0125')).category).toBe(category);
});

// A receipt date outweighs "not submitted", but neither a rejection nor a draft.
test.each([
  ['تم التقديم', null, 'filed'],
  ['لم يتم التقديم', null, 'draft'],
  ['غير مقدم', null, 'draft'],
  ['not submitted', null, 'draft'],
  ['لم يتم التقديم', '2025-01-06', 'filed'],
  ['إقرار غير شهري - مقدم', null, 'filed'],
  ['مرفوض', '2025-01-06', 'rejected'],
  ['مسودة', '2025-01-06', 'draft'],
  ['قيد الفحص', null, 'in_progress'],
])('a return that is "%s", received %s, counts as %s', (StatusText, ReceiptDate, state) => {
  expect(classifyBundleStatus({ StatusText, ReceiptDate }).state).toBe(state);
});

test.each([
  ['الضريبة على القيمة المضافة', 'vat10'],
  ['Value Added Tax', 'vat10'],
  ['الدفعات المقدمة تحت حساب الضريبة', 'advance'],
  ['ضريبة الدمغة', 'stamp'],
  ['رسوم أخرى', 'other'],
])('"%s" belongs to %s', (description, group) => {
  expect(mapLiabilityGroup(description)).toBe(group);
});
