import { fieldsOf, listOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { searchText } from './queries';
import type { ClassItem, FamilyItem, GpcBrick, SegmentItem } from './records';

/** The GS1 product classification, ready to be searched at every keystroke. */
export interface Classification {
  segments: readonly SegmentItem[];
  families: readonly FamilyItem[];
  classes: readonly ClassItem[];
  bricks: readonly BrickEntry[];
  byCode: ReadonlyMap<string, GpcBrick>;
}

/** Positions in the hierarchy; absent where a link is missing. */
export interface Place {
  clsIdx?: number;
  famIdx?: number;
  segIdx?: number;
}

/** A brick with its place in the hierarchy and its texts in lower case. */
export interface BrickEntry extends Place {
  brick: GpcBrick;
  nameEn: string;
  /** The brick's own Arabic name; empty when only its segment has one. */
  nameAr: string;
  /** Every text that a search may find it by. */
  text: string;
}

/** Parents are named by their position; none has the position -1. */
function positionOf(value: unknown): number {
  return numberOf(value) ?? -1;
}

function segmentOf(entry: unknown, idx: number): SegmentItem {
  const [code, arabic, english] = listOf(entry);
  return { idx, code: asText(code), name_ar: asText(arabic), name_en: asText(english) };
}

function brickOf(
  entry: unknown,
  { segments, families, classes }: Pick<Classification, 'segments' | 'families' | 'classes'>,
): BrickEntry {
  const [code, parent, english, arabic] = listOf(entry);
  const cls = classes[positionOf(parent)];
  const family = families[cls?.famIdx ?? -1];
  const segment = segments[family?.segIdx ?? -1];
  const nameAr = asText(arabic);
  const brick = {
    brick: asText(code),
    name_en: asText(english),
    name_ar: nameAr || (segment?.name_ar ?? ''),
    segment_code: segment?.code ?? '',
    segment_ar: segment?.name_ar ?? '',
    segment_en: segment?.name_en ?? '',
    family_en: family?.name_en ?? '',
    class_en: cls?.name_en ?? '',
  };
  return {
    brick,
    clsIdx: cls?.idx,
    famIdx: family?.idx,
    segIdx: segment?.idx,
    nameEn: searchText(brick.name_en),
    nameAr: searchText(nameAr),
    text: searchText(
      brick.brick,
      brick.name_en,
      brick.class_en,
      brick.family_en,
      brick.segment_en,
      nameAr,
      brick.segment_ar,
    ),
  };
}

/** Null when the document holds no list of bricks. */
export function readClassification(document: unknown): Classification | null {
  const lists = fieldsOf(document);
  if (!Array.isArray(lists.bricks)) return null;
  const segments = listOf(lists.segments).map(segmentOf);
  const families = listOf(lists.families).map((entry, idx): FamilyItem => {
    const [code, segment, english] = listOf(entry);
    return { idx, code: asText(code), segIdx: positionOf(segment), name_en: asText(english) };
  });
  const classes = listOf(lists.classes).map((entry, idx): ClassItem => {
    const [code, family, english] = listOf(entry);
    return { idx, code: asText(code), famIdx: positionOf(family), name_en: asText(english) };
  });

  const bricks = lists.bricks.map((entry) => brickOf(entry, { segments, families, classes }));
  const byCode = new Map(bricks.map(({ brick }) => [brick.brick, brick]));
  return { segments, families, classes, bricks, byCode };
}
