import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { accessibilityFaults, tabTo } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';
import { brightness, sharpness, sizeOf } from './png';

/** The browser answers its own question by itself: which tab to share. */
const SHARED_TAB = 'shared tab';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser({ args: [`--auto-select-tab-capture-source-by-title=${SHARED_TAB}`] });
});
afterAll(() => browser.close());
beforeEach(async () => {
  const { accountServer, requests } = browser.world;
  requests.length = 0;
  Object.assign(accountServer.support, { threads: [], posts: [], company: null });
  await startAfresh(browser, { ...LINKED, quorvalen_sync_token: accountServer.token });
});

const desk = () => browser.world.accountServer.support;
const checkIn = () => browser.ring('quorvalen-account-refresh');
const focused = (page: Page) => page.evaluate(() => document.activeElement?.id);

async function write(page: Page, title: string, details: string): Promise<void> {
  await page.locator('#fb-title-input').fill(title);
  await page.locator('#fb-details-input').fill(details);
}

/** A photo as a phone takes it, with the place where it was taken. */
async function photo(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d');
    return [...new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())];
  });
  const place = Buffer.from('Exif\0\0GPS 30.0444 31.2357');
  const mark = Buffer.from([0xff, 0xe1, 0, place.length + 2]);
  return Buffer.concat([Buffer.from(bytes.slice(0, 2)), mark, place, Buffer.from(bytes.slice(2))]);
}

test('a whole talk with the support desk', async () => {
  const page = await browser.openPage('app.html');
  await page.locator('#fb-open').click();
  await write(page, ' الفاتورة\u202E <b>واقفة</b> ', 'التفاصيل هنا\n\n\n\nQvsyn');
  await page.locator('#fb-seg-problem').click();
  await page
    .locator('#fb-file')
    .setInputFiles({ name: 'IMG_2024.HEIC.jpeg', mimeType: 'image/heic', buffer: await photo(page) });
  expect(await page.locator('#fb-img-name').textContent()).toBe('IMG_2024.HEIC.png');
  expect(await accessibilityFaults(page)).toEqual([]);
  const { accountServer } = browser.world;
  accountServer.override('feedback.php', {
    status: 413,
    body: { error: 'IMAGE_TOO_LARGE', max_bytes: 1024 * 1024 },
  });
  await page.locator('#fb-send').click();
  await page.locator('#fb-img-error', { hasText: 'والحد 1 ميجا' }).waitFor();
  accountServer.override('feedback.php', null);
  await page.locator('#fb-send').click();
  await page.locator('#fb-t-note').waitFor();
  // The title is what was typed, as text.
  expect(await page.locator('#fb-t-title').textContent()).toBe('الفاتورة <b>واقفة</b>');

  const [request] = desk().posts;
  expect(request!.key).toMatch(/^qvn-[0-9a-f]{32}$/);
  const parts = request!.parts.map(([name, value]) => [name, typeof value === 'string' ? value : value.name]);
  expect(parts).toEqual([
    ['type', 'problem'],
    ['title', 'الفاتورة <b>واقفة</b>'],
    // A form's own line ends.
    ['details', 'التفاصيل هنا\r\n\r\nQvsyn'],
    ['ext_version', expect.stringMatching(/^\d/)],
    ['page', 'app'],
    ['os', 'Linux'],
    ['chrome', expect.stringMatching(/^\d+\./)],
    ['image', 'screenshot.png'],
  ]);
  const image = request!.parts.at(-1)![1] as File;
  expect(Buffer.from(await image.arrayBuffer()).toString('latin1')).not.toContain('GPS');

  await page.locator('#fb-close').click();
  const [thread] = desk().threads;
  desk().reply(thread!, 'جرّب دلوقتي');
  await checkIn();
  await page.locator('#fb-badge', { hasText: '1' }).waitFor();
  const worker = await browser.worker();
  const notices = () => worker.evaluate(() => chrome.notifications.getAll());
  await expect.poll(notices).toEqual({ [`qvn-support-${thread!.id}`]: true });
  await page.locator('#fb-unread').click();
  await page.locator('#fb-r-input').fill('لسه واقفة');
  await page.locator('#fb-r-send').click();
  await page.locator('#fb-t-note').waitFor();
  await page.locator('#fb-badge').waitFor({ state: 'hidden' });
  expect(await page.locator('#fb-unread').isVisible()).toBe(false);
  expect(desk().posts[1]!.parts).toEqual([
    ['op', 'reply'],
    ['id', thread!.id],
    ['body', 'لسه واقفة'],
  ]);

  desk().close(thread!);
  await page.locator('#fb-back').click();
  await page.locator('.sp-row').click();
  await page.locator('.sp-sys', { hasText: 'الدعم قفل الطلب' }).waitFor();
  await page.locator('#fb-r-input').fill('رجعت تاني');
  await page.locator('#fb-r-send', { hasText: 'ابعت وافتح الطلب' }).click();
  await page.locator('#fb-t-state', { hasText: 'مستني رد الدعم' }).waitFor();
  expect(desk().threads).toMatchObject([{ state: 'awaiting_staff', messages: { length: 4 } }]);
});

