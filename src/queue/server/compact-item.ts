import { problemsGiven } from '../../documents/problem-codes';
import { type Fields, fieldsOf, figureOf, isFields, listOf } from '../../shared/records';
import { asText, cut } from '../../shared/text';
import type { QueueDetail, QueueDetailLine, QueueItem, QueueStatus } from '../records';

const ERROR_TEXT_MAX = 300;
const VERSION_MAX = 24;
const LINES_MAX = 50;

/** What is kept of an item of the account server's queue. */
export function compactItem(given: unknown): QueueItem {
  const item = fieldsOf(given);
  const text = (name: string) => asText(item[name]);
  // Approved over the server's older path: the owner approves it again.
  const legacy = item.status === 'ready_for_sign';
  return {
    id: text('id'),
    seq: figureOf(item.seq) ?? 0,
    source: text('source'),
    internal_id: text('internal_id'),
    issued_at: text('issued_at'),
    buyer_name: text('buyer_name'),
    buyer_masked: text('buyer_masked'),
    country: text('country'),
    currency: text('currency') || 'EGP',
    total: figureOf(item.total) ?? 0,
    status: legacy ? 'approved' : (text('status') as QueueStatus),
    legacy,
    problems: problemsGiven(item.problems),
    eta_uuid: text('eta_uuid'),
    eta_long_id: text('eta_long_id'),
    eta_status: text('eta_status'),
    error_code: text('error_code'),
    error_text: cut(text('error_text'), ERROR_TEXT_MAX),
    error_client_version: cut(text('error_client_version'), VERSION_MAX),
    lease_expires_at: text('lease_expires_at'),
    channel: text('channel'),
    doc_kind: item.doc_kind === 'invoice' || item.doc_kind === 'receipt' ? item.doc_kind : '',
    unmapped_codes: texts(item.unmapped_codes),
    detail: isFields(item.detail) ? compactDetail(item.detail) : null,
  };
}

function compactDetail(detail: Fields): QueueDetail {
  return {
    lines: listOf(detail.lines).slice(0, LINES_MAX).map(compactLine),
    net: figureOf(detail.net),
    vat: figureOf(detail.vat),
    total: figureOf(detail.total),
    gross: figureOf(detail.gross),
    fee: figureOf(detail.fee),
    payment_id: asText(detail.payment_id),
    paid_at: asText(detail.paid_at),
    document_number: asText(detail.document_number),
  };
}

function compactLine(given: unknown): QueueDetailLine {
  const line = fieldsOf(given);
  return {
    description: asText(line.description),
    item_code: asText(line.item_code),
    quantity: figureOf(line.quantity),
    unit_price: figureOf(line.unit_price),
    net: figureOf(line.net),
    vat_rate: figureOf(line.vat_rate),
    vat: figureOf(line.vat),
    total: figureOf(line.total),
  };
}

function texts(list: unknown): string[] {
  return listOf(list)
    .map(asText)
    .filter((text) => text !== '');
}
