import { buildDocument, type DocumentHeader } from './build-document';
import type { LineSpec } from './line';
import { type Numeric, toPlain } from './money';
import type { TaxDocument } from './tax-document';

/** An invoice as the shop and accounting connectors hand it over. */
export interface DocumentSpec extends DocumentHeader {
  lines?: readonly LineSpec[];
  extraDiscount?: Numeric;
}

/**
 * The finished document of a connector's invoice. The builder's fictional seller and activity never
 * get into it: what the invoice lacks stays absent, to be filled from the taxpayer's own data.
 */
export function documentFromSpec(spec: DocumentSpec): TaxDocument {
  const document: TaxDocument = toPlain(buildDocument(spec, spec.lines, spec.extraDiscount));
  if (!spec.issuer) delete document.issuer;
  if (!spec.taxpayerActivityCode) delete document.taxpayerActivityCode;
  return document;
}
