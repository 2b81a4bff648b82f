import { listOf } from '../shared/records';
import { asText } from '../shared/text';

/** What keeps an invoice from being approved. `PROBLEMS` says of each how the owner reads and mends it. */
export type ProblemCode =
  | 'NUMBER_REQUIRED'
  | 'DATE_INVALID'
  | 'CURRENCY_INVALID'
  | 'NO_LINES'
  | 'TOO_MANY_LINES'
  | 'LINE_QTY_INVALID'
  | 'LINE_PRICE_INVALID'
  | 'VAT_RATE_INVALID'
  | 'BUYER_COUNTRY_MISSING'
  | 'BUYER_TAX_ID_INVALID'
  | 'BUYER_NATIONAL_ID_INVALID'
  | 'BUYER_ID_REQUIRED_OVER_THRESHOLD'
  | 'RECEIVER_ID_REQUIRED'
  | 'RECEIVER_TYPE_INVALID'
  | 'RECEIVER_TYPE_COUNTRY_MISMATCH'
  | 'TOTALS_DO_NOT_ADD_UP'
  | 'NON_POSITIVE_AMOUNT'
  | 'CREDIT_NOTE_NOT_SUPPORTED_YET'
  | 'CURRENCY_NOT_EGP'
  | 'VAT_RATE_NOT_14'
  | 'ITEM_CODE_UNMAPPED'
  | 'ITEM_CODE_MISSING'
  | 'ITEM_CODE_INVALID'
  | 'ITEM_CODE_PENDING'
  | 'ITEM_CODE_PENDING_APPROVAL'
  | 'BEFORE_INVOICE_START'
  | 'DOCUMENT_NOT_ENCODABLE'
  | 'NEGATIVE_LINE_NOT_SUPPORTED_YET'
  | 'INVOICE_UNREADABLE'
  | 'TAX_TYPE_NOT_SUPPORTED_YET'
  | 'DATE_TOO_OLD'
  | 'SELLER_TAX_ID_MISSING'
  | 'SELLER_NAME_MISSING'
  | 'SELLER_ADDRESS_INCOMPLETE'
  | 'ACTIVITY_CODE_MISSING'
  | 'NOT_AN_ETA_DOCUMENT'
  | 'RECEIPT_TOO_MANY_LINES'
  | 'POS_CONFIG_MISSING'
  | 'DOC_TYPE_INVALID'
  | 'EXPORT_RECEIVER_NOT_F'
  | 'EXPORT_RECEIVER_COUNTRY_EG'
  | 'RECEIVER_ID_SAME_AS_ISSUER'
  | 'BUYER_ADDRESS_INCOMPLETE'
  | 'SERVICE_DELIVERY_DATE_MISSING'
  | 'NOTE_AS_RECEIPT'
  | 'REFERENCE_REQUIRED'
  | 'REFERENCE_NOT_FOUND'
  | 'REFERENCE_AMBIGUOUS'
  | 'REFERENCE_REFUSED'
  | 'REFERENCE_CANCELLED'
  | 'REFERENCE_IS_RECEIPT'
  | 'REFERENCE_INVALID'
  | 'REFERENCE_NOT_VALID_YET'
  | 'REFERENCE_PARTY_MISMATCH'
  | 'REFERENCE_DATE_ORDER'
  | 'CREDIT_EXCEEDS_REFERENCED'
  | 'REFERENCE_LINE_MISMATCH'
  | 'DOWN_PAYMENT_DEDUCTION'
  | 'TAX_UNCLEAR'
  | 'UNIT_TYPE_INVALID'
  | 'WEIGHT_MISSING'
  | 'LINE_QUANTITY_NOT_POSITIVE'
  | 'CURRENCY_CODE_INVALID'
  | 'FX_RATE_MISSING'
  | 'FX_FIELDS_ON_EGP'
  | 'LINE_NEGATIVE_AMOUNT'
  | 'TAX_TYPE_DUPLICATE'
  | 'TAX_SUBTYPE_INVALID'
  | 'TAX_RATE_RANGE'
  | 'TAX_FIXED_RATE_NOT_ZERO'
  | 'WEIGHT_UNIT_INVALID'
  | 'WOO_ZERO_NET_WITH_TAX'
  | 'WOO_ZERO_NET_SAFE'
  | 'WOO_TAX_UNCONFIGURED'
  | 'INVOICE_NUMBER_IN_USE'
  | 'INVOICE_WITHDRAWN'
  | 'ORDER_PARTLY_REFUNDED'
  | 'REFUND_RATES_UNCLEAR';

/** Of a feed, the account server or a later version: this one may not know it, and keeps it all the same. */
export type GivenCode = string & { readonly isGiven: unique symbol };

export type Problem = ProblemCode | GivenCode;

/** Those that hold. */
export function problemsFound<Code extends string = ProblemCode>(
  found: Partial<Record<NoInfer<Code>, boolean>>,
): Code[] {
  return (Object.keys(found) as Code[]).filter((code) => found[code]);
}

/** As a source or a stored record names them. */
export function problemsGiven(value: unknown): Problem[] {
  return listOf(value).map(asText).filter(Boolean) as GivenCode[];
}
