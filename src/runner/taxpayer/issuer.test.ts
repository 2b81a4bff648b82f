import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { KEY_RUN } from '../../submissions/records';
import { type BuiltIssuer, buildIssuerFromProfile } from './build-issuer';
import { applyIssuer, loadIssuer, needsIssuer } from './issuer';

const RIN = '123456789';
const NOON = new Date(2026, 5, 15, 12).getTime();
const ADDRESS = {
  countryCode: 'EG',
  governorateNamePrimaryLang: 'Cairo',
  governorateNameSecondaryLang: 'القاهرة',
  foreignCityName: 'Nasr City',
  streetName: 'عباس العقاد',
  buildingNo: 42,
  floorNo: ' 3 ',
  flatNo: '  ',
};
const activity = (activityTypeCode: string, fromDate: unknown = '2019-01-01', toDate: unknown = null) => ({
  activityTypeCode,
  fromDate,
  toDate,
});
const branch = (branchNumber: number, changes: object = {}) => ({
  branchNumber,
  branchStartDate: null,
  address: ADDRESS,
  taxpayerActivities: [activity('4690')],
  ...changes,
});
const profile = (...taxpayerBranchs: object[]) => ({
  registrationNumber: '123-456-789',
  namePrimaryLang: 'Delta',
  nameSecondaryLang: ' الدلتا ',
  taxpayerBranchs,
});

test('the seller is the first branch that the login may use today', () => {
  const built = buildIssuerFromProfile(
    profile(
      branch(10),
      branch(9, {
        taxpayerActivities: [
          activity('8000'),
          activity('7000', '2019-01-01', '2026-06-15T08:00:00'),
          activity('6000', null),
          activity('5000', '2019-01-01', '2026-06-14'),
        ],
      }),
      branch(0, { branchCeaseDate: '2026-06-15T23:00:00' }),
      branch(2),
    ),
    RIN,
    '9, 10,0',
    { activityCode: '4690' },
    NOON,
  ) as BuiltIssuer;
  expect(built.issuer).toEqual({
    address: {
      branchID: '9',
      country: 'EG',
      governate: 'القاهرة',
      regionCity: 'Nasr City',
      street: 'عباس العقاد',
      buildingNumber: '42',
      floor: '3',
    },
    type: 'B',
    id: RIN,
    name: 'الدلتا',
  });
  // Only the other branch has the activity that was asked for.
  expect(built.info).toEqual({ name: 'الدلتا', branch: '9', branches: 2, activity: '7000', activities: 3 });
});

test.each([
  ['SHAPE', {}, null],
  ['TAX_MISMATCH', { ...profile(branch(0)), registrationNumber: '204815733' }, null],
  ['NO_BRANCH', profile(branch(0)), '3'],
  ['ADDRESS_INCOMPLETE', profile(branch(0, { address: { ...ADDRESS, streetName: '' } })), null],
  ['NAME_MISSING', { taxpayerBranchs: [branch(0)] }, null],
])('%s', (code, given, claim) => {
  expect(buildIssuerFromProfile(given, RIN, claim, {}, NOON)).toEqual({ ok: false, code });
});

test.each([
  [true, { document: {} }],
  [true, { document: { issuer: { name: 'x' } } }],
  [true, { document: { issuer: { id: RIN } }, issuer_from_portal: true }],
  [true, { document: { issuer: { id: RIN }, issuerFromPortal: true } }],
  [false, { document: { issuer: { id: RIN } } }],
  [false, { document: null }],
])('the portal fills in the seller: %s for %j', (expected, claim) => {
  expect(needsIssuer(claim)).toBe(expected);
});

test('seller and activity take their places in the document; the mark never reaches the portal', () => {
  const built = { issuer: { id: RIN }, activity: '4690' } as BuiltIssuer;
  const document = { issuer_from_portal: true, receiver: 1, dateTimeIssued: 2, internalID: 3 };
  expect(JSON.stringify(applyIssuer(document, built))).toBe(
    `{"issuer":{"id":"${RIN}"},"receiver":1,"dateTimeIssued":2,"taxpayerActivityCode":"4690","internalID":3}`,
  );
  expect(applyIssuer({ taxpayerActivityCode: '1111' }, built)).toMatchObject({
    taxpayerActivityCode: '1111',
  });
});

let platform: FakePlatform;
beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
});

test('a run asks for the seller once, and stops when there can be none', async () => {
  let answer: object = { status: 200, body: profile(branch(0)) };
  let calls = 0;
  const executeScript = async () => {
    calls++;
    return [{ result: answer }];
  };
  Object.assign(platform.scripting, { executeScript });
  const run = { tabId: 7, taxRin: RIN, branches: null };
  expect(await loadIssuer(run)).toBe(await loadIssuer(run));
  expect(calls).toBe(1);
  expect(platform.storage.local.records[KEY_RUN]).toMatchObject({
    issuer: { branch: '0', activity: '4690' },
  });

  answer = { status: 200, body: profile() };
  await expect(loadIssuer({ ...run, issuerBuilt: undefined, taxRin: '204815733' })).rejects.toMatchObject({
    code: 'TAX_MISMATCH',
  });
  answer = { status: 401 };
  await expect(loadIssuer({ tabId: 7, taxRin: RIN, branches: null })).rejects.toMatchObject({
    code: 'LOGIN',
  });
});
