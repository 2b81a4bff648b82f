/*
 * Answers Odoo's JSON-RPC calls from rows held in memory. A test fills the rows with post or
 * directly, and may change the database name, the forbidden models or the broken answer between
 * calls, since each call reads them afresh. A request goes from answer to result, which checks
 * database and credentials, and from there to searchRead, which filters, sorts and cuts the rows.
 * Whatever is thrown on that path is turned into an error body in answer.
 */
import type { Answer, System, WorldRequest } from './system';

type Row = Record<string, unknown>;
interface Model {
  fields: readonly string[];
  rows: Row[];
}

/**
 * An Odoo server with the fields of an ordinary installation. Like the real one it refuses a whole call
 * for one unknown field, answers every error with status 200, lists invoices newest first unless asked
 * otherwise, and hides what is archived.
 */
export class Odoo implements System {
  host = 'odoo.delta.example';
  db = 'delta';
  readonly user = 'mona@delta.example';
  readonly apiKey = 'odoo-secret-key';
  readonly uid = 7;
  /** Models that the user may not read. */
  forbidden: string[] = [];
  /** While set, every call answers this. */
  broken: Answer | null = null;

  /**
   * Worked out on each read, so a changed host shows here and in the url alike.
   */
  get hosts() {
    return [this.host];
  }
  get url() {
    return `https://${this.host}`;
  }

  /**
   * The fields of a model say what a call may name, and the rows what it finds. A field that is
   * listed but absent from a row is read as false, so rows need only what matters to them.
   */
  readonly models: Record<string, Model> = {
    'account.move': {
      fields: `id name state company_id move_type write_date invoice_date partner_id invoice_line_ids
        currency_id amount_total amount_total_signed reversed_entry_id company_currency_id
        commercial_partner_id`.split(/\s+/),
      rows: [],
    },
    'account.move.line': {
      fields: `id move_id name quantity price_unit discount tax_ids price_subtotal price_total product_id
        display_type`.split(/\s+/),
      rows: [],
    },
    'account.tax': {
      fields: 'id name active amount amount_type children_tax_ids l10n_eg_eta_code'.split(' '),
      rows: [
        tax(1, '14%', 14, 't1_v009'),
        tax(2, '0% EXT', 0, 't1_v003'),
        tax(3, '5%', 5, 't1_v010'),
        tax(4, '5% S', 5, 't2_tbl01'),
        tax(5, '15% S', 15, 't2_tbl01'),
        tax(6, '-1% WH', -1, 't4_w001'),
        { ...tax(7, '14% + 5% S', 0), amount_type: 'group', children_tax_ids: [1, 4] },
        tax(8, 'Levy 5%', 5),
        // As the Egyptian chart of accounts brings them: few have the tax authority's code.
        tax(9, '1% WH', -1),
        tax(10, '3% WH', -3, 't4_w002'),
        tax(11, '0.5% WH', -0.5),
        tax(12, '10% S', 10),
        tax(13, '15% S', 15),
      ],
    },
    // A server of before version 17 has no `root_id`: there, a company below another is one of its own.
    'res.company': {
      fields: 'id name parent_id root_id vat'.split(' '),
      rows: [
        { id: 1, name: 'الدلتا', vat: '100-200-300', root_id: [1, 'الدلتا'] },
        { id: 2, name: 'النيل', vat: '400-500-600', root_id: [2, 'النيل'] },
      ],
    },
    'res.users': { fields: ['id', 'login', 'company_id'], rows: [{ id: 7, company_id: [1, 'الدلتا'] }] },
    'res.partner': {
      fields:
        'id active name vat is_company commercial_company_name country_code state_id city street street2'.split(
          ' ',
        ),
      rows: [
        {
          id: 3,
          name: 'شركة الريم للأغذية',
          vat: '100200300',
          is_company: true,
          country_code: 'EG',
          state_id: [1551, 'الإسكندرية (EG)'],
          city: 'سموحة',
          street: '14 شارع فوزي معاذ',
        },
      ],
    },
  };

  /** Posts an invoice of products that are taxed at 14 percent, or of what else its lines say. */
  post(id: number, writeDate: string, given: Row | readonly Row[] = {}, move: Row = {}): void {
    const lines = [given].flat().map((line: Row, place) => ({
      id: id * 10 + place,
      move_id: [id, `INV/2026/${id}`],
      name: '[OIL-1] زيت عباد الشمس',
      discount: 0,
      tax_ids: [1],
      product_id: [4, '[OIL-1] زيت عباد الشمس'],
      display_type: 'product',
      quantity: 2,
      price_unit: 50,
      price_subtotal: 100,
      price_total: 114,
      ...line,
    }));
    this.models['account.move.line']!.rows.push(...lines);
    // Two default lines make 228. The sum serves as signed amount too, so a move that overrides
    // one of the two amounts must give the other as well.
    const amount_total = lines.reduce((sum, { price_total }) => sum + price_total, 0);
    // The company is a bare id, which a domain can match with = or in. The partner and the
    // currencies are pairs of id and name, which those strict comparisons never find equal to an
    // id.
    this.models['account.move']!.rows.push({
      id,
      name: `INV/2026/${id}`,
      state: 'posted',
      company_id: 1,
      move_type: 'out_invoice',
      write_date: writeDate,
      invoice_date: '2026-12-02',
      partner_id: [3, 'شركة الريم للأغذية'],
      commercial_partner_id: [3, 'شركة الريم للأغذية'],
      invoice_line_ids: lines.map((line) => line.id),
      currency_id: [74, 'EGP'],
      company_currency_id: [74, 'EGP'],
      amount_total,
      amount_total_signed: amount_total,
      reversed_entry_id: false,
      ...move,
    });
  }

