import type { DocumentSpec } from '../../documents/document-from-spec';
import type { LineSpec } from '../../documents/line';
import { type Numeric, toScaledOrNull } from '../../documents/money';
import { type ProblemCode, problemsFound } from '../../documents/problem-codes';
import { totalGivenBy, totalProblem } from '../../documents/total-problem';
import type { Fields } from '../../shared/records';
import { asText } from '../../shared/text';

/** What a source left out of its figures or contradicts itself in: the arithmetic would take it for 0. */
export function givenProblems(spec: DocumentSpec, given: Fields): ProblemCode[] {
  const lines = spec.lines ?? [];
  const total = totalProblem(spec, totalGivenBy(given));
  const found = problemsFound({
    LINE_QTY_INVALID: !lines.every(({ quantity }) => isFrom0(quantity)),
    LINE_PRICE_INVALID: !lines.every((line) => isFigure(priceOf(line))),
    TAX_RATE_RANGE: lines.some(hasTaxWithoutRate),
  });
  return total ? [...found, total] : found;
}

function isFrom0(figure: Numeric): boolean {
  return isFigure(figure) && toScaledOrNull(figure)! >= 0n;
}

/** A price below 0 is a deduction, of which the document's own problems tell. */
function isFigure(figure: Numeric): boolean {
  return asText(figure).trim() !== '' && toScaledOrNull(figure) !== null;
}

function priceOf({ currency, unitPriceEgp, sold }: LineSpec): Numeric {
  return (currency || 'EGP').toUpperCase() === 'EGP' ? unitPriceEgp : sold;
}

/** These are worked out from their rates alone. */
const BY_RATE = ['T1', 'T2', 'T4'];

function hasTaxWithoutRate({ taxes = [] }: LineSpec): boolean {
  return taxes.some(
    (tax) =>
      BY_RATE.includes(asText(tax?.taxType).toUpperCase()) && !Number(tax?.rate) && Number(tax?.amount) > 0,
  );
}
