import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { OdooCall, OdooConfig } from './rpc';

/**
 * What a pull reads, where the server has it. Odoo refuses a whole call for one field that it doesn't
 * know, and many of these come with the tax authority's own module; an ordinary server has what stands
 * behind them.
 */
const WANTED = {
  'account.move': [
    'id',
    'name',
    'state',
    'move_type',
    'write_date',
    'invoice_date_time',
    'partner_id',
    'commercial_partner_id',
    'invoice_line_ids',
    'currency_name',
    'amount_total',
    'amount_total_signed',
    'company_currency_id',
    'reversed_entry_name',
    'debit_origin_name',
    'invoice_date',
    'currency_id',
    'reversed_entry_id',
    'debit_origin_id',
  ],
  'account.move.line': [
    'id',
    'move_id',
    'name',
    'quantity',
    'price_unit',
    'discount',
    'tax_ids',
    'tax_rates',
    'eta_item_code',
    'default_code',
    'eta_unit_type',
    'is_downpayment',
    'price_subtotal',
    'price_total',
    'product_id',
    'display_type',
  ],
  'account.tax': ['id', 'name', 'amount', 'amount_type', 'children_tax_ids', 'l10n_eg_eta_code'],
  'res.company': ['id', 'parent_id', 'root_id', 'vat'],
  'res.partner': [
    'id',
    'name',
    'vat',
    'is_company',
    'commercial_company_name',
    'country_code',
    'state_id',
    'city',
    'street',
    'street2',
    'l10n_eg_building_no',
  ],
} as const;

export type ReadModel = keyof typeof WANTED;

const known = new Map<string, Promise<readonly string[]>>();

/** Asked once for each server and model while the worker lives. */
export function fieldsToRead(
  config: OdooConfig,
  model: ReadModel,
  call: OdooCall,
): Promise<readonly string[]> {
  const key = [config.url, config.db, config.user, model].map(asText).join(' ');
  let fields = known.get(key);
  if (!fields) {
    fields = call(model, 'fields_get', [], { attributes: ['type'] }).then((answer) =>
      WANTED[model].filter((field) => Object.hasOwn(fieldsOf(answer), field)),
    );
    known.set(key, fields);
    fields.catch(() => known.delete(key));
  }
  return fields;
}
