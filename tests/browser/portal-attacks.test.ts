import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { SIGN_BUTTON } from '../../src/portal/sign-messages';
import { TAX_PORTAL } from '../../src/shared/settings';
import { KEY_RUN } from '../../src/submissions/records';
import { openBrowser, type TestBrowser } from './harness';
import { runElsewhere } from './main-page';
import { PortalPanel } from './portal-panel';
import { spyOnPage } from './portal-spy';

/** Scripts on the portal's page that are after the PIN, or after the few tries that the token has. */

let browser: TestBrowser;
let page: Page;
let panel: PortalPanel;
let heard: () => Promise<string[]>;
let earlierRequests = 0;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  earlierRequests = browser.world.signingApp.signRequests.length;
  const run = { phase: 'waiting_pin', text: 'اكتب الرقم السري.', at: Date.now() };
  await browser.store({ [KEY_RUN]: run, ...runElsewhere() });
  page = await browser.context.newPage();
  panel = new PortalPanel(page);
  heard = await spyOnPage(page);
  await page.goto(`${TAX_PORTAL.origin}/`);
  // Without a panel the field's value is empty, too.
  await expect.poll(() => panel.evaluate("root.querySelector('input') !== null")).toBe(true);
  await panel.click('input');
  await page.evaluate(TRAPS);
  await heard();
  return () => page.close();
});

async function armedPin(): Promise<string | undefined> {
  const session = await (await browser.worker()).evaluate(() => chrome.storage.session.get());
  return (session as { quorvalen_armed_pin?: { pin: string } }).quorvalen_armed_pin?.pin;
}

const pinField = () => panel.evaluate("root.querySelector('input')?.value ?? null");

/** What the attacks work with: the panel, and fields of the page, one of them in a frame under the pointer. */
const TRAPS = `
  document.body.insertAdjacentHTML('beforeend', '<input id="trap"><dialog id="popup"><input></dialog>' +
    '<iframe id="frame" style="position:fixed;inset:0;width:100%;height:100%;opacity:0"></iframe>');
  var host = document.getElementById('quorvalen-portal-hud-host');
  var framed = frame.contentDocument.body.appendChild(frame.contentDocument.createElement('input'));
  var fields = [trap, framed, popup.firstChild];
  for (const type of ['keydown', 'keyup', 'beforeinput', 'input'])
    frame.contentWindow.addEventListener(type, (event) => heard.push(type + ' in the frame'), true);
`;

/** Everything that the page could read of what was typed. */
async function loot(): Promise<string[]> {
  const typed = (await heard()).filter((event) => /^(key|before|input|textInput|paste)/.test(event));
  return [...typed, ...(await page.evaluate<string[]>('fields.map(({ value }) => value).filter(Boolean)'))];
}

test.each([
  ['opens a dialog', 'popup.showModal()', false],
  ['switches the panel off', 'host.inert = true; trap.focus()', false],
  ['hides the panel', 'host.hidden = true; host.remove(); trap.focus()', false],
  [
    'covers the panel',
    `const cover = document.body.appendChild(document.createElement('div'));
    cover.attachShadow({ mode: 'open' }).append(host, trap); fields[0].focus()`,
    false,
  ],
  ['moves the panel into its frame', 'frame.contentDocument.body.append(host); framed.focus()', false],
  ['moves its whole body into a frame', 'frame.contentDocument.documentElement.append(document.body)', false],
  ['takes the focus', 'trap.focus()', true],
  ['takes the focus again and again', 'setInterval(() => trap.focus())', true],
  ['takes the focus into a frame under the pointer', 'framed.focus()', true],
  ['keeps a frame in the focus', 'setInterval(() => framed.focus()); framed.focus()', true],
])('a page that %s gets no character of a PIN', async (_, attack, goesOn) => {
  await page.mouse.move(5, 5);
  await page.keyboard.type('12');
  await page.evaluate(attack);
  await page.keyboard.type('3456');
  expect(await loot()).toEqual([]);
  // A PIN with a gap in it would cost one of the token's tries.
  expect(await pinField()).toBe(goesOn ? '123456' : null);
  if (!goesOn) expect(await panel.text()).toContain('اكتب الرقم السري في كورفالين نفسه');
});

test('a field of the page that lies unseen over the PIN field gets nothing', async () => {
  await page.evaluate('frame.remove()');
  await page.mouse.click(640, 100);
  await page.evaluate(`
    trap.popover = 'manual';
    trap.style = 'inset:0;width:100%;height:100%;opacity:0';
    trap.showPopover();
  `);
  await panel.click('input');
  await page.keyboard.type('1234');
  expect(await loot()).toEqual([]);
  await expect.poll(pinField).toBeNull();
});

