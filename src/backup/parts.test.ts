import { expect, test } from 'vitest';
import { PARTS, partOf, RECORDS } from './parts';

test('what is said to be backed up has a part that takes it, and nothing else has', () => {
  const nameOf = (record: string) => (record.endsWith('_') ? `${record}123456789` : record);
  for (const [record, keeping] of Object.entries(RECORDS)) {
    const isTaken = partOf(nameOf(record)) !== undefined;
    expect([record, isTaken]).toEqual([record, keeping !== 'stays' && keeping !== 'login']);
  }
});

test('a restore that is cut off leaves nothing to be entered twice, or approved by itself once more', () => {
  const order = ['submitted', 'q_autoapproved', 'mode', 'local_queue'].map((name) =>
    PARTS.indexOf(partOf(`quorvalen_${name}`)!),
  );
  expect(order).toEqual([...order].sort((a, b) => a - b));
});
