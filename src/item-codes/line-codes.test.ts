/*
 * Follows one line through codedLine as the map changes, to tell codes that the map gave from
 * codes that were typed.
 */
import { expect, test } from 'vitest';
import { codedLine } from './line-codes';

const map = (egs_code: string) => ({ OIL: { external_code: 'OIL', egs_code, unit_type: 'LTR' } });

test('the map fills an empty code and keeps it up to date, and leaves one that was typed', () => {
  const filled = codedLine({ externalCode: 'OIL', unitType: 'EA' }, map('EG-1-1'));
  expect(filled).toMatchObject({ itemCode: 'EG-1-1', unitType: 'LTR' });
  expect(codedLine(filled, map('EG-1-2'))).toMatchObject({ itemCode: 'EG-1-2' });
  // Here toBe demands the very same object. The first line's code differs from its mapped_code and
  // the second has no mapped_code, so both count as typed.
  for (const line of [
    { ...filled, itemCode: 'EG-1-9' },
    { description: 'OIL', itemCode: 'EG-1-9', unitType: 'EA' },
  ])
    expect(codedLine(line, map('EG-1-2'))).toBe(line);
});