async function heldPicture(page: Page): Promise<Buffer> {
  const read = async (image: HTMLImageElement) => [
    ...new Uint8Array(await (await fetch(image.src)).arrayBuffer()),
  ];
  return Buffer.from(
    await page.locator('#fb-preview').evaluate(read as (image: Element) => Promise<number[]>),
  );
}

/** The browser picks the tab to be shared by its title, which it learns a moment after the page has it. */
async function share(tab: Page): Promise<void> {
  await tab.evaluate((title) => void Object.assign(document, { title }), SHARED_TAB);
  const session = await browser.context.newCDPSession(tab);
  const known = async () => (await session.send('Target.getTargetInfo')).targetInfo.title;
  await expect.poll(known).toBe(SHARED_TAB);
  await session.detach();
}

test('a picture of the portal shows none of its invoices, one of this page not the panel', async () => {
  const page = await browser.openPage('app.html');
  await page.locator('#fb-open').click();
  await write(page, 'صورة البوابة', 'الجدول مش راضي يفتح');
  await share(page);
  await page.locator('#fb-capture-self').click();
  await page.locator('#fb-img-name', { hasText: 'quorvalen-screen.png' }).waitFor();
  // The panel and what darkens the page behind it go together.
  expect(brightness(await heldPicture(page), { x: 700, y: 5 })).toBe(255);
  expect(await page.locator('#fb-panel').isVisible()).toBe(true);
  await page.locator('#fb-img-remove').click();
  await page.evaluate(() => void Object.assign(document, { title: '' }));

  const portal = await browser.openPortal();
  await portal.evaluate(() => {
    const row = '<p style="font: 22px/26px sans-serif; margin: 0">شركة الدلتا 313717919 — 1,254,900.75</p>';
    document.body.innerHTML = row.repeat(40);
  });
  await share(portal);
  await page.bringToFront();
  await page.locator('#fb-capture').click();
  await page.locator('#fb-img-name', { hasText: 'portal-tab.png' }).waitFor();
  expect(await focused(page)).toBe('fb-img-remove');
  await page.locator('#fb-send').click();
  await page.locator('#fb-t-note').waitFor();
  const sent = Buffer.from(await (desk().posts[0]!.parts.at(-1)![1] as File).arrayBuffer());
  const { w, h } = sizeOf(sent);
  const part = (x: number, y: number, width: number, height: number) => ({
    x: Math.round(w * x),
    y: Math.round(h * y),
    w: Math.round(w * width),
    h: Math.round(h * height),
  });
  expect(sharpness(sent, part(0, 0, 1, 0.2))).toBeGreaterThan(100);
  expect(sharpness(sent, part(0.04, 0.24, 0.92, 0.64))).toBeLessThan(10);
});

test('a picture of this page shows no key that opens the backups', async () => {
  const page = await browser.openPage('app.html#backup');
  await share(page);
  await page.locator('#bk-advanced-details > summary').click();
  const key = page.locator('#bk-recovery-key');
  await expect.poll(() => key.inputValue()).toMatch(/^QVN-/);
  await key.scrollIntoViewIfNeeded();
  const { x, y, width: w, height: h } = (await key.boundingBox())!;
  const place = { x: Math.round(x) + 4, y: Math.round(y) + 4, w: Math.round(w) - 8, h: Math.round(h) - 8 };
  expect(sharpness(await page.screenshot(), place)).toBeGreaterThan(5);
  await page.locator('#fb-open').click();
  await page.locator('#fb-capture-self').click();
  await page.locator('#fb-img-name', { hasText: 'quorvalen-screen.png' }).waitFor();
  expect(sharpness(await heldPicture(page), place)).toBe(0);
  expect(await key.evaluate((field) => field.style.visibility)).toBe('');
});

