import { DEFAULT_LOCAL_SETTINGS } from '../../company/settings-record';
import { isUntaxed } from '../../documents/vat-rate';
import { fromBase64 } from '../../shared/bytes';
import type { Failure } from '../../shared/messages';
import { type Fields, textOf } from '../../shared/records';
import { csvRows, decodeBytes } from '../reader/csv';
import { sizesFirst } from '../reader/sizes-first';
import { readWorkbook } from '../reader/xlsx';
import { OFFERED_FIELDS } from './columns/fields';
import { fieldsOfTable } from './columns/table-fields';
import { joinSheets } from './joined-sheets';
import type { UploadMapping, UploadPreview } from './messages';
import { keepFile } from './parsed-file';
import { savedMapping } from './saved-mappings';

const SAMPLE_ROWS = 5;

/** Reads a file and says which column seems to hold what; nothing is taken in yet. */
export async function localUploadPreview(
  params: Fields,
  settings = DEFAULT_LOCAL_SETTINGS,
): Promise<{ ok: true; body: UploadPreview } | Failure> {
  const fileName = textOf(params.file_name) || 'upload.csv';
  const encoded = textOf(params.file_b64);
  if (!encoded) return { ok: false, error: 'FILE_REQUIRED' };
  const bytes = fromBase64(encoded);
  if (!bytes) return { ok: false, error: 'FILE_INVALID' };
  const read = /\.xlsx$/i.test(fileName)
    ? await readWorkbook(sizesFirst(bytes))
    : { ok: true as const, sheets: [{ name: '', rows: csvRows(decodeBytes(bytes)) }], is1904: false };
  if (!read.ok) return { ok: false, error: read.error };
  const { is1904 } = read;
  const table = joinSheets(read.sheets, fileName);
  if (typeof table === 'string') return { ok: false, error: table };

  const { rows: dataRows } = table;
  const given = table.headers.map((header, column) => header || `Col ${column + 1}`);
  const isOnlyOne = (header: string) => given.indexOf(header) === given.lastIndexOf(header);
  // Which of two prices is meant only the owner knows, and he has to tell them apart.
  const headers = given.map((header, column) => (isOnlyOne(header) ? header : `${header} (${column + 1})`));
  const id = `up-${Date.now()}-${Math.floor(Math.random() * 100_000)}`;
  keepFile({ id, fileName, headers, dataRows, is1904 });
  const saved = await savedMapping(headers);
  const { fields, unclear } = fieldsOfTable(
    given.map((header) => (isOnlyOne(header) ? header : '')),
    dataRows,
  );
  return {
    ok: true,
    body: {
      ok: true,
      upload_id: id,
      file_name: fileName,
      sheet: table.read.join('، '),
      left_out: table.leftOut,
      row_count: dataRows.length,
      column_count: headers.length,
      columns: headers.map((header, index) => ({
        index,
        header,
        sample: dataRows.slice(0, SAMPLE_ROWS).map(({ cells }) => cells[index] ?? ''),
      })),
      sample_rows: dataRows.slice(0, SAMPLE_ROWS),
      fields: {
        ...OFFERED_FIELDS,
        ...Object.fromEntries(unclear.map((field) => [field, { required: true, may_lack: true }])),
      },
      by_header: true,
      untaxed: isUntaxed(settings),
      mapping: saved
        ? {
            fields: withBuyers(saved.fields, fields),
            vat_default: saved.vat_default,
            price_tax: saved.price_tax,
          }
        : { fields, vat_default: false },
      mapping_source: saved ? 'saved' : 'auto',
    },
  };
}

/** Earlier versions knew fewer columns of buyers, and kept a mapping without them. */
function withBuyers(saved: UploadMapping['fields'], found: UploadMapping['fields']): UploadMapping['fields'] {
  const isNew = (field: string) => found[field] && !Object.values(saved).includes(found[field]);
  const buyers = ['buyer_name', 'buyer_tax_id'].filter(isNew).map((field) => [field, found[field]]);
  return { ...Object.fromEntries(buyers), ...saved };
}
