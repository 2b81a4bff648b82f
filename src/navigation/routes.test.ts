import { expect, test } from 'vitest';
import { parseRoute, routeText } from './routes';

test.each([
  ['#accounting/vat10/sales', 'accounting/vat10/sales'],
  ['#accounting//sales', 'accounting'],
  ['#settings', 'connect/systems'],
  ['#settings/api/more', 'connect/api'],
  ['#codes/anything', 'connect/codes'],
  ['#connect', 'connect'],
  ['#queue/ignored', 'queue'],
  ['# backup ', 'backup'],
])('%s leads to %s', (fragment, text) => {
  const route = parseRoute(fragment);
  expect(route && routeText(route)).toBe(text);
});

test.each(['', '#', '#support/12', '#Queue'])('"%s" leads nowhere', (fragment) => {
  expect(parseRoute(fragment)).toBeNull();
});
