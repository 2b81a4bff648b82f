import { channelName } from '../connect/systems';
import { fieldsOf, listOf } from '../shared/records';
import { asText } from '../shared/text';
import { codeKey } from './portal-code';

/** The owner's own product codes, those that wait for an item code and those that have one. */

export type MapFilter = 'unmapped' | 'mapped' | 'all';

/** A mapped product code has an `egs_code` and what its invoices take with it. */
export interface MapRow {
  external_code: string;
  name: string;
  description: string;
  egs_code: string;
  unit_type: string;
  tax_type: string;
  tax_subtype: string;
  /** How far a code that was asked for from here has come: "submitted", "approved", "rejected" or empty. */
  portal_status: string;
  /** How many queued invoices wait for it, and the roads that they came by. */
  invoices: number;
  channels: readonly string[];
}

export interface ListedRow {
  kind: 'unmapped' | 'mapped';
  row: MapRow;
  /** The owner came for this one. */
  focus?: true;
}

export interface CodesModel {
  rows: ListedRow[];
  counts: Record<MapFilter, number>;
  channelText(row: Pick<MapRow, 'channels'>): string;
}

/** What the owner came for stands first, whatever he searches. */
export function codesView(
  map: unknown,
  filter: MapFilter,
  search: string,
  focus: readonly string[],
): CodesModel {
  const lists = fieldsOf(map);
  const listed = (kind: ListedRow['kind']) =>
    listOf(lists[kind]).map((entry): ListedRow => ({ kind, row: rowOf(entry) }));
  const unmapped = listed('unmapped');
  const mapped = listed('mapped');
  const asked = focus.map((code): ListedRow => {
    const isIt = ({ row }: ListedRow) => codeKey(row.external_code) === codeKey(code);
    const unknown: ListedRow = { kind: 'unmapped', row: rowOf({ external_code: code }) };
    return { ...(mapped.findLast(isIt) ?? unmapped.find(isIt) ?? unknown), focus: true };
  });
  const askedCodes = new Set(focus.map(codeKey));
  const wanted = search.trim().toLowerCase();
  const others = [...unmapped, ...mapped].filter(
    ({ row }) => !askedCodes.has(codeKey(row.external_code)) && searchedText(row).includes(wanted),
  );

  const rows = (['unmapped', 'mapped'] as const)
    .filter((kind) => filter === 'all' || filter === kind)
    .flatMap((kind) => [...asked, ...others].filter((one) => one.kind === kind));
  // Already linked, but it is what he came to see.
  if (filter === 'unmapped') rows.unshift(...asked.filter(({ kind }) => kind === 'mapped').reverse());

  const counts = fieldsOf(lists.counts ?? { unmapped: unmapped.length, mapped: mapped.length });
  const count = { unmapped: Number(counts.unmapped) || 0, mapped: Number(counts.mapped) || 0 };
  return { rows, counts: { ...count, all: count.unmapped + count.mapped }, channelText };
}

export function searchedText({ external_code, name, description, egs_code }: MapRow): string {
  return `${external_code} ${name || description} ${egs_code}`.toLowerCase();
}

/** The roads that its invoices came by. */
export function channelText({ channels }: Pick<MapRow, 'channels'>): string {
  return channels.map(channelName).join(' · ');
}

function rowOf(entry: unknown): MapRow {
  const fields = fieldsOf(entry);
  return {
    external_code: asText(fields.external_code),
    name: asText(fields.name),
    description: asText(fields.description),
    egs_code: asText(fields.egs_code),
    unit_type: asText(fields.unit_type),
    tax_type: asText(fields.tax_type),
    tax_subtype: asText(fields.tax_subtype),
    portal_status: asText(fields.portal_status),
    invoices: Number(fields.invoices) || 0,
    channels: listOf(fields.channels).map(asText),
  };
}
