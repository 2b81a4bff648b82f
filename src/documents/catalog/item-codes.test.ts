/*
 * Checks how item codes are built, numbered and validated before a request goes out. The functions
 * keep no state, so nothing is set up; the request cases each change one valid request.
 */
import { describe, expect, it } from 'vitest';
import { type PortalCodePayload, validatePortalCodePayload } from './code-payload';
import { buildEgsItemCode, nextInternalNumber } from './item-codes';

describe('item codes', () => {
  // The first suffix loses its spaces, slash and Arabic letter and leaves ab12_. Eight digits make
  // no tax number, and a suffix with nothing left makes no code.
  it.each([
    ['100-200-300', ' ab/12 _ج', 'EG-100200300-ab12_'],
    ['10020030', '1001', ''],
    ['100200300', 'ج /', ''],
  ])('of %j and %j is %j', (taxId, suffix, code) => expect(buildEgsItemCode(taxId, suffix)).toBe(code));

  // Covers texts and both object shapes, lower case, another owner, a number with a letter, one
  // beyond the safe integers, and null.
  const codes = [
    'EG-100200300-1500',
    { itemCode: ' eg-100200300-1400 ' },
    { code: 'EG-999999999-2000' },
    'EG-100200300-A9000',
    'EG-100200300-99999999999999999999',
    null,
  ];
  // The owner's highest is 1500, hence 1501; without a tax id the other owner's 2000 counts too.
  // 0999 lies below the reserved 1000, so numbering starts at 1001.
  it.each([
    [codes, '100200300', 1501],
    [codes, '', 2001],
    [['EG-100200300-0999'], '100200300', 1001],
    [null, '100200300', 1001],
  ])('are numbered on from the highest', (known, taxId, next) =>
    expect(nextInternalNumber(known, taxId)).toBe(next),
  );
});

describe('a registration request', () => {
  // Valid as it stands. The name of 130 characters exceeds the limit for names but not that for
  // descriptions, and the fixed date avoids the default of the current time.
  const NEW: PortalCodePayload = {
    codeType: 'GS1',
    itemCode: ' EG-100200300-1001 ',
    parentCode: ' 10007582 ',
    codeName: 'x'.repeat(130),
    codeNameAr: 'خدمة',
    activeFrom: '2026-01-01T00:00:00.000Z',
    comment: 'x',
  };

  it('for a new code is cut to what the portal takes', () => {
    // The type becomes EGS whatever was asked, the comment is dropped, and the description falls
    // back on the name before it is cut.
    expect(validatePortalCodePayload(NEW)).toEqual({
      ok: true,
      codeType: 'EGS',
      itemCode: 'EG-100200300-1001',
      parentCode: '10007582',
      codeName: 'x'.repeat(120),
      codeNameAr: 'خدمة',
      description: 'x'.repeat(130),
      descriptionAr: 'خدمة',
      activeFrom: '2026-01-01T00:00:00.000Z',
    });
  });

  // With both names bad the English one is reported, as it is checked first. Lower-case `eg-` is
  // refused here, although numbering accepts it.
  it.each<[PortalCodePayload, string | undefined, string]>([
    [{ itemCode: ' ' }, undefined, 'ITEM_CODE_REQUIRED'],
    [{ itemCode: 'eg-100200300-1001' }, undefined, 'EGS_CODE_INVALID'],
    [{ itemCode: `EG-100200300-${'1'.repeat(51)}` }, undefined, 'EGS_CODE_INVALID'],
    [{ parentCode: '20007582' }, undefined, 'GPC_BRICK_INVALID'],
    [{ codeName: 'ab', codeNameAr: '' }, undefined, 'CODE_NAME_EN_REQUIRED'],
    [{ codeNameAr: 'أ' }, undefined, 'CODE_NAME_AR_REQUIRED'],
    [{ codeType: 'gs1', itemCode: '1234567' }, 'usage', 'GS1_CODE_INVALID'],
    [{ codeType: 'EGS', itemCode: '1234567890123' }, 'usage', 'EGS_CODE_INVALID'],
  ])('with %j (%s) is refused', (change, mode, error) => {
    expect(validatePortalCodePayload({ ...NEW, ...change }, mode)).toEqual({ ok: false, error });
  });

  it('for a published code carries the code alone', () => {
    // The mode skips the checks of brick and names and drops those fields; the type is compared in
    // upper case.
    const usage = validatePortalCodePayload({ ...NEW, codeType: 'gs1', itemCode: ' 6221234567890' }, 'usage');
    expect(usage).toEqual({ ok: true, codeType: 'GS1', itemCode: '6221234567890' });
  });
});
