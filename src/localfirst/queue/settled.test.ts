import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { freshItem } from './records';
import { settledAmong, settledRecords } from './settled';

test('an invoice that has left the queue is found by its number in whichever digits', async () => {
  const platform = fakePlatform();
  usePlatform(platform);
  const company = { id: '12', formerId: '12' };
  const invoice = (id: string, internal_id: string) => freshItem({ id, internal_id, source: 'excel' });
  const left = [invoice('a', '٢٠١'), invoice('b', 'INV-7')];
  Object.assign(platform.storage.local.records, settledRecords(left, company));
  const delivered = [invoice('c', '201'), invoice('d', 'INV-٧'), invoice('e', '202')];
  const settled = await settledAmong(delivered, company);
  expect(delivered.map((one) => settled(one)?.id)).toEqual(['a', 'b', undefined]);
});
