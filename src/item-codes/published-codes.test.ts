/*
 * Runs the brick check and the published code search against a simulated tax portal with an open
 * tab. The cases cover input that is refused, a brick that the portal does not know, the fallback
 * to the list and the shape of the items.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import { openPortalTab } from '../../tests/fakes/portal-tab';
import type { TaxPortal } from '../../tests/world/tax-portal/tax-portal';
import { usePlatform } from '../shared/platform';
import { searchPortalPublishedCodes, verifyPortalGpcBrick } from './published-codes';

let portal: TaxPortal;
// Each test gets its own platform and portal, so an overridden answer does not reach the next
// test.
beforeEach(() => {
  const fake = fakePlatform();
  portal = openPortalTab(fake);
  usePlatform(fake);
});

const KNOWN = { verified: true, eta_name_ar: 'خدمات الكمبيوتر', active: true };

// Blanks around a brick are ignored. A well-formed brick that is unknown is a successful check
// with verified false, while seven digits are an error.
test.each([
  [' 10007582 ', KNOWN],
  ['10000001', { ok: true, verified: false }],
  ['1000758', { ok: false, error: 'GPC_BRICK_INVALID' }],
])('the portal is asked for the brick "%s"', async (brick, reply) => {
  expect(await verifyPortalGpcBrick(brick)).toMatchObject(reply);
});

test('a brick that has no page of its own is looked for in the list', async () => {
  // The failing answer for the single code forces the second lookup, through the list.
  portal.gateway.override(/GS1\/codes\/10007582/, { status: 500 });
  expect(await verifyPortalGpcBrick('10007582')).toMatchObject(KNOWN);
});

test('a search gives the published codes in the form that the owner picks from', async () => {
  // Part of a code is enough to find it, and the type may be given in small letters.
  expect(await searchPortalPublishedCodes('7582', 'gs1')).toEqual({
    ok: true,
    items: [
      {
        ...{ codeType: 'GS1', itemCode: '10007582', parentCode: '10007582', active: true },
        ...{ name_en: 'Computer and Technology Services', name_ar: 'خدمات الكمبيوتر' },
      },
    ],
  });
  // Blanks alone count as no query.
  expect(await searchPortalPublishedCodes(' ', 'gs1')).toEqual({ ok: false, error: 'QUERY_REQUIRED' });
});
