/*
 * Looks up business activities in the installed catalog, by free text or by exact code, and
 * collects their product segments. Until an official catalog is present, searches give empty lists
 * and a lookup gives undefined.
 */
import { listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { catalog } from './installed';
import { limitOr, searchText } from './queries';
import type { CatalogActivity } from './records';

export function searchActivities(query?: unknown, limit?: number): CatalogActivity[] {
  const wanted = searchText(query);
  // Matches keep catalog order. An empty search text is contained in every entry, so it lists the
  // first ones up to the limit.
  return (catalog.official?.activities ?? [])
    .filter(({ code, desc_ar, desc_en }) => searchText(code, desc_ar, desc_en).includes(wanted))
    .slice(0, limitOr(limit, 40));
}

export function getActivityByCode(code: unknown): CatalogActivity | undefined {
  const wanted = asText(code).trim();
  return catalog.official?.activities.find((activity) => activity.code === wanted);
}

/** The product segments of all the activities, each once. */
export function segmentsForActivities(codes: unknown): string[] {
  return [...new Set(listOf(codes).flatMap((code) => getActivityByCode(code)?.segments ?? []))];
}
