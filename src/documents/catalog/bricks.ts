import { asText } from '../../shared/text';
import { GPC_BRICKS } from './built-in-bricks';
import type { BrickEntry, Classification, Place } from './classification';
import { catalog } from './installed';
import { limitOr, searchText } from './queries';
import type { ClassItem, FamilyItem, GpcBrick, SegmentItem } from './records';

export function getSegments(): readonly SegmentItem[] {
  return catalog.products?.segments ?? [];
}

/** Every family, or those of one segment. */
export function getFamilies(segIdx?: number | null): readonly FamilyItem[] {
  const families = catalog.products?.families ?? [];
  return (segIdx ?? null) === null ? families : families.filter((family) => family.segIdx === segIdx);
}

/** Every class, or those of one family. */
export function getClasses(famIdx?: number | null): readonly ClassItem[] {
  const classes = catalog.products?.classes ?? [];
  return (famIdx ?? null) === null ? classes : classes.filter((cls) => cls.famIdx === famIdx);
}

/** Positions in the hierarchy; one below 0 or absent does not count, nor does an empty list. */
export interface BrickFilters {
  segIdx?: number | null;
  famIdx?: number | null;
  clsIdx?: number | null;
  segmentCodes?: readonly string[] | null;
}

function placeFilter(filters: BrickFilters, products: Classification): (place: Place) => boolean {
  const levels = (['clsIdx', 'famIdx', 'segIdx'] as const).filter((level) => (filters[level] ?? -1) >= 0);
  const codes = filters.segmentCodes ?? [];
  const allowed = new Set(products.segments.filter(({ code }) => codes.includes(code)).map(({ idx }) => idx));
  return (place) =>
    levels.every((level) => place[level] === filters[level]) &&
    (codes.length === 0 || (place.segIdx !== undefined && allowed.has(place.segIdx)));
}

/** 0 for the best hits; null for none. Without a query the bricks with an Arabic name come first. */
function rankOf({ brick, nameEn, nameAr, text }: BrickEntry, wanted: string): 0 | 1 | 2 | null {
  if (wanted === '') return nameAr ? 1 : 2;
  if (brick.brick === wanted || nameEn.startsWith(wanted) || nameAr.startsWith(wanted)) return 0;
  if (nameAr.includes(wanted)) return 1;
  return text.includes(wanted) ? 2 : null;
}

export function searchGpcBricks(query?: unknown, limit?: number, filters: BrickFilters = {}): GpcBrick[] {
  const wanted = searchText(query);
  const count = limitOr(limit, 30);
  const builtIn = GPC_BRICKS.filter(({ brick, name_ar, name_en, family }) =>
    searchText(brick, name_ar, name_en, family).includes(wanted),
  );
  const { products } = catalog;
  if (!products) return builtIn.slice(0, count);

  const isInPlace = placeFilter(filters, products);
  const ranks: [GpcBrick[], GpcBrick[], GpcBrick[]] = [[], [], []];
  for (const entry of products.bricks) {
    const rank = isInPlace(entry) ? rankOf(entry, wanted) : null;
    if (rank !== null) ranks[rank].push(entry.brick);
  }
  // A built-in brick that the classification lacks has no place in it; it comes last.
  const others = isInPlace({}) ? builtIn.filter(({ brick }) => !products.byCode.has(brick)) : [];
  return [...ranks.flat(), ...others].slice(0, count);
}

export function findGpcBrick(code: unknown): GpcBrick | undefined {
  const wanted = asText(code).trim();
  return catalog.products?.byCode.get(wanted) ?? GPC_BRICKS.find(({ brick }) => brick === wanted);
}
