/*
 * Checks the extension's main page against a simulated signing application and tax portal: the
 * token's state, the PIN, the next step towards signing, broadcasts, the signing mode and the
 * portal login. All tests share one browser, so before each the signing application returns to its
 * working state and the extension to a linked start. A test then brings about a situation through
 * the world, the extension's storage or a replaced message answer, and waits for the page to show
 * it. Where time matters, the page runs on a clock that the test moves; the worker and the world
 * keep real time.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { WORKING_STATE } from '../world/signing-app/state';
import { accessibilityFaults, tabTo } from './accessibility';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, openSettings, standIn, startAfresh } from './main-page';
import { invoices, NEW } from './queue-invoices';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  browser.world.signingApp.set(WORKING_STATE);
  await startAfresh(browser, LINKED);
});

/**
 * Waits for the card to be in the page, not to be visible, so it also works while the settings are
 * closed.
 */
const tokenIs = (page: Page, state: string) =>
  page.locator(`#token-card[data-state="${state}"]`).waitFor({ state: 'attached', timeout: 10_000 });

test('a token shows by itself once it is plugged in, and is then left alone', async () => {
  browser.world.signingApp.set({ plugged: false });
  const page = await browser.openPage('app.html');
  await page.clock.install();
  // Timers that the page has already started run on the real clock. Loaded again, it starts them
  // on the installed one.
  await page.reload();
  await openSettings(page);
  await tokenIs(page, 'not-plugged');
  expect(await accessibilityFaults(page)).toEqual([]);

  browser.world.signingApp.set({ plugged: true });
  // No button is pressed: three seconds of the page's time must be enough for it to look again by
  // itself.
  await page.clock.runFor(3000);
  await tokenIs(page, 'ready');
  expect(await page.locator('#token-sub').textContent()).toContain(WORKING_STATE.organization);
  expect(await page.locator('#ready-token-state').textContent()).toBe('جاهزة للتوقيع');

  const asked = await standIn(page, { 'token-status': { ok: true } });
  await page.clock.runFor(10_000);
  expect(await asked()).toEqual([]);
});

test('a token that the run misses is no longer called ready', async () => {
  const page = await browser.openPage('app.html');
  await tokenIs(page, 'ready');
  browser.world.signingApp.set({ plugged: false });
  // Nothing tells the page that the token was pulled out. The phase that a run leaves in storage
  // has to make it look again.
  await browser.store({ quorvalen_run: { phase: 'waiting_token', at: Date.now() } });
  await tokenIs(page, 'not-plugged');
});

test('an application that is taken off the computer is not called connected for long', async () => {
  const { signingApp } = browser.world;
  const page = await browser.context.newPage();
  // Installed before the address is opened, the clock governs the page from its first timer, so no
  // reload is needed.
  await page.clock.install();
  await page.goto(`chrome-extension://${browser.extensionId}/app.html`);
  await tokenIs(page, 'ready');
  signingApp.uninstall();
  await page.clock.runFor(61_000);
  await page.locator('#ready-host-state', { hasText: 'مش متصل' }).waitFor();
  // The tests after this one use the same signing application.
  signingApp.reinstall();
});

test('a PIN is armed by keyboard, and a saved one is forgotten', async () => {
  const page = await browser.openPage('app.html');
  await tokenIs(page, 'ready');
  await openSettings(page);
  await tabTo(page, '#token-pin-input');
  await page.keyboard.type('123');
  await page.keyboard.press('Enter');
  // The message asks for 6 to 16 characters. The three refused ones stay in the field, so the next
  // three complete them to 123456.
  await page.getByText('الرقم السري من 6 لـ 16 خانة.').waitFor();
  await page.keyboard.type('456');
  expect(await browser.stored()).not.toHaveProperty('quorvalen_armed_pin');
  await page.keyboard.press('Enter');
  await page.locator('#token-pin-ok', { hasText: 'اتجهّز الرقم السري' }).waitFor();
  expect(await page.locator('#token-pin-input').inputValue()).toBe('');
  // The armed PIN lies in session storage, which the browser holds in memory and doesn't write to
  // disk.
  const armed = await (await browser.worker()).evaluate(() => chrome.storage.session.get());
  expect(armed).toMatchObject({ quorvalen_armed_pin: { pin: '123456' } });

  browser.world.signingApp.set({ savedPin: '123456' });
  // A ready token is not asked about again by itself, so the saved PIN shows after a refresh.
  await tabTo(page, '#token-refresh');
  await page.keyboard.press('Enter');
  await page.locator('#pin-forget').waitFor();
  // The portal's own page needs a PIN typed for it, also while one is saved.
  expect(await page.locator('#token-pin-entry').isVisible()).toBe(true);
  await tabTo(page, '#pin-forget');
  await page.keyboard.press('Enter');
  await page.locator('#pin-saved').waitFor({ state: 'detached' });
  expect(browser.world.signingApp.state.savedPin).toBe('');
  // Focus must move to a control that still exists once the saved PIN's part is gone; otherwise
  // someone using the keyboard would have to start from the top of the page.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('token-refresh');
});

