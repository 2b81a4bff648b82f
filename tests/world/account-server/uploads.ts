/*
 * Reads an uploaded comma-separated file, proposes which column holds which field, and turns its
 * rows into queued invoices. It takes two calls: `preview` stores the parsed rows and returns an
 * `upload_id`, and `commit` brings that id back with the owner's mapping. `commit` groups the rows
 * by invoice number and adds the unknown ones to the `InvoiceQueue` it shares with its creator.
 * After `expire` a commit is refused until the file is uploaded again.
 */
import type { Answer, WorldRequest } from '../system';
import type { InvoiceQueue } from './invoice-queue';

type Fields = Record<string, unknown>;

const FIELDS: Record<string, { required: boolean; header: string }> = {
  invoice_no: { required: true, header: 'Invoice No' },
  date: { required: true, header: 'Date' },
  buyer_name: { required: true, header: 'Customer' },
  item_name: { required: true, header: 'Item' },
  qty: { required: true, header: 'Qty' },
  unit_price: { required: true, header: 'Price' },
  vat: { required: true, header: 'VAT' },
};

/** The spreadsheets that an ordinary account sends: read on the server, matched by the owner, then queued. */
export class Uploads {
  private readonly files = new Map<string, { headers: string[]; rows: string[][] }>();

  constructor(private readonly invoices: InvoiceQueue) {}

  answer({ query, json }: Pick<WorldRequest, 'query' | 'json'>): Answer {
    const body = json as Fields;
    return query.action === 'upload_preview' ? this.preview(body) : this.commit(body);
  }

  /** Forgets the files, as the server does after a while. */
  expire(): void {
    this.files.clear();
  }

  private preview({ file_b64, file_name }: Fields): Answer {
    // A byte order mark would stick to the first header, and `Invoice No` would then not be
    // recognised.
    const text = Buffer.from(String(file_b64), 'base64').toString('utf8').replace('\ufeff', '');
    const [headers = [], ...rows] = text
      .trim()
      .split(/\r?\n/)
      .map((line) => line.split(','));
    // A header line without any row under it counts as no data.
    if (!rows.length) return refused('NO_DATA_ROWS');
    // Numbered by the files held, so the second gets `srv-up-2`; the count starts over after
    // `expire`.
    const upload_id = `srv-up-${this.files.size + 1}`;
    this.files.set(upload_id, { headers, rows });
    // A header is recognised just when it matches exactly, capitals included. Fields without a
    // match are left out of the proposed mapping, and the owner has to assign them.
    const found = Object.entries(FIELDS).filter(([, { header }]) => headers.includes(header));
    return {
      body: {
        ok: true,
        upload_id,
        file_name,
        sheet: '',
        row_count: rows.length,
        column_count: headers.length,
        columns: headers.map((header, index) => ({ index, header, sample: rows.map((row) => row[index]) })),
        sample_rows: rows.slice(0, 5).map((cells, index) => ({ row: index + 2, cells })),
        fields: Object.fromEntries(
          Object.entries(FIELDS).map(([field, { required }]) => [field, { required }]),
        ),
        mapping: {
          fields: Object.fromEntries(found.map(([field, { header }]) => [field, header])),
          vat_default: false,
        },
        mapping_source: 'auto',
      },
    };
  }

  private commit({ upload_id, mapping }: Fields): Answer {
    const file = this.files.get(String(upload_id));
    if (!file) return refused('UPLOAD_NOT_FOUND');
    const { fields, vat_default } = mapping as { fields: Record<string, string>; vat_default: boolean };
    // Each field needs a column, except that `vat` may go without one when `vat_default` is set.
    const missing_fields = Object.keys(FIELDS).filter(
      (field) => !fields[field] && !(field === 'vat' && vat_default),
    );
    if (missing_fields.length) return refused('MAPPING_INCOMPLETE', { missing_fields });
    // A header that isn't in the file gives index -1, and a short row has no cell there; both end
    // as an empty text instead of undefined.
    const cell = (row: string[], field: string) => row[file.headers.indexOf(fields[field] ?? '')] ?? '';
    // The set keeps the order of first appearance, and the rows of one invoice needn't stand
    // together in the file.
    const numbers = [...new Set(file.rows.map((row) => cell(row, 'invoice_no')))];
    const invoices = numbers.map((number) => {
      const rows = file.rows.filter((row) => cell(row, 'invoice_no') === number);
      // Each row adds quantity times price plus its VAT percentage: 2 at 50 with 14 comes to 114.
      // The sum isn't rounded, so it can carry a small floating-point remainder.
      const total = rows.reduce(
        (sum, row) =>
          sum +
          Number(cell(row, 'qty')) * Number(cell(row, 'unit_price')) * (1 + Number(cell(row, 'vat')) / 100),
        0,
      );
      // Looked up in the queue itself, so committing the same file twice adds nothing and reports
      // each invoice as `already_exists`.
      const isKnown = this.invoices.items.some(({ internal_id }) => internal_id === number);
      if (!isKnown) this.invoices.add({ internal_id: number, source: 'file', total });
      // Row numbers are those of the sheet: the header is row 1, so the first data row, at index
      // 0, is 2, as in the preview. `indexOf` compares the row arrays by identity, so two rows
      // with the same cells still get their own numbers.
      return {
        number,
        rows: rows.map((row) => file.rows.indexOf(row) + 2),
        total,
        status: isKnown ? 'already_exists' : 'ready',
        row_problems: [],
        problems: [],
      };
    });
    const ready = invoices.filter(({ status }) => status === 'ready').length;
    const summary = {
      invoices: invoices.length,
      rows: file.rows.length,
      ready,
      needs_item_map: 0,
      blocked: 0,
    };
    return { body: { ok: true, summary, invoices } };
  }
}

function refused(error: string, more: Fields = {}): Answer {
  return { status: 422, body: { ok: false, error, ...more } };
}
