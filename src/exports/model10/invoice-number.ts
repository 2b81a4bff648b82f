import { digitsOf } from '../../shared/typed-figure';

/**
 * An invoice's number as the return takes it: of a purchase only the digits, and of those the last group. A
 * sale keeps its number, but for a certain series that is longer than the return takes.
 */
export function numberOnReturn(number: string, isPurchase: boolean): string {
  const lastGroup = number.split('-').at(-1) || number;
  if (isPurchase) return digitsOf(lastGroup) || digitsOf(number) || number;
  return number.includes('SQ4-INV-EG-') ? lastGroup : number;
}
