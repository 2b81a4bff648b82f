import { expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { numbersOf, sellUnder } from './tax-numbers';

const DELTA = { id: '12', formerId: 'owner@delta.example' };
const NILE = { id: '13', formerId: 'owner@nile.example' };

test('an account has one number at a time, which another may share', async () => {
  usePlatform(fakePlatform());
  // Its id isn't known yet.
  await sellUnder('123', { id: DELTA.formerId, formerId: DELTA.formerId });
  expect(await numbersOf(DELTA)).toEqual({ present: '123', all: ['123'], others: [] });
  expect(await numbersOf(NILE)).toEqual({ present: undefined, all: [], others: ['123'] });
  await sellUnder('123', NILE);
  await sellUnder('456', DELTA);
  expect(await numbersOf(DELTA)).toEqual({ present: '456', all: ['123', '456'], others: [] });
  expect(await numbersOf(NILE)).toEqual({ present: '123', all: ['123'], others: ['456'] });
});
