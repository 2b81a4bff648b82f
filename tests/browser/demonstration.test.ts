import { test } from 'vitest';
import { walkAlone } from '../../scripts/walk';
import { openBrowser } from './harness';

test('npm start shows the whole way from a new invoice to a valid one, and the signatures hold', async () => {
  const browser = await openBrowser();
  try {
    await walkAlone(browser);
  } finally {
    await browser.close();
  }
}, 180_000);
