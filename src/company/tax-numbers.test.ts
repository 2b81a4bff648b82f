import { expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { claimTaxNumber, confirmTaxNumbers } from './tax-numbers';

const DELTA = { id: '12', formerId: 'owner@delta.example' };
const NILE = { id: '13', formerId: 'owner@nile.example' };

test('a tax number serves another account once its owner says so, and goes on serving the first', async () => {
  usePlatform(fakePlatform());
  expect(await claimTaxNumber('123', { id: DELTA.formerId, formerId: DELTA.formerId })).toBe(true);
  expect(await claimTaxNumber('123', DELTA)).toBe(true);
  expect(await claimTaxNumber('123', NILE)).toBe(false);
  await confirmTaxNumbers(DELTA);
  expect(await claimTaxNumber('123', NILE)).toBe(false);
  await confirmTaxNumbers(NILE);
  expect([await claimTaxNumber('123', NILE), await claimTaxNumber('123', DELTA)]).toEqual([true, true]);
});
