import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { encryptSnapshot } from '../../src/backup/envelope/encrypt';
import { generateRecoveryKey } from '../../src/backup/envelope/keys';
import type { AccountRecord } from '../../src/core/account/account-record';
import { companyMarkName } from '../../src/localfirst/crypto/wraps';
import type { Fields } from '../../src/shared/records';
import { ACCOUNT_SERVER } from '../../src/shared/settings';
import type { LedgerDocument } from '../../src/tax-engine/ledger-document';
import { ledgerDocument } from '../fakes/ledger-document';
import type { World } from '../world/world';
import { openBrowser, type TestBrowser } from './harness';
import { callInWorker } from './in-worker';
import { quick } from './own-device';

const RIN = '123456789';
const LOGIN = { email: 'mona@delta-trade.example', password: 'كلمة-السر-7' };

let browser: TestBrowser;
let world: World;

beforeEach(async () => {
  browser = await openBrowser();
  ({ world } = browser);
});
afterEach(() => browser.close());

/** Links the account as its owner does: on the account server's page, once he has agreed to the terms. */
async function link(device: TestBrowser): Promise<void> {
  await device.store({ quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 } });
  // The tab closes by itself once the account is linked, perhaps before all of it is loaded.
  const page = await device.context.newPage();
  await page.goto(`${ACCOUNT_SERVER.origin}/account/extension-sync.php?suite=1`, { waitUntil: 'commit' });
  const company = async () =>
    ((await device.stored()).quorvalen_account as AccountRecord | undefined)?.company_id;
  await expect.poll(company).toBe('12');
}

const ask = (page: Page, message: object): Promise<Record<string, unknown>> =>
  page.evaluate((sent) => chrome.runtime.sendMessage(sent), message);

const documents = (count: number): LedgerDocument[] =>
  Array.from({ length: count }, (_, index) =>
    ledgerDocument({ uuid: `U${index}`, internalId: `A-${index}` }),
  );

/** The books of an owner who has worked for a while. */
async function work(device: TestBrowser, page: Page): Promise<void> {
  await ask(page, { ...quick('Q-1'), approve_now: false, sign_now: false });
  await ask(page, { type: 'portal-cred-save', ...LOGIN });
  await callInWorker(device, 'src/archive/portal-archive.ts', 'saveArchive', RIN, { docs: documents(300) });
  await device.store({
    quorvalen_expenses_123456789: [{ id: 'e1', description: 'إيجار المكتب', amount: 5000 }],
    quorvalen_local_item_map: { TEA: { external_code: 'TEA', egs_code: 'EG-123456789-1001' } },
    quorvalen_submitted: { 'Q-0': { state: 'submitted', at: 5, uuid: 'U-Q0', rin: RIN, final: 'valid' } },
    quorvalen_pos_chains: { 'pos-1': { nextNumber: 8, previousUUID: 'abc', updatedAt: 7 } },
    quorvalen_mode: 'review',
  });
}

const snapshots = () => world.accountServer.vault.snapshots;

/** Another computer of the owner has left a snapshot at the account server. */
async function leaveSnapshot(recoveryKey: string, storage: Fields): Promise<void> {
  const options = { recoveryKey, iterations: 1000, reason: 'نسخة يومية', category: 'daily' } as const;
  const envelope = await encryptSnapshot({ storage }, options);
  const { snapshotId: snapshot_id, createdAt: created_at, counts } = envelope;
  const left = { snapshot_id, created_at, counts: { ...counts }, envelope: { ...envelope } };
  world.accountServer.vault.snapshots = [left, ...snapshots()];
}