test('the one thing in the way of signing is said first, with the one button that helps', async () => {
  browser.world.signingApp.set({ plugged: false });
  // An approved invoice is waiting while the token is missing and the portal closed. The token is
  // named first, and only when it is back does the card ask for the portal.
  await browser.store({ quorvalen_q_items: invoices(1, [{ status: 'approved' }]) });
  const page = await browser.openPage('app.html');
  const card = page.locator('#run-card');
  await card.getByText('الفلاشة مش ظاهرة').waitFor();
  browser.world.signingApp.set({ plugged: true });
  await card.getByRole('button', { name: 'افحص تاني' }).click();
  await card.getByRole('link', { name: 'فتح البوابة' }).waitFor();
  // Without an approved invoice nothing waits for the portal: the owner approves first.
  await browser.store({ quorvalen_q_items: invoices(1, [NEW]) });
  await card.getByText('اعتمد الفواتير').waitFor();
  const portal = await browser.openPortal();
  await card.getByRole('button', { name: 'ابدأ الإدخال' }).waitFor();
  await portal.close();

  await browser.store({ quorvalen_halted: { code: 'PIN_VERIFY_FAILED', tries_left: 2, at: Date.now() } });
  await card.getByText('التوقيع متوقف').waitFor();
  // A halt comes before every other step, and the card offers no button that could start signing
  // in spite of it.
  expect(await card.locator('button:visible').count()).toBe(0);
  expect(await page.locator('#halt-line').textContent()).toContain('محاولات متبقية: 2');
  expect(await page.locator('#token-tries').textContent()).toBe('2');
  // The run's own record now speaks of the halt as well, so clearing has to take both off the
  // card.
  await browser.store({ quorvalen_run: { phase: 'halted', text: 'التوقيع متوقف.', at: Date.now() } });
  await page.locator('#halt-clear').click();
  await card.getByText('التوقيع متوقف').waitFor({ state: 'detached' });
  // Either step will do: the test asks only that the halt gives way to a usual next step.
  await card
    .locator('.run-step')
    .getByText(/فتح البوابة|ابدأ الإدخال/)
    .waitFor();
});

test('a blocking message stops new runs until its end, which is a time in UTC', async () => {
  // Without its Z the time names no zone, and a script would take it as local. The browser runs on
  // Cairo time: an end at 11:00 UTC would be read as 09:00 UTC or earlier, and at 10:00 the
  // message would already seem over.
  const inAnHour = new Date(Date.now() + 3_600_000).toISOString().replace('Z', '');
  // The blocked run stays in storage throughout. As the button comes back at the message's end, it
  // is the message that holds it, not this record.
  await browser.store({
    quorvalen_run: { phase: 'blocked', code: 'ERROR_LIMIT', text: 'وقفنا بعد 3 محاولات.', at: 1 },
    quorvalen_broadcasts: {
      fetched_at: 1,
      items: [
        {
          id: 'a',
          title_ar: '<img src=x onerror="document.title=1">صيانة',
          body_ar: '<b>مهم</b>',
          block_actions: true,
          ends_at: inAnHour,
        },
        { id: 'b', title_ar: 'خبر', dismissible: true },
      ],
    },
  });
  const page = await browser.openPage('app.html');
  await page.clock.install();
  await page.reload();
  const run = page.locator('#run-now');
  await expect.poll(() => run.isDisabled()).toBe(true);
  const messages = page.locator('#system-broadcasts');
  // Markup in a message must appear as plain text: its tags can be read, and no element comes of
  // them.
  expect(await messages.textContent()).toContain('<b>مهم</b>');
  expect(await messages.locator('img, b').count()).toBe(0);
  await page.clock.fastForward('59:00');
  expect(await run.isDisabled()).toBe(true);
  // Together with the 59 minutes before, this is one second past the hour.
  await page.clock.fastForward('01:01');
  await expect.poll(() => run.isDisabled()).toBe(false);
  // The second message has no end and stays.
  expect(await messages.getByRole('heading').count()).toBe(1);

  // What is hidden on one page is hidden on all.
  const other = await browser.openPage('app.html');
  await other.locator('#system-broadcasts').waitFor();
  await tabTo(page, '#system-broadcasts button');
  await page.keyboard.press('Enter');
  await messages.waitFor({ state: 'hidden' });
  await other.locator('#system-broadcasts').waitFor({ state: 'hidden' });
});

