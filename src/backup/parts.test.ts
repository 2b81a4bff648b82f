import { expect, test } from 'vitest';
import { partOf, RECORDS } from './parts';

test('what is said to be backed up has a part that takes it, and nothing else has', () => {
  const nameOf = (record: string) => (record.endsWith('_') ? `${record}123456789` : record);
  for (const [record, keeping] of Object.entries(RECORDS)) {
    const isTaken = partOf(nameOf(record)) !== undefined;
    expect([record, isTaken]).toEqual([record, keeping !== 'stays' && keeping !== 'login']);
  }
});