test('a new computer gets everything back by itself, and enters nothing anew', async () => {
  await link(browser);
  const first = await browser.openPage('app.html#backup');
  await work(browser, first);
  await first.getByRole('button', { name: 'حفظ نسخة الآن' }).click();
  await first.getByText('متزامنة سحابياً').waitFor();
  const key = await first.getByLabel('مفتاح الطوارئ (على').inputValue();

  const second = await openBrowser({ world });
  try {
    // The browser brings the owner's key to every install of his profile.
    await (await second.worker()).evaluate(
      (synced) => chrome.storage.sync.set({ quorvalen_vault_auto_key: synced }),
      key,
    );
    await second.store({ quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 } });
    for (const name of ['welcome.html', 'how-it-works.html', 'app.html#queue'])
      await (await second.openPage(name)).close();
    const page = await second.openPage('app.html#backup');
    // Each view stores what it was left with.
    for (const view of ['queue', 'accounting', 'connect/codes', 'backup'])
      await page.evaluate((name) => Object.assign(location, { hash: name }), view);
    const other = await second.openPage('app.html#backup');
    await link(second);
    for (const open of [page, other]) await open.getByText('تم استرجاع جميع بياناتك').waitFor();

    const records = [
      'quorvalen_expenses_123456789',
      'quorvalen_local_item_map',
      'quorvalen_submitted',
      'quorvalen_pos_chains',
      'quorvalen_mode',
      'quorvalen_local_queue',
      'quorvalen_q_items',
    ];
    const [there, here] = [await browser.stored(), await second.stored()];
    for (const record of records) expect([record, here[record]]).toEqual([record, there[record]]);
    const archive = (device: TestBrowser) =>
      callInWorker(device, 'src/archive/portal-archive.ts', 'loadArchive', RIN) as Promise<{ docs: [] }>;
    expect((await archive(second)).docs).toEqual((await archive(browser)).docs);
    expect(await ask(page, { type: 'vault-cred-export' })).toMatchObject({ portalCred: LOGIN });
  } finally {
    await second.close();
  }
});

test('a new computer leads to the backup before anything else, and whoever worked on without it finds both lives', async () => {
  const key = generateRecoveryKey();
  const paid = (id: string, name: string, grossMonthly: number) => ({ id, name, grossMonthly });
  const approved = { id: 'a', internal_id: 'Q-1', status: 'approved', document: { totalAmount: 114 } };
  await leaveSnapshot(key, {
    quorvalen_expenses_123456789: [{ id: 'e1', amount: 5 }],
    quorvalen_local_queue: { a: approved },
    quorvalen_mode: 'auto',
    quorvalen_acc_prefs_123456789: { vatFrequency: 'monthly', hasEmployees: true },
    quorvalen_employees_123456789: [paid('1', 'محمد', 7000), paid('2', 'محمد', 12_000)],
  });
  const { state } = world.accountServer;
  // Of the lost computer, whose key this one doesn't have.
  const holder_id = await companyMarkName('12');
  state.wraps.push({ holder_id, kind: 'device', wrapped: 'AAAA', cdk_version: 1 });

  const page = await browser.openPage('app.html#queue');
  await link(browser);
  await page.locator('#crb-detail', { hasText: 'فواتير في الطابور: 1' }).waitFor();
  await ask(page, { type: 'q-sync' });
  await page.getByText('مفيش فاتورة هتتدخل من الجهاز ده لحد ما تحل الرسالة اللي فوق').waitFor();
  expect(await page.locator('#company-key-card').isVisible()).toBe(false);
  await page.locator('#crb-dismiss').click();

  await ask(page, { ...quick('Q-1'), approve_now: false, sign_now: false });
  const show = (view: string) => page.evaluate((hash) => Object.assign(location, { hash }), view);
  await browser.store({ quorvalen_cpa_companies: [{ rin: RIN, name: 'شركة النيل', kind: 'corp_106' }] });
  await show('accounting/settings');
  await page.getByLabel('دورية إقرار').selectOption('quarterly');

  // With the key of his card in a wrong field.
  await show('queue');
  await page.getByRole('button', { name: 'ضم الجهاز' }).click();
  await page.getByLabel('عندك رمز استرداد؟').fill(key);
  await page.getByRole('button', { name: 'استرداد المفتاح' }).click();
  await page.locator('#bk-restore').waitFor();
  await expect.poll(() => page.getByLabel('مفتاح الطوارئ (على').inputValue()).toBe(key);
  await page.getByLabel('مفتاح الطوارئ (على').press('Enter');
  await page.getByText('شغلك اللي على الجهاز ده فضل زي ما هو').first().waitFor();
  expect(await browser.stored()).toMatchObject({
    quorvalen_expenses_123456789: [{ id: 'e1', amount: 5 }],
    quorvalen_acc_prefs_123456789: { vatFrequency: 'quarterly', hasEmployees: true },
    quorvalen_card_saved: true,
  });
  await show('accounting/payroll');
  await page.getByText('19,000.00').waitFor();
  await show('queue');
  await page.getByText('رقمها مستخدم في فاتورة تانية').waitFor();
  expect(await page.locator('#mode-auto').getAttribute('aria-checked')).toBe('false');
});

