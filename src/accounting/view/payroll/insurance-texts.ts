import type { InsuranceTerms } from '../../../tax-engine/social-insurance';

/** For example 2,700–16,700. */
export function wageLimits({ lowestWage, highestWage }: InsuranceTerms): string {
  return [lowestWage, highestWage].map((wage) => wage.toLocaleString('en')).join('–');
}

export function insuranceRule(terms: InsuranceTerms): string {
  const { year, employeeShare, employerShare } = terms;
  return `تأمينات قانون 148/2019 بأرقام ${year} (${wageLimits(terms)} ج.م · ${employeeShare}% موظف / ${employerShare}% شركة)`;
}