test('a send that hangs ends by itself and keeps every word; trying again counts once', async () => {
  const worker = await browser.worker();
  const hurry = (isHasty: boolean) =>
    worker.evaluate((hasty) => {
      const scope = globalThis as unknown as { wait?: typeof AbortSignal.timeout };
      scope.wait ??= AbortSignal.timeout.bind(AbortSignal);
      AbortSignal.timeout = (ms) => scope.wait!(hasty && ms === 60_000 ? 1500 : ms);
    }, isHasty);
  const page = await browser.openPage('app.html');
  await page.locator('#fb-open').click();
  await write(page, 'النت بيقطع', 'التفاصيل كلها هنا');
  const send = page.locator('#fb-send');
  const keys = () =>
    browser.world.requests
      .filter(({ path }) => path.endsWith('feedback.php'))
      .map(({ headers }) => headers['idempotency-key']);

  await hurry(true);
  // The desk has the request, but its answer never comes.
  const answer = desk().answer.bind(desk());
  desk().answer = async (request) => {
    await answer(request);
    return new Promise(() => undefined);
  };
  await send.click();
  await page.keyboard.press('Escape');
  await send.getByText('جرّب تاني').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => focused(page)).toBe('fb-open');
  await page.keyboard.press('Enter');
  expect(await page.locator('#fb-details-input').inputValue()).toBe('التفاصيل كلها هنا');

  await hurry(false);
  desk().answer = answer;
  await send.click();
  await page.locator('#fb-t-note').waitFor();
  expect(desk().threads).toHaveLength(1);
  expect(new Set(keys()).size).toBe(1);

  // One changed letter makes it another request.
  desk().close(desk().threads[0]!);
  await page.locator('#fb-back').click();
  await page.locator('#fb-new-request').click();
  await write(page, 'النت بيقطع', 'التفاصيل كلها هنا');
  browser.world.accountServer.override('feedback.php', { status: 503 });
  await send.click();
  await page.locator('#fb-banner[data-kind="server"]').waitFor();
  browser.world.accountServer.override('feedback.php', null);
  await write(page, 'النت بيقطع', 'التفاصيل كلها هنا.');
  await send.click();
  await page.locator('#fb-t-note').waitFor();
  expect(new Set(keys()).size).toBe(3);
});

test('the address opens a thread, by keyboard alone it is answered, and no picture goes to another', async () => {
  const first = desk().add({ title: 'الأول' });
  desk().reply(first, 'جرّب كده');
  const second = desk().add({ title: 'التاني', mine: false, requester_email: 'k.adel@nile-foods.example' });
  desk().reply(second, 'وإنت كمان');
  const page = await browser.openPage(`app.html#support=${first.id}`);
  await page.locator('#fb-t-title', { hasText: 'الأول' }).waitFor();
  await page.locator('#fb-r-input').waitFor();

  // The picture is still being prepared when the owner goes on.
  await page.evaluate(() => {
    const decode = createImageBitmap;
    const ready = new Promise<void>((go) => Object.assign(globalThis, { go }));
    Object.assign(globalThis, { createImageBitmap: (file: Blob) => ready.then(() => decode(file)) });
  });
  const picture = { name: 'a.jpg', mimeType: 'image/jpeg', buffer: await photo(page) };
  await page.locator('#fb-r-file').setInputFiles(picture);
  await page.keyboard.press('Escape');
  await expect.poll(() => focused(page)).toBe('fb-open');
  await page.keyboard.press('Enter');
  // The first may still be on its way to being read.
  await tabTo(page, '.sp-row.is-unread:has-text("التاني")');
  await page.keyboard.press('Enter');
  await page.locator('#fb-t-title', { hasText: 'التاني' }).waitFor();
  await page.evaluate(() => (globalThis as unknown as { go(): void }).go());
  await tabTo(page, '#fb-r-input');
  await page.keyboard.type('شكراً');
  await tabTo(page, '#fb-r-send');
  await page.keyboard.press('Enter');
  await page.locator('#fb-t-state', { hasText: 'مستني رد الدعم' }).waitFor();
  expect(desk().posts[0]!.parts).toEqual([
    ['op', 'reply'],
    ['id', second.id],
    ['body', 'شكراً'],
  ]);
});

test("another account sees nothing of the last one's requests, also while its own are still being read", async () => {
  desk().reply(desk().add({ title: 'الأول' }), 'جرّب كده');
  const page = await browser.openPage('app.html');
  await page.locator('#fb-open').click();
  await page.locator('.sp-row').waitFor();
  let isAsked = false;
  const answer = desk().answer.bind(desk());
  desk().answer = () => {
    isAsked = true;
    return new Promise(() => undefined);
  };
  await browser.store({ quorvalen_account: { ...LINKED.quorvalen_account, email: 'other@delta.example' } });
  await expect.poll(() => isAsked).toBe(true);
  await page.locator('#fb-open').click();
  await page.locator('#fb-title-input').waitFor();
  expect(await page.locator('.sp-row, #fb-back:visible').count()).toBe(0);
  desk().answer = answer;
});
