import { expect, test } from 'vitest';
import { completeBuyer } from './buyer';

const CAIRO = 'القاهرة - مصر';

test.each([
  ['all of it', { governate: 'الجيزة', regionCity: 'الدقي', street: 'التحرير', buildingNumber: '7' }, {}],
  ['a city', { regionCity: 'طنطا' }, { governate: 'طنطا', street: 'طنطا', buildingNumber: '1' }],
  ['a governorate', { governate: 'أسوان', regionCity: ' ' }, { regionCity: 'أسوان', street: 'أسوان' }],
  ['nothing', { country: 'EG' }, { governate: 'القاهرة', regionCity: CAIRO, street: CAIRO }],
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
