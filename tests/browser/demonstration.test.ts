/*
 * Runs the walk of `npm start` unattended, once for each keeper of the invoices, both at the same
 * time in separate browsers and worlds.
 */
import { test } from 'vitest';
import { walkAlone } from '../../scripts/walk';
import { openBrowser } from './harness';

test.concurrent.each(['server', 'device'] as const)(
  'npm start shows the whole way from a new invoice to a valid one, and the signatures hold, its invoices kept on the %s',
  async (keeper) => {
    const browser = await openBrowser();
    try {
      await walkAlone(browser, keeper);
    } finally {
      await browser.close();
    }
  },
  180_000,
);
