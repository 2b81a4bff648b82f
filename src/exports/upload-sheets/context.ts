/*
 * Prepares a period once, so that its rows can all be completed from the same settings, party
 * memory and index of documents. The draft rows are parsed from the same list that is indexed,
 * which lets a row find its document again by uuid or number.
 */
import { isFields, listOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import type { ExporterDocument } from '../document/exporter-document';
import { firstText } from '../document/reading';
import { type Model10Parse, parseInvoicesForModel10 } from '../model10/parse-invoices';
import { type SapSheetOptions, type SheetSettings, settingsOf } from './options';
import { type PartyMemory, rememberParties } from './party-memory';

/** What each row of a period is completed with. */
export interface SheetContext {
  settings: SheetSettings;
  memory: PartyMemory;
  /** The documents behind the rows, by uuid and by number. */
  sources: ReadonlyMap<string, ExporterDocument>;
}

export function readPeriod(
  docs: readonly ExporterDocument[],
  ownRin: unknown,
  options: SapSheetOptions,
): SheetContext & { parsed: Model10Parse } {
  const settings = settingsOf(options);
  const documents: ExporterDocument[] = listOf(docs).filter(isFields);
  // Only the party memory sees `allDocs`. They stand first because the memory keeps the first
  // value it meets, so they prevail over the period's own documents.
  const known = options.allDocs?.length ? [...options.allDocs, ...documents] : documents;
  return {
    settings,
    memory: rememberParties(known, digitsOf(ownRin), settings.addrOverrides),
    sources: sourcesOf(documents),
    parsed: parseInvoicesForModel10(documents, ownRin),
  };
}

/**
 * A document can stand under two keys; when two documents share one, the later replaces the
 * earlier.
 */
function sourcesOf(docs: readonly ExporterDocument[]): Map<string, ExporterDocument> {
  const sources = new Map<string, ExporterDocument>();
  for (const doc of docs)
    for (const key of [firstText(doc.uuid), firstText(doc.internalId)]) if (key) sources.set(key, doc);
  return sources;
}