/** Its owner has nothing but his account and the recovery card. */
async function restoreWithCard(device: TestBrowser, key: string): Promise<Page> {
  const pages = [await device.openPage('app.html#backup'), await device.openPage('app.html#backup')];
  await link(device);
  for (const page of pages) {
    await page.getByText('وجدنا نسخاً سحابية مشفرة لحسابك').waitFor();
    expect(await page.getByText('محمية ومشفّرة تلقائياً').count()).toBe(0);
  }
  const [page, other] = pages as [Page, Page];
  await page.getByLabel('مفتاح الطوارئ (على').fill(key.toLowerCase());
  await page.keyboard.press('Enter');
  // The check that every page makes may have been faster than the button.
  await other.getByText(/محمية ومشفّرة تلقائياً|تم استرجاع جميع بياناتك/).waitFor();
  await expect.poll(() => other.getByLabel('مفتاح الطوارئ (على').inputValue()).toBe(key);
  return other;
}

test('the recovery card opens what each further computer saves, and any two of them at once', async () => {
  const key = generateRecoveryKey();
  const expense = (id: string) => ({ id, amount: 5 });
  const expenses = async (device: TestBrowser) => (await device.stored()).quorvalen_expenses_123456789;
  const firstSaves = (...ids: string[]) =>
    leaveSnapshot(key, { quorvalen_expenses_123456789: ids.map(expense) });
  await firstSaves('first');
  const page = await restoreWithCard(browser, key);
  expect(await expenses(browser)).toEqual([expense('first')]);
  // A snapshot of its own accord would come to stand before what the first one saves next.
  await browser.store({
    quorvalen_auto_backup_enabled: false,
    quorvalen_expenses_123456789: [expense('first'), expense('second')],
  });
  await page.getByRole('button', { name: 'حفظ نسخة الآن' }).click();
  const isPressed = ({ counts }: { counts?: Fields }) => counts?.category === 'manual';
  await expect.poll(() => snapshots().some(isPressed)).toBe(true);
  await firstSaves('first', 'meanwhile');

  const third = await openBrowser({ world });
  try {
    const last = await restoreWithCard(third, key);
    expect(await expenses(third)).toEqual([expense('first'), expense('meanwhile')]);
    await last.getByRole('button', { name: 'استرجاع من السيرفر: نسخة احتياطية بضغطة' }).click();
    const all = ['first', 'meanwhile', 'second'].map(expense);
    await expect.poll(() => expenses(third)).toEqual(all);
  } finally {
    await third.close();
  }
});

test('who logs out has his last snapshot on the server, or stays linked; and nobody there can read it', async () => {
  await link(browser);
  const page = await browser.openPage('app.html');
  await work(browser, page);
  const { accountServer } = world;
  // After three answers of 500 and more the browser itself would hold back the second press.
  accountServer.override('vault-backup.php', { status: 403, body: 'broken' });
  const button = page.getByRole('button', { name: 'تسجيل الخروج وحفظ النسخة' });
  await browser.store({ quorvalen_card_saved: true });
  await page.locator('#acct-chip').click();
  await button.hover();
  await page.mouse.down();
  // The first snapshot is made as he presses, and the menu advises him to save his card.
  await browser.store({ quorvalen_card_saved: false, quorvalen_auto_backup_meta: { lastBackupAt: 1 } });
  await page.locator('#account-card').waitFor();
  await page.mouse.up();
  await page.getByText('لم يتم تسجيل الخروج').waitFor();
  expect(await browser.stored()).toMatchObject({
    quorvalen_account: { linked: true },
    quorvalen_portal_cred: {},
  });

  accountServer.override('vault-backup.php', null);
  await button.click();
  await page.getByText('اربط كورفالين بحسابك').waitFor();
  expect(await browser.stored()).not.toHaveProperty('quorvalen_sync_token');
  expect(snapshots()[0]).toMatchObject({
    counts: { category: 'pre_logout', docs: 300, hasPortalCred: true },
  });
  const told = world.requests.filter(({ path }) => path.endsWith('vault-backup.php')).map(({ text }) => text);
  const secrets = [
    accountServer.token,
    LOGIN.email,
    LOGIN.password,
    'شركة النيل',
    'Q-1',
    'إيجار المكتب',
    RIN,
  ];
  for (const secret of secrets) expect(told.join('\n')).not.toContain(secret);

  // The next account's server has nothing yet, though nothing has changed here since.
  accountServer.vault.snapshots = [];
  accountServer.email = 'other@delta-trade.example';
  await link(browser);
  await expect.poll(() => snapshots().length).toBeGreaterThan(0);
});

