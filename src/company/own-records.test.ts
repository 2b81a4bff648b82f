import '../../tests/fakes/locks';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { KEY_CONNECTOR_RULES, KEY_Q_AUTO } from '../queue/records';
import { entryByEntry } from '../shared/backup-part';
import { usePlatform } from '../shared/platform';
import { joinedOwnRecord } from './backup-part';
import { changeOwnRecord, claimSettings, ownRecord } from './own-records';

const DELTA = { id: '12', formerId: 'owner@delta.example' };
const NILE = { id: '13', formerId: 'owner@nile.example' };
const RULES = { odoo: { auto_approve: true } };
const OTHERS = { woocommerce: { auto_approve: true } };
let platform: FakePlatform;
const rulesOf = (company?: typeof DELTA) => ownRecord(KEY_CONNECTOR_RULES, company);
const link = ({ id, formerId }: typeof DELTA) =>
  platform.storage.local.set({ [KEY_ACCOUNT]: { linked: true, email: formerId, company_id: id } });

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
});

test("what an older version left is the first linked company's, and stays so", async () => {
  platform.storage.local.records = { [KEY_CONNECTOR_RULES]: RULES };
  await claimSettings({ id: DELTA.formerId, formerId: DELTA.formerId });
  expect(await rulesOf(NILE)).toBeUndefined();
  await claimSettings(DELTA);
  await changeOwnRecord(KEY_CONNECTOR_RULES, () => OTHERS, { id: NILE.formerId, formerId: NILE.formerId });
  await changeOwnRecord(KEY_CONNECTOR_RULES, (stored) => ({ ...stored, feed: {} }), NILE);
  expect(await rulesOf({ ...DELTA, formerId: 'new@delta.example' })).toEqual(RULES);
  expect(await rulesOf(NILE)).toEqual({ ...OTHERS, feed: {} });
});

test('a backup brings each company its own back, also on a device that another one used first', async () => {
  const part = joinedOwnRecord(KEY_CONNECTOR_RULES, entryByEntry);
  await link(DELTA);
  await changeOwnRecord(KEY_CONNECTOR_RULES, () => RULES);
  await link(NILE);
  await changeOwnRecord(KEY_CONNECTOR_RULES, () => OTHERS);
  const { records } = platform.storage.local;
  const covered = Object.entries(records).filter(([key]) => part.covers(key));
  const snapshot = await part.take!(Object.fromEntries(covered));

  platform.storage.local.records = {};
  await link(NILE);
  await part.putBack(snapshot, true);
  expect([await rulesOf(), await rulesOf(DELTA)]).toEqual([OTHERS, RULES]);
});

test('a map that grows gets back what it lacks, and loses nothing', async () => {
  const part = joinedOwnRecord(KEY_Q_AUTO, entryByEntry, { onlyGrows: true });
  await link(DELTA);
  await changeOwnRecord(KEY_Q_AUTO, () => ({ new: 2, both: 2 }));
  await part.putBack({ [KEY_Q_AUTO]: { old: 1, both: 1 }, [`${KEY_Q_AUTO}@13`]: { theirs: 1 } }, true);
  expect(await ownRecord(KEY_Q_AUTO)).toEqual({ old: 1, both: 2, new: 2 });
  expect(await ownRecord(KEY_Q_AUTO, NILE)).toEqual({ theirs: 1 });
});
