import type { ProblemCode } from '../../documents/problem-codes';
import { totalProblem } from '../../documents/total-problem';
import { normalizeItemKey } from '../../localfirst/queue/item-identity';
import { TAX_UNCLEAR } from '../../queue/status';
import { type Fields, figureOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import type { PulledDocument, PulledItem, PulledLine } from '../pull/pulled-item';
import { idIn, nameIn } from './reference';
import type { OdooConfig } from './rpc';
import { taxesOf } from './taxes';

/** What the ids of a connection's invoices begin with; Odoo's own id follows. */
export function keyStart(connId: unknown): string {
  return `odoo:${asText(connId) || 'default'}:`;
}

/** One of Odoo's invoices as the device's queue takes it. */
export async function mapMoveToQueued(
  givenMove: Fields,
  givenLines: readonly Fields[],
  givenPartner: Fields,
  { connId }: Pick<OdooConfig, 'connId'>,
): Promise<PulledItem> {
  const [move, partner] = [withoutEmpty(givenMove), withoutEmpty(givenPartner)];
  const lines = givenLines.map(withoutEmpty);
  const currency = (asText(move.currency_name) || nameIn(move.currency_id) || 'EGP').toUpperCase();
  const fx = currency === 'EGP' ? '' : exchangeRate(move);
  const taxId = asText(partner.vat).trim();
  const country = (asText(partner.country_code) || (isForeignNumber(taxId) ? '' : 'EG')).toUpperCase();
  // Contacts of a company are persons to Odoo, and have its number.
  const isBusiness = Boolean(partner.is_company) || digitsOf(taxId).length === 9;
  const internalId = asText(move.name) || asText(move.id);
  // Without a rate the amounts can't be told in pounds, and the invoice is kept as it came.
  const problems = new Set<ProblemCode>(currency === 'EGP' || fx ? [] : ['FX_RATE_MISSING']);
  const counted = lines.filter(isCounted);
  const document: PulledDocument = {
    documentType: mapMoveType(move),
    internalId,
    dateTimeIssued: asText(move.invoice_date_time) || asText(move.invoice_date) || asText(move.write_date),
    receiver: {
      type: country !== 'EG' ? 'F' : isBusiness ? 'B' : 'P',
      id: taxId,
      name: (isBusiness && asText(partner.commercial_company_name)) || asText(partner.name),
      address: { country },
    },
    references: [
      asText(move.reversed_entry_name) || numberIn(move.reversed_entry_id),
      asText(move.debit_origin_name) || numberIn(move.debit_origin_id),
    ].filter(Boolean),
    lines: counted.map((line) => mapLine(line, currency, fx, problems)),
  };
  const total = figureOf(move.amount_total);
  const source_total = total === null ? undefined : { total: Math.abs(total), currency };
  const original = idIn(move.reversed_entry_id) ?? idIn(move.debit_origin_id);
  const problem = problems.size === 0 && totalProblem(document, source_total);
  if (problem) problems.add(problem);
  return {
    id: await normalizeItemKey(keyStart(connId) + (asText(move.id) || asText(move.name))),
    internal_id: internalId,
    source: 'odoo',
    status: 'review',
    doc_kind: 'invoice',
    recallable: true,
    ...(problems.size > 0 && { problems: [...problems] }),
    document,
    ...(source_total && { source_total }),
    ...(original !== undefined && {
      original_id: await normalizeItemKey(keyStart(connId) + asText(original)),
    }),
    ...(move.state === 'cancel' && {
      ...{ recallable: undefined, cancelled: true, source_total: { total: 0, currency } },
    }),
    buyer_address: addressOf(partner),
  };
}

/** "DE123456789": Odoo writes a tax number of the European Union behind its country. */
function isForeignNumber(taxId: string): boolean {
  return /^(?!EG)[A-Z]{2}\d/i.test(taxId);
}

function addressOf({ state_id, city, street, street2, l10n_eg_building_no }: Fields) {
  return {
    // Odoo puts the country behind it: "Alexandria (EG)".
    governate: nameIn(state_id).replace(/ \([A-Z]{2}\)$/, ''),
    regionCity: asText(city).trim(),
    street: `${asText(street)} ${asText(street2)}`.trim(),
    buildingNumber: asText(l10n_eg_building_no).trim(),
  };
}

/** Odoo gives false for a field that is empty, whatever its kind. */
function withoutEmpty(record: Fields): Fields {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== false));
}