test('edits make one snapshot once the owner pauses', async () => {
  await link(browser);
  const page = await browser.openPage('app.html#backup');
  await work(browser, page);
  await expect.poll(() => snapshots().length).toBeGreaterThan(0);
  await page.waitForFunction(() => document.querySelectorAll('.bk-row').length > 0);
  const rows = () => page.locator('.bk-row').count();
  const expense = (amount: number) => browser.store({ quorvalen_expenses_123456789: [{ id: 'e1', amount }] });

  const before = await rows();
  for (const amount of [1, 2, 3]) await expense(amount);
  await expect.poll(rows).toBe(before + 1);

  // What still waits as the last page is closed, the next one saves.
  await expense(4);
  await page.close();
  const next = await browser.openPage('app.html#backup');
  await expect.poll(() => next.locator('.bk-row').count()).toBe(before + 2);
});

test('from a file and the recovery kit, which the page had the owner save, everything is back on an empty computer', async () => {
  const advice = 'متتفتحش على كمبيوتر جديد من غير بطاقة الطوارئ';
  await link(browser);
  const page = await browser.openPage('app.html#backup');
  await work(browser, page);
  await page.getByText('وناقصها بطاقة الطوارئ').waitFor();
  // Beside the log-out, too, and on every other view from the next one on: nothing moves away from who presses it.
  expect(await page.getByText(advice).count()).toBe(2);
  await page.evaluate(() => Object.assign(location, { hash: 'queue' }));
  await page.locator('#cloud-restore-banner').getByText(advice).waitFor();
  await page.evaluate(() => Object.assign(location, { hash: 'backup' }));
  const unfold = (view: Page) => view.locator('#bk-advanced-details > summary').click();
  const downloaded = async (name: string) => {
    const download = page.waitForEvent('download');
    await page.getByRole('button', { name }).first().click();
    return readFileSync(await (await download).path());
  };
  await unfold(page);
  // Its button stands so far down that the status line is out of sight.
  await page.setViewportSize({ width: 1280, height: 500 });
  const file = await downloaded('تحميل ملف');
  await page.locator('#status-line', { hasText: 'تم تحميل الملف' }).waitFor({ timeout: 5000 });
  const kit = (await downloaded('تحميل بطاقة الطوارئ')).toString();
  const [, key = ''] = /Recovery Key\): (QVN-[A-Z0-9-]+)/.exec(kit) ?? [];
  await expect.poll(() => page.getByText(advice).count()).toBe(0);

  const other = await openBrowser();
  try {
    await other.store({
      quorvalen_consent_v2: { agreed: true, at: 1, ver: 2 },
      quorvalen_account: { linked: true },
    });
    const view = await other.openPage('app.html#backup');
    await unfold(view);
    const take = (name: string, buffer: Buffer) =>
      view.locator('#bk-file-import').setInputFiles({ name, mimeType: 'application/json', buffer });
    const status = view.getByRole('status').filter({ has: view.locator('span') });
    await take('photo.qvnbackup', Buffer.from('PNG'));
    await status.getByText('ملف نسخة احتياطية غير صالح.').waitFor();
    await take('empty.qvnbackup', Buffer.from(''));
    await status.getByText('INVALID_BACKUP_ENVELOPE').waitFor();
    await take('mine.qvnbackup', file);
    await status.getByText('TAMPER_OR_WRONG_KEY').waitFor();
    await view.getByLabel('مفتاح الطوارئ (على').fill(key.toLowerCase());
    await view.keyboard.press('Tab');
    await take('mine.qvnbackup', file);
    await status.getByText('تم الاسترجاع بنجاح').waitFor();
    expect(await other.stored()).toMatchObject({
      quorvalen_expenses_123456789: [{ id: 'e1', amount: 5000 }],
      quorvalen_archive_123456789: { count: 300 },
      quorvalen_portal_cred: { enabled: true },
    });
  } finally {
    await other.close();
  }
});
