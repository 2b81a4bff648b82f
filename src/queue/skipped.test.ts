import { expect, test } from 'vitest';
import { fakePlatform } from '../../tests/fakes/platform';
import type { Company } from '../company/company';
import { usePlatform } from '../shared/platform';
import { KEY_Q_SKIPPED, type SkipEntry } from './records';
import { forgetSkipped, rememberSkipped, skippedOf } from './skipped';

test('what keeps back one company’s order says nothing of the next one’s with the same id', async () => {
  const platform = fakePlatform();
  usePlatform(platform);
  const [delta, nile] = ['12', '13'].map((id) => ({ id, formerId: '' })) as [Company, Company];
  const codesOf = (company: Company) => {
    const skipped = platform.storage.local.records[KEY_Q_SKIPPED] as Record<string, SkipEntry>;
    return Object.entries(skippedOf(skipped, company)).map(([id, { code }]) => `${id} ${code}`);
  };
  await rememberSkipped(new Map([['woo:105', 'NO_LINES']]), delta);
  expect(codesOf(nile)).toEqual([]);
  await rememberSkipped(new Map([['woo:105', 'LEASED']]), nile);
  expect([codesOf(delta), codesOf(nile)]).toEqual([['woo:105 NO_LINES'], ['woo:105 LEASED']]);
  await forgetSkipped(['woo:105'], nile);
  expect([codesOf(delta), codesOf(nile)]).toEqual([['woo:105 NO_LINES'], []]);
});
