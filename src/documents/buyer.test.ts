import { expect, test } from 'vitest';
import { addressIn, completeBuyer, countryAbroad, lineOfAddress, wholeAddress } from './buyer';

const CAIRO = 'القاهرة - مصر';

test.each([
  ['all of it', { governate: 'الجيزة', regionCity: 'الدقي', street: 'التحرير', buildingNumber: '7' }, {}],
  ['a city', { regionCity: 'طنطا' }, { governate: 'طنطا', street: 'طنطا', buildingNumber: '1' }],
  ['a governorate', { governate: 'أسوان', regionCity: ' ' }, { regionCity: 'أسوان', street: 'أسوان' }],
  ['nothing', { country: 'EG' }, { governate: 'القاهرة', regionCity: CAIRO, street: CAIRO }],
  [
    'what was told of a foreigner',
    { governate: 'Foreign', regionCity: 'خارج مصر' },
    { governate: 'القاهرة', regionCity: CAIRO },
  ],
  ['a country abroad', { country: 'DE' }, { governate: 'Foreign', regionCity: 'خارج مصر' }],
])('an address of which the source knows %s', (_, address, filled) => {
  const country = 'EG';
  expect(completeBuyer({ type: 'B', id: '100200300', address }).address).toMatchObject({
    ...{ country, ...address },
    ...filled,
  });
});

test.each([
  ['P', '29001011234567', '29001011234567'],
  ['P', '٣٠١٠١٠١-١٢٣٤٥٦٧', '30101011234567'],
  ['P', '00201012345678', ''],
  [undefined, '01012345678', ''],
  // Perhaps a company's.
  ['P', '100200300', '100200300'],
  ['B', '12-345', '12-345'],
  ['F', '00201012345678', '00201012345678'],
])('a buyer of type %s with the id %s is declared with "%s"', (type, id, declared) => {
  expect(completeBuyer({ type, id }).id).toBe(declared);
});

test('a country that an earlier version made up is asked for again', () => {
  const receiver = (country: string, governate: string) => ({ type: 'F', address: { country, governate } });
  expect(countryAbroad(receiver('US', 'Foreign'))).toBe('');
  expect(countryAbroad(receiver('US', 'Boston'))).toBe('US');
  expect(countryAbroad({ ...receiver('EG', 'القاهرة'), type: 'B' })).toBe('');
});

test('an address in one line names each place once, and nothing that stands for none', () => {
  const known = { street: '14 شارع فوزي', regionCity: 'سموحة', governate: 'الإسكندرية' };
  expect(lineOfAddress(known)).toBe('14 شارع فوزي - سموحة - الإسكندرية');
  for (const line of [CAIRO, 'خارج مصر', 'سموحة - الإسكندرية'])
    expect(lineOfAddress(wholeAddress(addressIn(line, line === 'خارج مصر' ? 'DE' : 'EG'), 'B'))).toBe(line);
});
