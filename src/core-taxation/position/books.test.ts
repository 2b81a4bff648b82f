/*
 * Checks the way from the portal's data to the company's books: a simulated tax account is
 * collected and normalized into a snapshot, which is then reconciled into the filings or whose
 * calibration is applied to the preferences. Two concerns run through the tests, that the portal's
 * facts reach the books and that the owner's own entries and choices survive them. The tests
 * change the shared company before reading it, so each reading reflects the account as it stands
 * at that moment.
 */
import { beforeEach, expect, test } from 'vitest';
import { collected } from '../../../tests/fakes/core-tax-reader';
import type { TaxAccount } from '../../../tests/world/core-taxation/tax-account';
import { companyOfThreeYears } from '../../../tests/world/core-taxation/three-years';
import { prefsOf } from '../../accounting/preferences';
import type { FilingsMap } from '../../tax-engine/filings/filing-records';
import { withRhythm } from '../../tax-engine/vat/vat-rhythm';
import { reconcileSapIntoFilings } from './filings';
import { applyCalibrationToPrefs } from './preferences';
import { normalizeSapSnapshot } from './snapshot';

/**
 * Fixed, because the company's history and the snapshot are both worked out from this moment; the
 * expected periods and dates below depend on it.
 */
const now = new Date('2026-01-10T08:00:00Z');
let company: TaxAccount;
beforeEach(() => {
  // Built anew for each test, since tests remove returns, file new ones and edit registrations in
  // place.
  company = companyOfThreeYears(now);
});
/**
 * Collects again at every call, so changes made to the company between two calls show up in the
 * second snapshot.
 */
const position = async (options = {}) => normalizeSapSnapshot(await collected(company, options), { now });

test('the books close what the portal shows filed, and keep what the owner marked himself', async () => {
  // The portal now lacks this return, while the books below still hold it as filed by the owner.
  company.forget('VTF1', '2024-05');
  const before: FilingsMap = {
    'vat10:2024-05': { filed: true, receiptNo: '77', filedAt: '2024-06-20' },
    'vat10:2024-06': { filed: true, receiptNo: '78', filedAt: '2024-07-20' },
    // What an earlier reading found open is worked out anew.
    'vat10:2019-01': { filed: false, receiptNo: '', filedAt: '', source: 'sap_tracker' },
  };
  const { filings, newlyClosedCount, closedTotal } = reconcileSapIntoFilings(await position(), before);
  // The owner's receipt and date stay, and the entry only gains the note that the portal misses
  // the return, with its due date.
  expect(filings['vat10:2024-05']).toEqual({
    ...before['vat10:2024-05'],
    sapMissingReturn: true,
    sapDueDate: '2024-06-30',
  });
  // Here the portal does have the return, so its receipt number replaces the 78 that the owner had
  // entered.
  expect(filings['vat10:2024-06']).toMatchObject({ filed: true, source: 'sap', receiptNo: '600017' });
  expect(filings).not.toHaveProperty('vat10:2019-01');
  // One fewer, because 2024-06 was already filed in the books before; the other returns closed by
  // the portal are new to them.
  expect(newlyClosedCount).toBe(closedTotal - 1);
});

test('a return that was amended since does not keep the figures of the first one', async () => {
  const first = reconcileSapIntoFilings(await position(), {});
  // Makes sure that there were figures to lose; without it the last check could pass for the wrong
  // reason.
  expect(first.filings['vat10:2025-Q4']).toHaveProperty('sapVatDue');
  const receivedAt = '2026-01-05T10:00:00Z';
  const { bundleId } = company.file('VTF1', '2025-Q4', { base: 100, tax: 14 }, { receivedAt });
  // The amendment is known but its figures are left unread, which is the state in which old
  // figures could be mistaken for its own.
  const unread = await position({ skipFormSummaries: true });
  const { filings } = reconcileSapIntoFilings(unread, first.filings);
  expect(filings['vat10:2025-Q4']).toMatchObject({ filed: true, sapBundleId: bundleId });
  expect(filings['vat10:2025-Q4']).not.toHaveProperty('sapVatDue');
});

test('an old registration that has ended does not end a tax that goes on', async () => {
  company.registrations.push({ id: 'OLD', tax: 'ضريبة المرتبات', from: '01.01.2010', until: '31.12.2012' });
  // Clearing the end leaves this registration running, so only the one pushed above has ended.
  company.registrations.find(({ id }) => id === 'CO3')!.until = undefined;
  expect((await position()).calibration.hasEmployees).toBe(true);
});

test("the settings follow the returns, but for the owner's own choices", async () => {
  const { calibration } = await position();
  const stored = { entityType: 'corp_102', vatFrequency: 'monthly' as const, priorLoss: 5 };
  // Only entityType is locked, so the same call shows a locked setting kept and an unlocked one
  // changed.
  const locked = { ...stored, userLockedFields: { entityType: true as const } };
  expect(applyCalibrationToPrefs(locked, calibration)).toMatchObject({
    prefs: { entityType: 'corp_102', vatFrequency: 'quarterly', priorLoss: 5, sapWhtActive: true },
    changedFields: ['vatFrequency'],
  });
  // With force, the lock no longer holds and the portal's corp_106 replaces the owner's corp_102.
  expect(applyCalibrationToPrefs(locked, calibration, { force: true }).prefs.entityType).toBe('corp_106');

  // What was filed by the month stays so, and what the owner has planned, too.
  const { prefs } = applyCalibrationToPrefs({}, calibration);
  expect(prefs.earlierVatFrequencies).toEqual({ [calibration.vatFrequencySince]: 'monthly' });
  // A change planned for April 2026 lies after the fixed January date, so the quarterly returns so
  // far must not undo it.
  const planned = withRhythm(prefsOf(prefs), 'monthly', '2026-04');
  expect(applyCalibrationToPrefs(planned, calibration)).toMatchObject({
    prefs: planned,
    changedFields: expect.not.arrayContaining(['vatFrequency']),
  });

  // Without returns there is nothing to tell the rhythm from, and the stored one has to stay.
  company.returns = [];
  const { calibration: without } = await position();
  expect(applyCalibrationToPrefs({ vatFrequency: 'quarterly' }, without).prefs.vatFrequency).toBe(
    'quarterly',
  );

  // A person stays one while the portal doesn't say what he is: his books know it by how he was added.
  company.registrations = company.registrations.filter(({ tax }) => !tax.includes('الدخل'));
  expect(applyCalibrationToPrefs({}, (await position()).calibration).prefs).not.toHaveProperty('entityType');
});

test('payroll that has ended on the portal goes on in books with employees, unless the owner ended it', async () => {
  const { calibration } = await position();
  // Gives the hasEmployees that results from the stored settings and from whether the books pay
  // wages.
  const isOn = (stored: object, paysWages: boolean) =>
    applyCalibrationToPrefs(stored, calibration, { paysWages }).prefs.hasEmployees;
  expect(isOn({ hasEmployees: true }, true)).toBe(true);
  // An earlier reading switched it off.
  expect(isOn({ hasEmployees: false }, true)).toBe(true);
  // The same stored value as above, but locked by the owner, and so the wages in the books don't
  // switch it on.
  expect(isOn({ hasEmployees: false, userLockedFields: { hasEmployees: true } }, true)).toBe(false);
  expect(isOn({ hasEmployees: true }, false)).toBe(false);
});
