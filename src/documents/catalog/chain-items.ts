/** An item of a ready chain: everything that registering a new code of one's own takes. */
export interface ChainItem {
  id: string;
  name_ar: string;
  name_en: string;
  desc_ar: string;
  desc_en: string;
  /** The product classification brick. */
  parentCode: string;
  unit: string;
  tax_type: string;
  tax_subtype: string;
}

type Texts = readonly [arabic: string, english: string];

/** An item at the general rate of the value added tax. */
export function taxed(
  id: string,
  parentCode: string,
  unit: string,
  [name_ar, name_en]: Texts,
  [desc_ar, desc_en]: Texts,
): ChainItem {
  return { id, name_ar, name_en, desc_ar, desc_en, parentCode, unit, tax_type: 'T1', tax_subtype: 'V009' };
}

/** An item outside the value added tax. */
export function untaxed(...item: Parameters<typeof taxed>): ChainItem {
  return { ...taxed(...item), tax_subtype: 'V004' };
}

/** An item under the table tax in place of the value added tax. */
export function tableTaxed(...item: Parameters<typeof taxed>): ChainItem {
  return { ...taxed(...item), tax_type: 'T2', tax_subtype: 'Tbl01' };
}
