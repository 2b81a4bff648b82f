import { GPC_BRICKS } from './built-in-bricks';
import { type Classification, readClassification } from './classification';
import { type OfficialLists, readOfficialLists } from './official-lists';
import { ETA_UNITS } from './pinned-units';
import type { CatalogStats } from './records';

/** What was read of the data files; each stays for the life of the page or worker. */
export const catalog: { official: OfficialLists | null; products: Classification | null } = {
  official: null,
  products: null,
};

export function getStats(): CatalogStats {
  const { official, products } = catalog;
  return {
    loaded: official !== null && products !== null,
    activitiesCount: official?.activities.length ?? 0,
    unitsCount: official?.units.length ?? ETA_UNITS.length,
    segmentsCount: products?.segments.length ?? 0,
    familiesCount: products?.families.length ?? 0,
    classesCount: products?.classes.length ?? 0,
    bricksCount: products?.bricks.length ?? GPC_BRICKS.length,
  };
}

/** Installs the parsed data files; one of another shape leaves the catalog as it was. */
export function hydrateFullData(activityDocument?: unknown, classificationDocument?: unknown): CatalogStats {
  catalog.official = readOfficialLists(activityDocument) ?? catalog.official;
  catalog.products = readClassification(classificationDocument) ?? catalog.products;
  return getStats();
}