test('the signing mode is chosen by keyboard, and no arrow key starts to sign', async () => {
  const page = await browser.openPage('app.html');
  const auto = page.getByRole('radio', { name: 'توقيع تلقائي فوري' });
  await openSettings(page);
  await tabTo(page, '#mode-review');
  // In a usual group of radio buttons an arrow key also chooses. Here it must not, because the
  // automatic mode signs without a review; that takes Enter.
  await page.keyboard.press('ArrowDown');
  expect(await auto.getAttribute('aria-checked')).toBe('false');
  await page.keyboard.press('Enter');
  expect(await auto.getAttribute('aria-checked')).toBe('true');
  expect(await page.locator('#mode-note').textContent()).toContain('من غير مراجعة');
  await page.reload();
  await openSettings(page);
  await expect.poll(() => auto.getAttribute('aria-checked')).toBe('true');

  // While invoices go out unseen the page must not claim that they wait for a review.
  await browser.store({ quorvalen_mode: 'auto' });
  // The change is refused, so the mode in storage remains automatic and the page has to go on
  // showing that.
  await standIn(page, { 'set-mode': { ok: false, error: 'INTERNAL' } });
  await page.locator('#mode-review').click();
  await page.locator('#status-line', { hasText: 'خطأ غير متوقع' }).waitFor();
  expect(await auto.getAttribute('aria-checked')).toBe('true');
});

test('a portal login is saved only with a permission, and its password leaves the page', async () => {
  const page = await browser.context.newPage();
  // Stands in for the store of logins in the worker, and for the browser's question to the owner.
  await page.addInitScript(() => {
    const login = { ok: true, saved: false, enabled: false, email_masked: '', has_permission: false };
    const sent: { type: string }[] = [];
    let permitted = false;
    const { runtime } = chrome;
    // Bound to its object, the original can still pass every message that isn't about logins on to
    // the real worker.
    const send = runtime.sendMessage.bind(runtime) as (message: object) => Promise<unknown>;
    Object.assign(runtime, {
      sendMessage: async (message: { type: string; enabled?: boolean }) => {
        if (!message.type.startsWith('portal-cred-')) return send(message);
        sent.push(message);
        if (message.type === 'portal-cred-save')
          Object.assign(login, { saved: true, email_masked: 'mo***@x.example' });
        // Saving carries this field too, so the same line serves both the first save and a later
        // pause.
        if ('enabled' in message) login.enabled = message.enabled === true;
        return { ...login };
      },
    });
    Object.assign(chrome, { permissions: { request: async () => permitted } });
    Object.assign(globalThis, { sent, permit: () => (permitted = true) });
  });
  const saves = () =>
    page.evaluate(() =>
      (globalThis as unknown as { sent: { type: string }[] }).sent.filter(({ type }) =>
        type.endsWith('-save'),
      ),
    );
  await page.goto(`chrome-extension://${browser.extensionId}/app.html`);
  const message = page.locator('#pl-msg');
  await openSettings(page);

  // Both values have spaces around them. The address must be sent without them, the password
  // exactly as typed, since a space can be part of it.
  await page.locator('#pl-email').fill(' mona@x.example ');
  await page.locator('#pl-password').fill(' s3cret ');
  await page.locator('#pl-save').click();
  expect(await message.textContent()).toContain('علّم على الموافقة');
  // The consent is given now, but the browser's permission is still refused. Nothing may be sent,
  // and the password stays in its field for another try.
  await page.locator('#pl-consent').check();
  await page.locator('#pl-save').click();
  await message.getByText('موافقتش على إذن').waitFor();
  expect(await saves()).toEqual([]);
  expect(await page.locator('#pl-password').inputValue()).toBe(' s3cret ');

  // From now on the owner agrees to the browser's question.
  await page.evaluate(() => (globalThis as unknown as { permit(): void }).permit());
  await page.locator('#pl-save').click();
  await page.locator('#pl-saved-mail', { hasText: 'mo***@x.example' }).waitFor();
  expect(await saves()).toEqual([
    { type: 'portal-cred-save', email: 'mona@x.example', password: ' s3cret ', enabled: true },
  ]);
  expect(await page.locator('#ready-portal-state').textContent()).toBe('دخول تلقائي مفعّل ✓');
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.locator('#pl-toggle', { hasText: 'إيقاف مؤقت' }).click();
  await page.locator('#pl-pill', { hasText: 'موقوف مؤقتاً' }).waitFor();
  await page.locator('#pl-edit').click();
  // Opened for editing, the form must not bring the saved password back.
  expect(await page.locator('#pl-password').inputValue()).toBe('');
});