  answer({ path, json }: WorldRequest): Answer | undefined {
    if (path !== '/jsonrpc') return undefined;
    // Comes before the call is looked at, so even a login gets this answer.
    if (this.broken) return this.broken;
    const { params } = json as { params: { service: string; args: unknown[] } };
    try {
      return { body: { jsonrpc: '2.0', id: 1, result: this.result(params) } };
    } catch (failure) {
      // A plain Error is reported as odoo.exceptions.Error; the refusal of a forbidden model sets
      // its own name to be told apart.
      const { name, message } = failure as Error;
      const data = { name: `odoo.exceptions.${name}`, message };
      return { body: { jsonrpc: '2.0', id: 1, error: { message: 'Odoo Server Error', data } } };
    }
  }

  private result({ service, args }: { service: string; args: unknown[] }): unknown {
    if (args[0] !== this.db)
      throw new Error(
        `connection to server at "localhost" (127.0.0.1), port 5432 failed: FATAL:  database "${args[0]}" does not exist\n`,
      );
    // A wrong user or key is no error at login: the result is false instead of the user's id. A
    // wrong database has already thrown above.
    if (service === 'common') return args[1] === this.user && args[2] === this.apiKey ? this.uid : false;
    const [, uid, key, name, method, positional, named] = args as [
      0,
      number,
      string,
      string,
      string,
      [Row[]],
      Row,
    ];
    // There is no session, so each model call must bring the id and the key again.
    if (uid !== this.uid || key !== this.apiKey) throw new Error('Access Denied');
    const model = this.models[name]!;
    // Stands before the check for forbidden models, so the fields of a model can be listed even
    // where its rows may not be read.
    if (method === 'fields_get')
      return Object.fromEntries(model.fields.map((field) => [field, { type: 'char', string: field }]));
    if (this.forbidden.includes(name))
      throw Object.assign(new Error(`You are not allowed to access '${name}' records.`), {
        name: 'AccessError',
      });
    // The method's name is not looked at any further: any other call is answered as a search that
    // reads, with its domain as the first positional argument.
    return searchRead(name, model, positional[0] as never, named);
  }
}

function tax(id: number, name: string, amount: number, l10n_eg_eta_code: string | false = false): Row {
  return { id, name, amount, amount_type: 'percent', children_tax_ids: [], l10n_eg_eta_code };
}

const COMPARE: Record<string, (held: never, given: never) => boolean> = {
  '=': (held, given) => held === given,
  in: (held, given) => (given as unknown[]).includes(held),
  '>': (held, given) => held > given,
  '>=': (held, given) => held >= given,
  '<': (held, given) => held < given,
};

/** Counts a row as one below itself, as Odoo does. */
function isBelow(row: Row | undefined, id: unknown, rows: readonly Row[]): boolean {
  // The parent is a pair of id and name, or missing for a company at the top. In that case no row
  // is found and the next step returns false. With company 5 under company 1, a search below 1
  // finds 5 by its parent and 1 by itself. Parents must not form a loop.
  const [parent] = (row?.parent_id || []) as unknown[];
  return (
    row !== undefined &&
    (row.id === id ||
      isBelow(
        rows.find((one) => one.id === parent),
        id,
        rows,
      ))
  );
}

function searchRead(
  name: string,
  { fields, rows }: Model,
  domain: [string, string, unknown][],
  { fields: asked = [], order = 'id desc', limit = Number.POSITIVE_INFINITY, context = {} }: Row,
): Row[] {
  // Only an explicit false shows archived rows. A row without an active field counts as active.
  const hidesArchived = (context as Row).active_test !== false;
  // Fields of the domain are checked like those asked for, before any row is looked at, so the
  // call fails even on an empty model.
  for (const field of [...(asked as string[]), ...domain.map(([field]) => field)])
    if (!fields.includes(field)) throw new Error(`Invalid field '${field}' on model '${name}'`);
  // An order of "write_date desc, id" becomes [write_date, desc] and [id]; a key without a
  // direction ascends.
  const keys = (order as string).split(',').map((key) => key.trim().split(' '));
  const compare = (a: Row, b: Row): number => {
    for (const [field = '', way] of keys) {
      if (a[field] === b[field]) continue;
      // For 5 against 3, descending gives -1 and puts 5 first, ascending gives 1 and puts it last.
      return (a[field] as number) > (b[field] as number) === (way !== 'desc') ? 1 : -1;
    }
    // Rows equal in every key keep the order in which they were added, since the sort is stable.
    return 0;
  };
  // Filtering makes a new array, so sorting leaves the model's own rows in place. The limit has to
  // come after the sort, or it would keep the oldest rows instead of the first in order.
  return rows
    .filter((row) => row.active !== false || !hidesArchived)
    .filter((row) =>
      domain.every(([field, operator, value]) =>
        operator === 'child_of'
          ? isBelow(row, value, rows)
          : COMPARE[operator]!(row[field] as never, value as never),
      ),
    )
    .sort(compare)
    .slice(0, limit as number)
    .map((row) => Object.fromEntries((asked as string[]).map((field) => [field, row[field] ?? false])));
}
