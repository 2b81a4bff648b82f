import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { ACTIVITY_CHAINS } from '../../src/documents/catalog/activity-chains';
import { type ItemCodes, ownCode } from '../world/tax-portal/gateway/item-codes';
import { newLogin } from '../world/tax-portal/login';
import { openBrowser, type TestBrowser } from './harness';
import { LINKED, startAfresh } from './main-page';

let browser: TestBrowser;
let page: Page;
beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());
beforeEach(async () => {
  await startAfresh(browser, LINKED);
  const { taxPortal } = browser.world;
  taxPortal.login = newLogin();
  const { itemCodes } = taxPortal;
  Object.assign(itemCodes, { codes: [], requests: [] });
  page = await browser.openPage('app.html');
});

const ask = (message: object) => page.evaluate((given) => chrome.runtime.sendMessage(given), message);
const portalCodes = (): ItemCodes => browser.world.taxPortal.itemCodes;
const [chain] = ACTIVITY_CHAINS;
const [first, second, third] = chain.items;
const portalTabs = () => browser.context.pages().filter((one) => one.url().includes('/documents')).length;

test('new items are numbered after the highest code, each sent once, and followed to the decision', async () => {
  portalCodes().codes = [ownCode('EG-123456789-1004', 'Oil', 'زيت')];
  const items = [first, second, third];
  // Two presses: the second meets the first still at work.
  const [sent, again] = await Promise.all([
    ask({ type: 'portal-code-register', items }),
    ask({ type: 'portal-code-register', items }),
  ]);
  expect(again).toEqual({ ok: true, alreadyRunning: true });
  expect(sent).toMatchObject({ ok: true, skipped: [], failed: [], closedTempTab: true });
  const codes = ['EG-123456789-1005', 'EG-123456789-1006', 'EG-123456789-1007'];
  expect(portalCodes().requests.map(({ itemCode }) => itemCode)).toEqual(codes);
  expect(portalTabs()).toBe(0);

  const once = await ask({ type: 'portal-code-register', items });
  expect(once).toMatchObject({ ok: true, submitted: [], skipped: codes.map((itemCode) => ({ itemCode })) });

  portalCodes().decide(codes[0]!, 'Approved');
  portalCodes().decide(codes[1]!, 'Rejected', 'الاسم غير واضح');
  for (const decisions of [2, 0]) {
    const read = await ask({ type: 'portal-code-list', openIfNeeded: true });
    expect((read as { decisions: unknown[] }).decisions).toHaveLength(decisions);
  }
  const stored = await browser.stored();
  expect(stored.quorvalen_code_events).toHaveLength(2);
  expect(stored.quorvalen_local_item_map).toMatchObject({
    [first!.name_ar]: { egs_code: codes[0], portal_status: 'approved' },
    [second!.name_ar]: { portal_status: 'rejected', reject_reason: 'الاسم غير واضح' },
    [third!.name_ar]: { portal_status: 'submitted' },
  });
});