export function mapMoveType(move: Fields): string {
  const country = asText(move.partner_country).toUpperCase();
  const isExport = Boolean(move.is_export || (country && country !== 'EG' && move.l10n_eg_export));
  const type = move.move_type === 'out_refund' ? 'c' : move.debit_origin_id ? 'd' : 'i';
  return isExport ? `e${type}` : type;
}

/** Section titles and notes stand among the lines of an invoice. */
function isCounted(line: Fields): boolean {
  if (line.display_type === 'line_section' || line.display_type === 'line_note') return false;
  // Ordered, and none of it delivered yet.
  if (line.quantity === 0 && line.price_subtotal === 0) return false;
  return Boolean(line.quantity || line.price_unit || line.eta_item_code || line.default_code);
}

function mapLine(line: Fields, currency: string, fx: string, problems: Set<ProblemCode>): PulledLine {
  const quantity = numberOf(line.quantity) || 1;
  const amount = numberOf(line.price_subtotal) ?? quantity * (numberOf(line.price_unit) ?? 0);
  if (amount < 0)
    problems.add(line.is_downpayment ? 'DOWN_PAYMENT_DEDUCTION' : 'NEGATIVE_LINE_NOT_SUPPORTED_YET');
  const read = taxesOf(line);
  if (!read) problems.add('VAT_RATE_INVALID');
  const { taxes = [], unclear = [] } = read ?? {};
  if (unclear.length > 0) problems.add(TAX_UNCLEAR);
  const ownCode = asText(line.default_code) || codeIn(line.product_id);
  const price = String(amount < 0 ? -unitPrice(line) : unitPrice(line));
  return {
    description: asText(line.name) || 'Item',
    itemCode: asText(line.eta_item_code),
    ...(!line.eta_item_code && ownCode && { externalCode: ownCode }),
    unitType: asText(line.eta_unit_type) || 'EA',
    quantity: String(Math.abs(quantity)),
    currency,
    ...(currency === 'EGP' ? { unitPriceEgp: price } : { sold: price, fx }),
    discRate: line.discount ? asText(line.discount) : '0',
    is_downpayment: Boolean(line.is_downpayment) || amount < 0,
    taxes,
    ...(unclear.length > 0 && { unclear_taxes: unclear }),
  };
}

/** The price before tax: where prices include it, Odoo's unit price comes to more than the line's net amount. */
function unitPrice(line: Fields): number {
  const price = Math.abs(numberOf(line.price_unit) ?? 0);
  const sold = Math.abs(numberOf(line.quantity) || 1) * (1 - (numberOf(line.discount) ?? 0) / 100);
  const net = Math.abs(numberOf(line.price_subtotal) ?? price * sold);
  // Odoo may have rounded it together with other lines; the lowest VAT is 5 %.
  const includesTax = Math.abs(price * sold - net) > Math.max(0.01, net * 0.01);
  return includesTax ? Number((net / sold).toFixed(5)) : price;
}

/**
 * Empty when the owner keeps no rates, as Odoo then counts a dollar as a pound, or keeps his books in another
 * currency than pounds.
 */
function exchangeRate(move: Fields): string {
  const pounds = nameIn(move.company_currency_id) === 'EGP' ? numberOf(move.amount_total_signed) : null;
  const amount = numberOf(move.amount_total);
  const rate = pounds && amount ? Math.abs(pounds / amount).toFixed(5) : asText(move.fx_rate);
  return Number(rate) === 1 ? '' : rate;
}

/** "INV/2026/0007 (order 12)" names the invoice INV/2026/0007. */
function numberIn(reference: unknown): string {
  return nameIn(reference).split(' (')[0] ?? '';
}

/** "[OIL-1] Sun oil" names the product whose internal reference is OIL-1. */
function codeIn(product: unknown): string {
  return /^\[([^\]]+)\]/.exec(nameIn(product))?.[1] ?? '';
}
