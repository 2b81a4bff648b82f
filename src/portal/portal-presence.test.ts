import { expect, test } from 'vitest';
import { isLoggedInPage } from './portal-presence';

test.each([
  ['https://invoicing.eta.gov.eg/documents/recent', true],
  ['https://invoicing.eta.gov.eg/loginhistory', true],
  ['https://invoicing.eta.gov.eg/login', false],
  ['https://invoicing.eta.gov.eg/LOGIN?next=1', false],
  ['https://example.org/invoicing.eta.gov.eg/', false],
])('%s shows a logged-in taxpayer: %s', (address, loggedIn) => {
  expect(isLoggedInPage(address)).toBe(loggedIn);
});
