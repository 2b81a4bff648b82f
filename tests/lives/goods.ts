/** Whatever is sold or bought has this price without VAT, in pounds: two sales may come to the same. */
export const PIECE = 50;
export const VAT = 0.14;
/** The tax authority's code for all of it. */
export const CODE = 'EG-123456789-1';