test('everything wrong at once breaks no rule of accessibility and fits a phone', async () => {
  // The organization's name is repeated thirty times to put the layout under strain at both
  // widths.
  browser.world.signingApp.set({ triesLeft: 0, savedPin: '123456', organization: 'شركة '.repeat(30) });
  await browser.store({
    quorvalen_halted: { code: 'PIN_LOCKED', tries_left: 0, at: 1 },
    quorvalen_host_policy: { min: '9.0.0' },
    quorvalen_portal_code_requests: {
      requests: [{ itemCode: 'EG-1', codeNameAr: 'زيت', status: 'Submitted' }],
    },
    quorvalen_code_events: [{ itemCode: 'EG-2', name_ar: 'سكر', status: 'Rejected', reason: 'الوصف ناقص' }],
    quorvalen_broadcasts: {
      fetched_at: 1,
      items: [
        {
          id: 'a',
          title_ar: 'نسخة جديدة',
          kind: 'update_required',
          cta_url: 'https://x.example',
          dismissible: true,
        },
      ],
    },
  });
  const page = await browser.openPage('app.html');
  await tokenIs(page, 'locked');
  for (const width of [1280, 390]) {
    await page.setViewportSize({ width, height: 844 });
    expect(await accessibilityFaults(page)).toEqual([]);
    // A document wider than its window would have to be scrolled sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width);
  }
  await page.locator('[data-dock="device"]').click();
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('while a PIN is being typed the worker knows of it, also after it slept', async () => {
  const page = await browser.openPage('app.html');
  await tokenIs(page, 'ready');
  // An update of the extension would reload it, and close the page under the PIN.
  const offerUpdate = async () =>
    (await browser.worker()).evaluate(() => {
      const { onUpdateAvailable } = chrome.runtime as unknown as {
        onUpdateAvailable: { dispatch(details: object): void };
      };
      onUpdateAvailable.dispatch({ version: '9.9.9' });
    });
  await openSettings(page);
  await page.locator('#token-pin-input').pressSequentially('12');
  // Focus leaves the field on purpose: the two characters in it must hold back the reload, not the
  // cursor.
  await page.locator('#token-refresh').focus();
  // The update itself wakes the worker, before the page has told it of the field.
  await browser.killWorker();
  await offerUpdate();
  // Gives a wrongly started reload time to happen; it would close the page and fail the next line.
  await page.waitForTimeout(1000);
  expect(await page.locator('#token-pin-input').inputValue()).toBe('12');

  await page.locator('#token-pin-input').fill('');
  await page.locator('#token-refresh').focus();
  // A worker that has just started gives the page some time to tell it.
  const isGone = () => page.isClosed();
  // Offered again and again, because an offer that comes too early may be held back.
  await expect.poll(() => offerUpdate().then(isGone, isGone), { timeout: 20_000 }).toBe(true);
});
