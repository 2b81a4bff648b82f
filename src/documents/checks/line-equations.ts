import type { Scaled } from '../money';
import { mul, percentClose, productClose } from '../rounding';
import type { LineFigures } from './line-figures';
import { brokenRules, type Rule } from './rule';

/** Exactly what the sold amount makes at its exchange rate. */
function isConverted({ sold, exchangeRate, price }: LineFigures): boolean {
  return sold !== null && exchangeRate !== null && mul(sold, exchangeRate) === price;
}

function isSalesTotalRight({ quantity, price, sales }: LineFigures): boolean {
  return quantity !== null && price !== null && sales !== null && productClose(quantity, price, sales);
}

const PRICE_EQUATIONS: readonly Rule<LineFigures>[] = [
  ['amount', ({ quantity, price }) => quantity === null || price === null],
  ['amountEGP', (line) => line.unitValue.currencySold !== 'EGP' && !isConverted(line)],
  [
    'currency',
    ({ unitValue }) =>
      unitValue.currencySold === 'EGP' &&
      (unitValue.amountSold !== undefined || unitValue.currencyExchangeRate !== undefined),
  ],
  ['salesTotal', (line) => !isSalesTotalRight(line)],
  ['discount', ({ discount }) => discount === null],
  [
    'discount.amount',
    ({ discount, sales }) =>
      discount !== null &&
      discount.rate > 0n &&
      sales !== null &&
      !percentClose(sales, discount.rate, discount.amount),
  ],
  ['netTotal', ({ net, sales, discount }) => sales === null || net !== sales - (discount?.amount ?? 0n)],
  ['taxableItems', ({ hasTaxList }) => !hasTaxList],
];

function taxAmount({ taxes }: LineFigures, code: string): Scaled {
  return taxes.get(code)?.amount ?? 0n;
}

/** What T2 is a percentage of; T1's base is T2 more. */
function tableTaxBase(line: LineFigures): Scaled {
  return (line.net ?? 0n) + line.fees + (line.valueDifference ?? 0n) + taxAmount(line, 'T3');
}

/** Whether a tax of the line is not its rate's share of the base. */
function isTaxWrong(line: LineFigures, code: string, base: Scaled): boolean {
  const tax = line.taxes.get(code);
  return line.net !== null && tax !== undefined && !percentClose(base, tax.rate, tax.amount);
}

function totalOf(line: LineFigures): Scaled {
  const added =
    line.fees + line.otherFees + ['T1', 'T2', 'T3'].reduce((sum, code) => sum + taxAmount(line, code), 0n);
  return (line.net ?? 0n) + added - (line.itemsDiscount ?? 0n) - taxAmount(line, 'T4');
}

const TAX_EQUATIONS: readonly Rule<LineFigures>[] = [
  ['taxType', ({ taxCount, taxes }) => taxCount > taxes.size],
  ['totalTaxableFees', ({ taxableFees, fees }) => taxableFees !== fees],
  ['valueDifference', ({ valueDifference }) => valueDifference === null],
  ['T3 rate', ({ taxes }) => (taxes.get('T3')?.rate ?? 0n) !== 0n],
  ['T2', (line) => isTaxWrong(line, 'T2', tableTaxBase(line))],
  ['T1', (line) => isTaxWrong(line, 'T1', tableTaxBase(line) + taxAmount(line, 'T2'))],
  ['itemsDiscount', ({ itemsDiscount }) => itemsDiscount === null],
  ['T4', (line) => isTaxWrong(line, 'T4', (line.net ?? 0n) - (line.itemsDiscount ?? 0n))],
  ['total', (line) => line.total !== totalOf(line)],
];

/** The names of the line's figures that do not add up. */
export function lineProblems(line: LineFigures): string[] {
  return [
    ...brokenRules(PRICE_EQUATIONS, line),
    ...line.unreadableTaxes,
    ...brokenRules(TAX_EQUATIONS, line),
  ];
}
