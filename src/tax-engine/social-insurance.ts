/** What Law 148/2019 asks of a year's wages: the limits in pounds a month, the shares in percent. */
export interface InsuranceTerms {
  year: string;
  lowestWage: number;
  highestWage: number;
  employeeShare: number;
  employerShare: number;
}

/** The limits rise by 15 % a year until 2027, rounded up to a hundred, and both shares by half a point in 2027. */
const TERMS: readonly InsuranceTerms[] = [
  { year: '2025', lowestWage: 2300, highestWage: 14_500, employeeShare: 11, employerShare: 18.75 },
  { year: '2026', lowestWage: 2700, highestWage: 16_700, employeeShare: 11, employerShare: 18.75 },
  { year: '2027', lowestWage: 3200, highestWage: 19_300, employeeShare: 11.5, employerShare: 19.25 },
];

/**
 * The months to which each year's terms apply, YYYY-MM. The first also hold for the years before, the last for those
 * after: their ends are empty.
 */
export const INSURANCE_PERIODS = TERMS.map((terms, index) => ({
  terms,
  firstMonth: index > 0 ? `${terms.year}-01` : '',
  lastMonth: index < TERMS.length - 1 ? `${terms.year}-12` : '',
}));

/** The terms for wages paid in a month or year. */
export function insuranceTerms(paidIn: string): InsuranceTerms {
  const year = paidIn.slice(0, 4);
  return TERMS.findLast((terms) => terms.year <= year) ?? TERMS[0]!;
}
