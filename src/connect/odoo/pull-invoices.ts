import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText, failureText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import { odooCollect, odooSecond } from '../pull/odoo-paging';
import type { PulledItem } from '../pull/pulled-item';
import { fieldsToRead, type ReadModel } from './known-fields';
import { mapMoveToQueued } from './map-move';
import { type Condition, moveReader } from './moves';
import { idIn } from './reference';
import { ifForbidden, logIn, type OdooCall, type OdooConfig } from './rpc';
import { withTaxes } from './taxes';

type OdooPull =
  | { ok: true; items: PulledItem[]; uid: number; cursor: string | null; more: boolean }
  | { ok: false; error: string; items: [] };

interface PullOptions {
  /** A cursor or a time: what was posted or changed from then on. */
  since?: unknown;
  /** The day of the first invoices that count, whenever they were posted. */
  datedFrom?: unknown;
  /** Until when an older version of this program had read them. */
  formerlyUntil?: string;
  /** Also those that were cancelled since. */
  withCancelled?: boolean;
  fetch?: Fetch;
}

/** The invoices and credit notes that were posted or changed; never rejects. */
export async function pullInvoices(
  config: OdooConfig,
  { since, datedFrom, formerlyUntil = '', withCancelled = false, fetch: fetchFn }: PullOptions = {},
): Promise<OdooPull> {
  if (!config.url) return { ok: false, error: 'URL_REQUIRED', items: [] };
  try {
    const { uid, call } = await logIn(config, fetchFn);
    const fields = await fieldsToRead(config, 'account.move', call);
    const read = moveReader(filterOf(config, datedFrom, withCancelled), ({ domain, ...asked }) =>
      call('account.move', 'search_read', [domain], { fields, ...asked }),
    );
    const from = cursorOf(since);
    const { moves, cursor, more } = await odooCollect({ read, cursor: from });
    const items = await withLinesAndPartners(config, call, moves);
    return {
      ok: true,
      items: asFormerlyRead(items, moves, formerlyUntil),
      uid,
      cursor: cursor ?? (from || null),
      more,
    };
  } catch (failure) {
    return { ok: false, error: failureText(failure), items: [] };
  }
}

/** These invoices as they stand now, whenever they were changed. Rejects when Odoo refuses. */
export async function readInvoices(
  config: OdooConfig,
  ids: readonly number[],
  formerlyUntil: string = '',
): Promise<PulledItem[]> {
  const { call } = await logIn(config);
  const fields = await fieldsToRead(config, 'account.move', call);
  const domain = [...filterOf(config, '', true), ['id', 'in', ids]];
  const moves = listOf(await call('account.move', 'search_read', [domain], { fields })).map(fieldsOf);
  return asFormerlyRead(await withLinesAndPartners(config, call, moves), moves, formerlyUntil);
}

/** Marks those that an older version of this program had read as they stand. */
function asFormerlyRead(items: readonly PulledItem[], moves: readonly Fields[], until: string): PulledItem[] {
  return items.map((item, index) =>
    odooSecond(moves[index]?.write_date) < until ? { ...item, formerly_read: true } : item,
  );
}

function filterOf(
  { companyId, company_id }: OdooConfig,
  datedFrom: unknown,
  withCancelled: boolean,
): Condition[] {
  const companies = [companyId ?? company_id]
    .flat()
    .map(Number)
    .filter((id) => id > 0);
  return [
    withCancelled ? ['state', 'in', ['posted', 'cancel']] : ['state', '=', 'posted'],
    ['move_type', 'in', ['out_invoice', 'out_refund']],
    ...(companies.length > 0 ? [['company_id', 'in', companies] as const] : []),
    ...(datedFrom ? [['invoice_date', '>=', asText(datedFrom)] as const] : []),
  ];
}

/** A day stands for its first second. */
function cursorOf(since: unknown): string {
  const text = asText(since).trim();
  return /^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text} 00:00:00` : text;
}

async function withLinesAndPartners(
  config: OdooConfig,
  call: OdooCall,
  moves: readonly Fields[],
): Promise<PulledItem[]> {
  const recordsOf = async (model: ReadModel, ids: readonly unknown[]): Promise<Fields[]> => {
    if (ids.length === 0) return [];
    const fields = await fieldsToRead(config, model, call);
    // Archived customers and taxes stay on their invoices.
    const named = { fields, context: { active_test: false } };
    return listOf(await call(model, 'search_read', [[['id', 'in', ids]]], named)).map(fieldsOf);
  };
  const lineIds = new Set(moves.flatMap((move) => listOf(move.invoice_line_ids)));
  const partnerIds = new Set(moves.flatMap(buyersOf).filter(Boolean));
  const lines = await withTaxes(await recordsOf('account.move.line', [...lineIds]), (ids) =>
    recordsOf('account.tax', ids).catch(ifForbidden([])),
  );
  const partners = await recordsOf('res.partner', [...partnerIds]);
  return Promise.all(
    moves.map((move) => {
      const order = listOf(move.invoice_line_ids);
      const own = lines
        .filter((line) => idIn(line.move_id) === move.id)
        .sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id));
      const [partner = {}, company = {}] = buyersOf(move).map((id) => partners.find((one) => one.id === id));
      const country_code = company.country_code || partner.country_code;
      return mapMoveToQueued(move, own, { ...partner, country_code }, config);
    }),
  );
}

/** Whom the invoice is addressed to, and the company that he belongs to; he himself without one. */
function buyersOf({ partner_id, commercial_partner_id }: Fields): unknown[] {
  return [idIn(partner_id), idIn(commercial_partner_id)];
}