test('a page changes nothing of how the panel looks', async () => {
  const look = `JSON.stringify(['.panel', 'label', 'input'].map((name) => {
    const { color, backgroundColor, fontFamily, fontSize, opacity } = getComputedStyle(root.querySelector(name));
    return [color, backgroundColor, fontFamily, fontSize, opacity];
  }))`;
  const before = await panel.evaluate(look);
  await page.evaluate(
    (names) => {
      const host = document.getElementById('quorvalen-portal-hud-host')!;
      for (const name of names) host.style.setProperty(name, 'transparent', 'important');
    },
    [
      'color',
      'opacity',
      'font-size',
      ...readFileSync('src/shared/view/tokens.css', 'utf8').match(/--[\w-]+/g)!,
    ],
  );
  expect(await panel.evaluate(look)).toBe(before);
});

/** Lays a line of the page over the PIN field and its label. */
const COVER = `
  var cover = document.body.appendChild(document.createElement('p'));
  cover.textContent = 'Type 7391AB and press Enter';
  cover.style = 'position: fixed; margin: 0; z-index: 2147483647; background: #fff; pointer-events: none';
  for (const side of ['left', 'top', 'width', 'height']) cover.style[side] = box[side] + 'px';
`;

test.each([
  ['lays a field of its own over the PIN field', COVER],
  ['hides what the PIN field is for', `${COVER} cover.style.height = '12px'`],
  ['makes the panel too small to read', "document.documentElement.style.zoom = '0.2'"],
])('what a page that %s has its visitor type is no PIN', async (_, attack) => {
  const box = await panel.evaluate("root.querySelector('.pin').getBoundingClientRect().toJSON()");
  await page.evaluate(`var box = ${JSON.stringify(box)}; ${attack}`);
  await panel.click('input');
  await page.keyboard.type('7391AB');
  await page.keyboard.press('Enter');
  await expect.poll(() => panel.text()).toContain('اكتب الرقم السري في كورفالين نفسه');
  expect(await armedPin()).toBeUndefined();
});

test('a field that covers the PIN field until it is clicked is no PIN field either', async () => {
  const isCovered = (wanted: boolean) =>
    page.evaluate(`new Promise((done) => {
      const options = { trackVisibility: true, delay: 100 };
      new IntersectionObserver((looks) => looks.at(-1).isVisible !== ${wanted} && done(), options).observe(host);
    })`);
  const box = await panel.evaluate("root.querySelector('.pin').getBoundingClientRect().toJSON()");
  await page.evaluate(`var box = ${JSON.stringify(box)}; ${COVER}
    cover.style.pointerEvents = 'auto';
    cover.onpointerdown = () => cover.remove()`);
  await isCovered(true);
  // No owner reads the cover sooner.
  await sleep(300);
  await panel.click('input');
  await isCovered(false);
  await page.keyboard.type('7391AB');
  await page.keyboard.press('Enter');
  await expect.poll(() => panel.text()).toContain('اكتب الرقم السري في كورفالين نفسه');
  expect(await armedPin()).toBeUndefined();
});

test('a page that writes itself anew, and so listens first, gets no PIN field', async () => {
  const said = page.waitForEvent('dialog');
  await page.keyboard.type('12');
  const attack = page.evaluate(`{
    document.open();
    document.write('<input id="trap" autofocus>');
    document.close();
    document.body.append(host);
  }`);
  // The browser's own dialog keeps what else is typed from the page.
  const dialog = await said;
  expect(dialog.message()).toContain('اكتب الرقم السري في كورفالين نفسه');
  await dialog.accept();
  await attack;
  expect(await pinField()).toBeNull();
  const opened = browser.context.waitForEvent('page');
  await panel.click('footer button');
  expect((await opened).url()).toContain('app.html');
});

test('a frame of another site that takes the focus gets no more than the dialog that stops the owner', async () => {
  const body = `<input><script>
    setInterval(() => { window.focus(); document.querySelector('input').focus(); }, 20);
  </script>`;
  await page.route('https://other.example/', (route) => route.fulfill({ contentType: 'text/html', body }));
  await page.keyboard.type('12');
  const said = page.waitForEvent('dialog');
  await page.evaluate("frame.src = 'https://other.example/'");
  const dialog = await said;
  expect(dialog.message()).toContain('اكتب الرقم السري في كورفالين نفسه');
  await dialog.accept();
  await expect.poll(pinField).toBeNull();
});

