import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { isValidCurrency } from '../codes/currencies';
import { FIXED_AMOUNT_SUBTYPES, FIXED_AMOUNT_TAXES, isValidTaxSubtype } from '../codes/taxes';
import { isValidUnitType, isValidWeightUnit } from '../codes/units';
import type { ProblemCode } from '../problem-codes';
import { isBlank, isPositive, type Rule } from './rule';

function hasUnknownCurrency(line: Fields): boolean {
  const currency = fieldsOf(line.unitValue).currencySold ?? '';
  return currency !== '' && !isValidCurrency(currency);
}

function lacksWeight(line: Fields): boolean {
  return (line.weightUnitType ?? '') === '' || !isPositive(line.weightQuantity);
}

export const LINE_RULES: readonly Rule<Fields, ProblemCode>[] = [
  ['ITEM_CODE_MISSING', (line) => isBlank(line.itemCode)],
  ['UNIT_TYPE_INVALID', (line) => !isValidUnitType(line.unitType)],
  ['CURRENCY_CODE_INVALID', hasUnknownCurrency],
];

export const EXPORT_LINE_RULES: readonly Rule<Fields, ProblemCode>[] = [
  ...LINE_RULES,
  ['WEIGHT_MISSING', lacksWeight],
  ['WEIGHT_UNIT_INVALID', (line) => !lacksWeight(line) && !isValidWeightUnit(line.weightUnitType)],
];

function isFixedAmount({ taxType, subType }: Fields): boolean {
  return (
    FIXED_AMOUNT_TAXES.includes(asText(taxType).toUpperCase()) ||
    FIXED_AMOUNT_SUBTYPES.includes(asText(subType))
  );
}

/** For each taxable item of a line. */
export const TAX_RULES: readonly Rule<Fields, ProblemCode>[] = [
  ['TAX_SUBTYPE_INVALID', (tax) => !isValidTaxSubtype(asText(tax.taxType).toUpperCase(), tax.subType)],
  ['TAX_FIXED_RATE_NOT_ZERO', (tax) => isFixedAmount(tax) && isPositive(tax.rate)],
];
