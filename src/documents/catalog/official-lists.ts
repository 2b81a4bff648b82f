import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { CatalogActivity, UnitOption } from './records';

/** The tax authority's code lists as their data file holds them. */
export interface OfficialLists {
  activities: readonly CatalogActivity[];
  units: readonly UnitOption[];
}

function activityOf(entry: unknown): CatalogActivity {
  const [code, arabic, english, segments] = listOf(entry);
  return {
    code: asText(code),
    desc_ar: asText(arabic),
    desc_en: asText(english),
    segments: listOf(segments).map(asText),
  };
}

/** "كيلوجرام — Kilogram (KGM)" */
function unitOf(entry: unknown): UnitOption {
  const [code, english, arabic] = listOf(entry).map(asText);
  const label = `${english || code} (${code})`;
  return { code: code ?? '', label: arabic ? `${arabic} — ${label}` : label };
}

/** Null when the document holds no list of activities. */
export function readOfficialLists(document: unknown): OfficialLists | null {
  const { activities, units } = fieldsOf(document);
  if (!Array.isArray(activities)) return null;
  return { activities: activities.map(activityOf), units: listOf(units).map(unitOf) };
}