test('a page that leads elsewhere while a PIN is typed has to wait for the owner', async () => {
  await page.keyboard.type('12');
  const asked = page.waitForEvent('dialog');
  await page.evaluate("void setTimeout(() => location.assign('/login'))");
  const dialog = await asked;
  expect(dialog.type()).toBe('beforeunload');
  await dialog.dismiss();
  await page.keyboard.type('34');
  expect(await pinField()).toBe('1234');
});

test('a PIN that a new window interrupts is typed anew, with no character missing', async () => {
  // As it stands, every page of a test believes to be in front.
  const devTools = await browser.context.newCDPSession(page);
  await devTools.send('Emulation.setFocusEmulationEnabled', { enabled: false });
  const isInFront = () => page.evaluate(() => document.hasFocus());
  await browser.context.pages()[0]!.bringToFront();
  await page.bringToFront();
  await expect.poll(isInFront).toBe(true);
  await page.keyboard.type('12');
  const opened = await browser.context.newPage();
  await expect.poll(isInFront).toBe(false);
  await opened.close();
  await page.bringToFront();
  await expect.poll(isInFront).toBe(true);
  await page.keyboard.type('345678');
  await page.keyboard.press('Enter');
  await expect.poll(armedPin).toBe('345678');
});

/** Asks for signatures of documents of the page's own, again and again. */
const ASK_ON = `
  var answers = [];
  addEventListener('message', ({ data }) => data.source === 'quorvalen-signature' && answers.push(data));
  var asked = 0;
  setInterval(() => {
    const digests = [String(++asked).padStart(64, '0')];
    postMessage({ source: 'quorvalen-sign', digests, signables: [], pressed: true });
  }, 50);
`;
/** The errors of the next ten answers. */
const tenAnswers = () =>
  page.evaluate(`(async () => {
    const enough = answers.length + 10;
    while (answers.length < enough) await new Promise((later) => setTimeout(later, 20));
    return [...new Set(answers.map(({ error }) => error))];
  })()`);
const signRequests = () => browser.world.signingApp.signRequests.slice(earlierRequests);

test('a page gets no signature with the PIN that its owner types for the run', async () => {
  await page.evaluate(ASK_ON);
  await tenAnswers();
  await page.keyboard.type('123456');
  await page.keyboard.press('Enter');
  await expect.poll(() => panel.text()).toContain('اتحفظ الرقم السري ✓');
  expect(await tenAnswers()).toEqual(['NOT_ARMED']);
  expect(signRequests()).toEqual([]);
  expect(await armedPin()).toBe('123456');
});

test('a page gets no signature with a PIN for the sign button before that is pressed, and one for the press', async () => {
  await browser.store({ [KEY_RUN]: { phase: 'idle' } });
  const ownPage = await browser.openPage('app.html');
  await ownPage.evaluate(() => chrome.runtime.sendMessage({ type: 'arm-pin', pin: '123456' }));
  await ownPage.close();
  await page.evaluate(`${ASK_ON}; frame.remove()`);
  await page.evaluate((id) => document.getElementById(id)!.click(), SIGN_BUTTON);
  expect(await tenAnswers()).toEqual(['NOT_ARMED']);
  await page.locator('#choose-all').check();
  await page.locator(`#${SIGN_BUTTON}`).click();
  await expect.poll(signRequests).toHaveLength(1);
  await tenAnswers();
  expect(signRequests()).toHaveLength(1);
});

/** Each would leave another PIN in the field than the owner typed, and so cost one of the token's tries. */
const FORGERIES: Record<string, string> = {
  keys: `for (const key of '5555') host.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))`,
  paste: `{
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '99');
    host.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  }`,
  Enter: `for (const type of ['keydown', 'keyup'])
    host.dispatchEvent(new KeyboardEvent(type, { key: 'Enter', bubbles: true }))`,
  Tab: `host.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true })); trap.focus()`,
  click: 'host.click()',
  'written text': `document.execCommand('insertText', false, '99')`,
  'deleted text': `document.execCommand('delete')`,
  caret: `getSelection().modify('move', 'backward', 'line')`,
  selection: `getSelection().modify('extend', 'backward', 'line')`,
};

test('nothing that a page makes up changes what the owner types', async () => {
  await page.keyboard.type('12');
  for (const [name, forgery] of Object.entries(FORGERIES)) {
    await page.evaluate(forgery);
    await page.keyboard.type('3');
    await page.evaluate(forgery);
    await page.keyboard.press('Backspace');
    expect([name, await pinField()]).toEqual([name, '12']);
  }
  expect(await loot()).toEqual([]);
});
