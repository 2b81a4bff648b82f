/*
 * Checks that what is remembered of uploads, both the recent files and the column mappings, stays
 * with the account that was linked when it was stored. One fake platform serves both tests and
 * isn't reset between them, so each links its own account first.
 */
import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { usePlatform } from '../../shared/platform';
import { connectList } from '../connections/list';
import { rememberUpload } from './recent';
import { savedMapping, saveMapping } from './saved-mappings';

const platform = fakePlatform();
usePlatform(platform);

/**
 * Switches the device to another account by overwriting the stored record; the rest of the storage
 * stays, as the tests need.
 */
function link(company_id: string) {
  const account = { linked: true as const, email: `${company_id}@nile.example`, checked_at: 1, company_id };
  platform.storage.local.records[KEY_ACCOUNT] = account;
  return account;
}

test('the files of one account are not listed for the next one', async () => {
  const channels = async (company: string) => (await connectList(link(company))).channels;
  // Must come before `rememberUpload`, which is given no account.
  link('12');
  await rememberUpload({ name: 'مبيعات.xlsx', at: '2026-03-01', invoices: 2, staged: 2, blocked: 0 });
  expect(await channels('12')).toMatchObject({ excel: { last_upload_at: '2026-03-01' } });
  expect(await channels('13')).toMatchObject({ excel: { last_upload_at: undefined } });
});

test("how one account's columns were matched, and taxed, counts for no other", async () => {
  const mapping = { fields: { number: 'رقم' }, vat_default: false };
  link('12');
  await saveMapping(['رقم'], mapping);
  expect(await savedMapping(['رقم'])).toMatchObject(mapping);
  link('13');
  expect(await savedMapping(['رقم'])).toBeUndefined();
});
