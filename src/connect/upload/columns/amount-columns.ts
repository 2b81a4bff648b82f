import { says } from './words';

/**
 * What the amounts of a column are, as far as its header tells. Taken for prices before tax, those of other
 * columns would change the invoice.
 */
export interface AmountMeaning {
  /** Of the whole line, all pieces together. */
  ofLine: boolean;
  /** Null where the header leaves it open. */
  tax: 'with' | 'without' | null;
  /** Percent instead of pounds. */
  isRate: boolean;
  /** Of each piece. */
  ofPiece: boolean;
  /** The discount is taken off already. */
  afterDiscount: boolean;
}

export function amountMeaning(header: string, hasQuantity: boolean): AmountMeaning {
  const isTotal = says(header, 'ofLine') || (says(header, 'net') && !says(header, 'price'));
  const ofPiece = says(header, 'ofPiece');
  return {
    ofLine: hasQuantity && isTotal && !ofPiece,
    tax: says(header, 'withoutTax') ? 'without' : says(header, 'withTax') ? 'with' : null,
    isRate: /[%٪]/.test(header) || says(header, 'rate'),
    ofPiece,
    afterDiscount: says(header, 'afterDiscount'),
  };
}

export function isPriceWithTax(header: string): boolean {
  return amountMeaning(header, false).tax === 'with' && says(header, 'price');
}
