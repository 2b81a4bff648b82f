import { asText } from '../../shared/text';
import type { Mode } from './mappings';
import type { SkippedRow, ValidationIssue } from './outcome';
import { type Form10RowEntry, missingOfParty, rowEntry } from './row-entry';
import { admitRow, NUMBER_NAMES, pickDefined } from './rows';
import { normalizeFormInputRows } from './source-documents';

interface Plan {
  entries: Form10RowEntry[];
  skipped: SkippedRow[];
  issues: ValidationIssue[];
}

/** What is to be typed. The table takes each key once, so a second row of the same key stays out. */
export function planRows(mode: Mode, items: readonly unknown[], existing: Record<string, unknown>): Plan {
  const plan: Plan = { entries: [], skipped: [], issues: [] };
  const byKey = new Map<string, Form10RowEntry>();
  for (const row of normalizeFormInputRows(mode, items)) {
    const entry = rowEntry(mode, row);
    const { key } = entry;
    if (!admitRow(existing, entry.canonicalRow).keep) {
      const isAnother = identityOf(byKey.get(key)) !== identityOf(entry);
      plan.skipped.push({ key, reason: 'DUPLICATE', row, isAnother });
      continue;
    }
    byKey.set(key, entry);
    plan.entries.push(entry);
    const missing = missingOfParty(mode, entry);
    if (missing) plan.issues.push({ key, ...missing });
  }
  return plan;
}

const OF_DOCUMENT = [
  'invoiceNumber',
  'customerName',
  'supplierName',
  'regNo',
  'dateIssued',
  'netAmount',
  'taxAmount',
];

/** The portal's id tells two documents apart, and so do party, date, amounts and the whole number. */
function identityOf(entry: Form10RowEntry | undefined): string {
  if (!entry) return '';
  const number = pickDefined(entry.source, 'rawInvoiceNumber', ...NUMBER_NAMES);
  const typed = entry.inputs.filter(([field]) => OF_DOCUMENT.includes(field)).map(([, value]) => value);
  return JSON.stringify([asText(entry.source.uuid), asText(number), ...typed]);
}
