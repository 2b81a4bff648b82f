import { attributeOf, decodeXml, isTrue, tagsOf } from './xml';

export interface Worksheet {
  name: string;
  /** Its part of the container. */
  part: string;
}

const WORKSHEET = /^xl\/worksheets\/sheet([0-9]+)\.xml$/i;

/** The first worksheet by the names of the parts. */
export function firstWorksheet(parts: ReadonlyMap<string, string>): string | undefined {
  return [...parts.keys()].sort((a, b) => (a < b ? -1 : 1)).find((part) => WORKSHEET.test(part));
}

/** The worksheets in the order of their tabs; hidden ones are not the owner's word. */
export function worksheets(parts: ReadonlyMap<string, string>): Worksheet[] {
  const targets = new Map<string, string>();
  for (const tag of tagsOf(parts.get('xl/_rels/workbook.xml.rels') ?? '')) {
    const target = decodeXml(attributeOf(tag, 'Target'));
    if (tag.name === 'Relationship')
      targets.set(attributeOf(tag, 'Id'), target.startsWith('/') ? target.slice(1) : `xl/${target}`);
  }
  const listed = [...tagsOf(parts.get('xl/workbook.xml') ?? '')]
    .filter((tag) => tag.name === 'sheet' && !/hidden/i.test(attributeOf(tag, 'state')))
    .map((tag) => ({
      name: decodeXml(attributeOf(tag, 'name')),
      part: targets.get(attributeOf(tag, 'r:id')) ?? '',
    }))
    .filter(({ part }) => parts.has(part) && !part.includes('chartsheets'));
  if (listed.length > 0) return listed;
  const first = firstWorksheet(parts);
  return first ? [{ name: 'Sheet1', part: first }] : [];
}

/** Whether its days are counted from 1904. */
export function countsFrom1904(parts: ReadonlyMap<string, string>): boolean {
  return [...tagsOf(parts.get('xl/workbook.xml') ?? '')].some(
    (tag) => tag.name === 'workbookPr' && isTrue(attributeOf(tag, 'date1904')),
  );
}
