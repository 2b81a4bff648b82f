import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { isSignedBy } from '../world/signing-app/verify';
import { type PortalDocument, waitingDocuments } from '../world/tax-portal/documents';
import type { World } from '../world/world';
import { accessibilityFaults } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED } from './main-page';
import { PortalPanel } from './portal-panel';

/** No idle worker lives so long. */
const IDLE_WORKER_MS = 32_000;
const OFFICE = 'مكتب المحاسب';

let host: TestBrowser;
/** Has neither token nor signing application. */
let client: TestBrowser;
let world: World;
let owner: Page;
let office: Page;
let portal: Page;

beforeAll(async () => {
  host = await openBrowser();
  ({ world } = host);
  client = await openBrowser({ world });
  world.signingApp.uninstall();
  world.signingApp.set({ savedPin: world.signingApp.state.pin });
  for (const device of [host, client])
    await device.store({ ...LINKED, quorvalen_sync_token: world.accountServer.token });
  world.taxPortal.documents = waitingDocuments(3);
  owner = await host.openPage('app.html#remote');
  await pair();
  portal = await client.openPortal();
});
afterAll(async () => {
  await client.close();
  await host.close();
});

async function pair(): Promise<void> {
  await owner.getByRole('button', { name: 'إنشاء كود إقران' }).click();
  const code = await owner.locator('#rt-pair-code-display:visible').textContent();
  office = await client.openPage('app.html#remote');
  await office.getByLabel('اسم الجهاز ده (بيظهر لصاحب الفلاشة').fill(OFFICE);
  await office.getByLabel('اكتب كود الإقران').fill(code!.toLowerCase());
  await office.getByRole('button', { name: 'ربط مشفّر' }).click();
  await office.getByText('✓ تم الإقران المشفّر').waitFor();
  await office.getByRole('button', { name: 'طابور الفواتير' }).click();
  await office.getByText('الفلاشة عن بُعد متصلة: جهاز الفلاشة الرئيسي').waitFor();
  await office.getByText('من صفحة البوابة بتوقّع بفلاشة الجهاز المقترن').waitFor();
}

/** Presses the portal's own button at the client, for every document that waits. */
async function press(): Promise<void> {
  const before = world.accountServer.relay.requests.length;
  await portal.locator('#choose-all').check();
  await portal.locator('#ITIDA-OPEN-CERT-STORE-BTN svg').click();
  await expect.poll(() => world.accountServer.relay.requests.length).toBe(before + 1);
}

const refresh = () => owner.getByRole('button', { name: 'تحديث طلبات التوقيع' }).click();
const says = (text: string, timeout = 20_000) =>
  expect.poll(() => new PortalPanel(portal).text(), { timeout }).toContain(text);

test('a refusal is told at once and leaves nothing behind', async () => {
  await press();
  await says('قدّامه دقيقة');
  await refresh();
  await owner.getByRole('button', { name: 'رفض الطلب' }).click();
  await says('صاحب الفلاشة رفض');
  const { quorvalen_digests, quorvalen_halted } = await client.stored();
  expect([quorvalen_digests, quorvalen_halted]).toEqual([{}, undefined]);
  expect(world.signingApp.signRequests).toEqual([]);
});

test('its owner approves, and the portal gets its signatures in its order', async () => {
  // Nothing of the pair lives in memory alone.
  for (const device of [host, client]) {
    await (await device.worker()).evaluate(() => chrome.storage.session.clear());
    await device.killWorker();
  }
  await press();
  await refresh();
  const request = owner.locator('.rt-request');
  await request.getByText(`«${OFFICE}»`).waitFor();
  expect(await request.innerText()).toContain('3 فواتير');
  expect(await accessibilityFaults(owner)).toEqual([]);
  await request.getByRole('button', { name: 'موافقة' }).click();

  const signed = () => world.taxPortal.documents.filter(({ status }) => status === 'signed');
  await expect.poll(signed).toHaveLength(3);
  const { certificate } = world.signingApp.certificate;
  const isGenuine = ({ data, signature }: PortalDocument) =>
    isSignedBy(certificate, signature, Buffer.from(data, 'base64'));
  expect(await Promise.all(world.taxPortal.documents.map(isGenuine))).toEqual([true, true, true]);
  expect(world.signingApp.signRequests).toHaveLength(1);
  await request.waitFor({ state: 'detached' });
});

test('the client learns of a silent owner, though the browser ends an idle worker sooner', async () => {
  world.taxPortal.documents = waitingDocuments(2);
  await portal.reload();
  await press();
  await sleep(IDLE_WORKER_MS);
  world.accountServer.relay.requests.at(-1)!.state = 'expired';
  await says('صاحب الفلاشة ماردّش');
  expect((await client.stored()).quorvalen_halted).toBeUndefined();
});

test('a PIN that the token refuses costs one try, however often its owner approves', async () => {
  world.signingApp.set({ savedPin: '654321' });
  world.taxPortal.documents = waitingDocuments(2);
  await portal.reload();
  await press();
  await refresh();
  const request = owner.locator('.rt-request').first();
  await request.getByRole('button', { name: 'موافقة' }).click();
  await owner.locator('#halt-card').getByText('محاولات متبقية: 2').waitFor();
  await request.getByText('الفلاشة مقبلتش الرقم السري المحفوظ').waitFor();
  world.signingApp.set({ savedPin: '654321' });
  await request.getByRole('button', { name: 'موافقة' }).click();
  await request.getByText('التوقيع متوقف لحماية الفلاشة').waitFor();
  expect(world.signingApp.state.triesLeft).toBe(2);
  await request.getByRole('button', { name: 'رفض الطلب' }).click();
  await says('صاحب الفلاشة رفض');
});

test('a device that its owner revokes is asked for nothing more', async () => {
  await owner.getByRole('button', { name: 'إلغاء صلاحية الجهاز' }).click();
  await owner.getByText('مفيش أجهزة مقترنة').waitFor();
  await portal.locator('#ITIDA-OPEN-CERT-STORE-BTN svg').click();
  await says('مابقاش مقترن');
  await client.ring('quorvalen-account-refresh');
  await office.locator('#qvn-open-remote-pill', { hasText: /^\s*الفلاشة عن بُعد\s*$/ }).waitFor();
});

test('a code that its owner takes back, or that has run out, shows no more', async () => {
  await owner.clock.install();
  const create = () => owner.getByRole('button', { name: 'إنشاء كود إقران' }).click();
  const code = owner.locator('#rt-pair-code-display');
  await create();
  await code.waitFor();
  await owner.clock.fastForward(600_000);
  await owner.getByText('كود الإقران انتهى').waitFor();
  expect(await code.isVisible()).toBe(false);

  await owner.locator('#rt-pairs-list').getByRole('button').click();
  await owner.getByText('مفيش أجهزة مقترنة').waitFor();
  await create();
  await code.waitFor();
  const waiting = owner.locator('#rt-pairs-list li', { hasText: 'بانتظار إدخال الكود' });
  await waiting.getByRole('button').click();
  await waiting.waitFor({ state: 'detached' });
  expect(await code.isVisible()).toBe(false);
});
