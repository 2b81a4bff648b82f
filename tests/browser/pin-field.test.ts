import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type * as PinInput from '../../src/shared/view/pin-field';
import { openBrowser, type TestBrowser } from './harness';

let browser: TestBrowser;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

type Globals = { PinInput: typeof PinInput; control: PinInput.PinField; changes: string[] };

test('a bound field takes what a token of its lengths takes, however it comes in', async () => {
  const page = await browser.openPage('manifest.json');
  const { outputFiles } = await build({
    entryPoints: ['src/shared/view/pin-field.ts'],
    bundle: true,
    write: false,
    globalName: 'PinInput',
  });
  // Over the debugger: the pages of an extension refuse scripts that are not its own.
  const devTools = await browser.context.newCDPSession(page);
  await devTools.send('Runtime.evaluate', { expression: outputFiles[0]!.text });
  await page.evaluate(() => {
    document.body.innerHTML = '<input type="password"><p id="hint">رسالة</p><b draggable="true">سحب</b>';
    const page = window as unknown as Globals;
    const field = document.querySelector('input')!;
    page.control = page.PinInput.attach(field, { hint: document.getElementById('hint'), max_pin_len: 8 })!;
    page.changes = [];
    field.addEventListener('input', () => page.changes.push(field.value));
    document.querySelector('b')!.ondragstart = (event) => event.dataTransfer!.setData('text/plain', '١٢ ٣');
  });
  const field = page.locator('input');
  const hint = () => page.locator('#hint').textContent();

  await field.pressSequentially('ab');
  expect(await hint()).toBe('رسالة');
  await page.locator('b').dragTo(field);
  expect(await field.inputValue()).toBe('ab123');
  expect(await hint()).toContain('بالحروف والأرقام الإنجليزي بس');
  await field.press('Home');
  await page.keyboard.insertText('4567');
  expect(await field.inputValue()).toBe('456ab123');
  expect(await hint()).toBe('');
  expect(await page.evaluate(() => (window as unknown as Globals).changes)).toEqual([
    'a',
    'ab',
    'ab123',
    '456ab123',
  ]);

  await page.evaluate(() => {
    const { control } = window as unknown as Globals;
    control.reset();
    control.setBounds({ min_pin_len: 4, max_pin_len: 24 });
  });
  await field.evaluate((target) => {
    for (const key of '5555') target.dispatchEvent(new KeyboardEvent('keydown', { key }));
  });
  await field.pressSequentially('x'.repeat(25));
  expect(await field.inputValue()).toBe('x'.repeat(24));
});
