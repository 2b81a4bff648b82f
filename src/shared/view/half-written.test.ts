/*
 * Keeps three drafts in quick succession and checks that the first change to reach storage already
 * holds the last of them.
 */
import '../../../tests/fakes/locks';
import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { emptyForm } from '../../quick-invoice/quick-form';
import { KEY_HALF_INVOICE } from '../../quick-invoice/view/composing';
import { usePlatform } from '../platform';
import { halfWritten } from './half-written';

// `takeUp` must come first: `keep` ignores a company whose record this page does not hold.
test('what is typed faster than it can be stored is never kept as it was some keys ago', async () => {
  const platform = fakePlatform();
  usePlatform(platform);
  const stored: unknown[] = [];
  platform.storage.onChanged.addListener((changes: object) => stored.push(...Object.values(changes)));
  const half = halfWritten(KEY_HALF_INVOICE);
  await half.takeUp('12');
  for (const buyerName of ['D', 'De', 'Delta'])
    half.keep('12', { form: { ...emptyForm('1', ''), buyerName }, number: '1', toCheck: '' });
  // Polled, since `keep` returns before anything is stored.
  await expect.poll(() => stored[0]).toMatchObject({ newValue: { form: { buyerName: 'Delta' } } });
});
