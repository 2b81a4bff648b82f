/** One activity code of the tax authority with the product segments that belong to it. */
export interface CatalogActivity {
  code: string;
  desc_ar: string;
  desc_en: string;
  segments: readonly string[];
}

export interface UnitOption {
  code: string;
  label: string;
}

/** `idx` is the position in its list, by which its children name it. */
export interface SegmentItem {
  idx: number;
  code: string;
  name_ar: string;
  name_en: string;
}

export interface FamilyItem {
  idx: number;
  code: string;
  segIdx: number;
  name_en: string;
}

export interface ClassItem {
  idx: number;
  code: string;
  famIdx: number;
  name_en: string;
}

/** A brick of the GS1 product classification: the parent that an item code is registered under. */
export interface GpcBrick {
  brick: string;
  name_ar: string;
  name_en: string;
  /** Bricks of the full classification. */
  segment_code?: string;
  segment_ar?: string;
  segment_en?: string;
  family_en?: string;
  class_en?: string;
  /** Built-in bricks. */
  family?: string;
  kind?: 'service' | 'goods';
}

export interface CatalogStats {
  /** Whether both data files are installed. */
  loaded: boolean;
  activitiesCount: number;
  unitsCount: number;
  segmentsCount: number;
  familiesCount: number;
  classesCount: number;
  bricksCount: number;
}
