/*
 * Runs the catalog through its published module in each state a page can be in: on built-in tables
 * alone, while loading, with the data files, and with a small classification made up here. The
 * installed documents and the pending load live in module variables, so every group starts with
 * openPage, which imports a fresh copy. Groups that only read share one copy; the loading tests
 * change it and get one each.
 */
import { readFileSync } from 'node:fs';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { isValidTaxSubtype } from '../codes/taxes';
import { UNIT_TYPES } from '../codes/units';

/**
 * A type query alone loads nothing at run time, so the first real import stays with openPage.
 */
type Catalog = typeof import('./gpc-catalog');

/**
 * Being async, it turns a missing file or bad JSON into a rejected promise instead of a throw. The
 * path is relative, so the tests must run from the folder that holds `data`.
 */
const readData = async (path: string): Promise<unknown> => JSON.parse(readFileSync(path, 'utf8'));

/**
 * Set only once a hook has run. Code in the body of a describe or in a table of cases runs earlier
 * and must not touch it, which is why the tables hold arguments and not results.
 */
let catalog: Catalog;

/** Puts the catalog back to what it is on a page that was just opened. */
async function openPage(): Promise<void> {
  // Without this the import would hand back the module already in use, with the documents and the
  // pending load of the group before.
  vi.resetModules();
  catalog = await import('./gpc-catalog');
}

describe('before the data files are read', () => {
  beforeAll(openPage);

  it('works from the built-in tables', () => {
    // With nothing installed, units and bricks are counted from the built-in tables; the lists
    // without such a table count 0.
    expect(catalog.getStats()).toEqual({
      loaded: false,
      activitiesCount: 0,
      unitsCount: 16,
      segmentsCount: 0,
      familiesCount: 0,
      classesCount: 0,
      bricksCount: 46,
    });
    expect(catalog.searchGpcBricks('', 24).map(({ brick }) => brick)).toEqual(
      catalog.GPC_BRICKS.slice(0, 24).map(({ brick }) => brick),
    );
    // On an array toMatchObject also compares the length, so this proves that the limit of 1 holds
    // as well as that spaces and capitals do not matter.
    expect(catalog.searchGpcBricks(' STORAGE ', 1)).toMatchObject([{ brick: '10007593' }]);
    expect(catalog.searchGpcBricks('نظافة')).toMatchObject([{ brick: '10007585' }, { brick: '10008528' }]);
    expect(catalog.getAllUnits()).toEqual(catalog.ETA_UNITS);
    expect(catalog.searchActivities('')).toEqual([]);
  });

  it('offers ready items that register as they are and pass the checks of a document', () => {
    const items = catalog.ACTIVITY_CHAINS.flatMap((chain) => chain.items);
    expect(items).toHaveLength(61);
    // A set as large as the list means that no id or name occurs twice, even in different chains.
    for (const field of ['id', 'name_ar', 'name_en'] as const) {
      expect(new Set(items.map((item) => item[field])).size).toBe(61);
    }
    for (const item of items) {
      // No data file is installed in this group, so the parent must be among the built-in bricks;
      // an item has to work even when loading failed.
      expect(catalog.findGpcBrick(item.parentCode)).toBeDefined();
      expect(catalog.ETA_UNITS.map(({ code }) => code)).toContain(item.unit);
      // The id stands on both sides only so that a failure names the item.
      expect([item.id, isValidTaxSubtype(item.tax_type, item.tax_subtype)]).toEqual([item.id, true]);
      // The descriptions of an item go by other field names than those of the payload, so the
      // check fills them from the names here. No mode is given, which selects the rules for a new
      // code.
      const payload = {
        ...item,
        itemCode: 'EG-100200300-1001',
        codeName: item.name_en,
        codeNameAr: item.name_ar,
      };
      expect(catalog.validatePortalCodePayload(payload).ok).toBe(true);
      expect(item.name_ar + item.desc_ar).not.toMatch(/[A-Za-z]/);
    }
  });
});

describe('loading', () => {
  beforeEach(openPage);
  afterEach(() => vi.unstubAllGlobals());

  it('reads the files of the package and takes a missing one for nothing', async () => {
    // The 404 answer carries a body that would pass as an empty classification. Were the status
    // ignored, `loaded` would be true.
    vi.stubGlobal('fetch', async (path: string) =>
      path === 'data/eta-official-catalog.json'
        ? Response.json({ activities: [['6201', 'برمجة', 'Programming']] })
        : new Response('{"bricks":[]}', { status: 404 }),
    );
    expect(await catalog.loadOfficialData()).toMatchObject({ loaded: false, activitiesCount: 1 });
  });

  it('reads each file once, whoever asks', async () => {
    const read = vi.fn(readData);
    // The second call comes while the first is still reading and must receive the same pending
    // promise; hence the identical result object below.
    const [first, second] = await Promise.all([
      catalog.loadOfficialData(read),
      catalog.loadOfficialData(read),
    ]);
    expect(first).toBe(second);
    expect(first.loaded).toBe(true);
    // Now both documents are installed, so the answer comes from the statistics without touching
    // the reader.
    await catalog.loadOfficialData(read);
    expect(read.mock.calls).toEqual([['data/eta-official-catalog.json'], ['data/gpc-full-bricks.json']]);
  });

  it('keeps the file that did load and reads nothing again', async () => {
    // A reader that gives null has not failed: the settled load is kept, and the second call
    // returns it. That makes two reads in all, not four, and the bricks stay the 46 built-in ones.
    const read = vi.fn(async (path: string) => (path.includes('gpc') ? null : readData(path)));
    await catalog.loadOfficialData(read);
    expect(await catalog.loadOfficialData(read)).toMatchObject({
      loaded: false,
      segmentsCount: 0,
      bricksCount: 46,
    });
    expect(read).toHaveBeenCalledTimes(2);
    expect(catalog.getActivityByCode(' 6201 ')?.code).toBe('6201');
  });

  it('tries again after a reader that failed', async () => {
    // Only a rejection clears the remembered load, so the next call starts over, here with a
    // working reader.
    expect((await catalog.loadOfficialData(() => Promise.reject(new Error('gone')))).loaded).toBe(false);
    expect((await catalog.loadOfficialData(readData)).loaded).toBe(true);
  });

  it('leaves the catalog as it was for documents of another shape', () => {
    catalog.hydrateFullData({ activities: [['1', 'أ', 'a']] }, { bricks: [['10000001', 0, 'One']] });
    // Neither document has the list its reader insists on, so both readers give null and the
    // counts of 1 from the call before remain.
    expect(catalog.hydrateFullData({ units: [] }, [])).toMatchObject({ activitiesCount: 1, bricksCount: 1 });
  });
});

describe('with the data files', () => {
  beforeAll(async () => {
    await openPage();
    await catalog.loadOfficialData(readData);
  });

  it('holds data that fit together and fit the rest of the extension', () => {
    const segments = catalog.getSegments().map(({ code }) => code);
    // The limit lies well above the expected number, so the length counts the whole list and not
    // the limit.
    const activities = catalog.searchActivities('', 1000);
    expect(activities).toHaveLength(435);
    for (const { code, segments: own } of activities) {
      expect([code, own.length > 0 && own.every((segment) => segments.includes(segment))]).toEqual([
        code,
        true,
      ]);
    }
    // Comparing sets works both ways: a unit missing on either side fails.
    expect(new Set(catalog.getAllUnits().map(({ code }) => code))).toEqual(new Set(UNIT_TYPES));
    const bricks = catalog.searchGpcBricks('', 10_000);
    expect(new Set(bricks.map(({ brick }) => brick)).size).toBe(bricks.length);
    // A classification brick gets an empty class when its parent position leads nowhere. Only
    // built-in bricks, told by their `kind`, may lack one.
    expect(bricks.filter((brick) => !brick.class_en && !brick.kind)).toEqual([]);
  });

  it('searches activities and joins their segments', () => {
    expect(catalog.searchActivities('HOSTING', 5).map(({ code }) => code)).toEqual(['6311']);
    expect(catalog.searchActivities('زراعة الأرز')).toMatchObject([{ code: '0112' }]);
    // The unknown code adds nothing, and segments that both activities share appear once, so the
    // result equals the list of the first.
    expect(catalog.segmentsForActivities(['0111', 'x', '0112'])).toEqual(
      catalog.getActivityByCode('0111')?.segments,
    );
  });

  it('labels units in both languages, the usual ones first', () => {
    const units = catalog.getAllUnits();
    // A pinned unit keeps its own label even if the official list has the same code, for that list
    // only fills gaps.
    expect(units.slice(0, 16)).toEqual(catalog.ETA_UNITS);
    expect(units).toContainEqual({ code: 'GRM', label: 'جرام — Gram (GRM)' });
  });

  it('keeps a built-in brick that the classification lacks', () => {
    expect(catalog.findGpcBrick('10008528')?.kind).toBe('service');
    // One result shows that the brick is searchable after loading and is not listed twice.
    expect(catalog.searchGpcBricks('10008528')).toHaveLength(1);
    expect(catalog.findGpcBrick(' 10007582 ')?.class_en).toBe('Computer and Technology Services');
    expect(catalog.findGpcBrick('1')).toBeUndefined();
  });

  it.each(['', 'c', 'computer', 'خدمات', '1000', 'zzz'])('answers the keystroke %j within 5 ms', (query) => {
    const times = Array.from({ length: 20 }, () => {
      const start = performance.now();
      catalog.searchGpcBricks(query, 36);
      return performance.now() - start;
    });
    // The best of several, for a busy machine says nothing about the search.
    expect(Math.min(...times)).toBeLessThan(5);
  });
});

describe('ranking bricks', () => {
  // Reduces results to English names, so that each case below reads as an order of names.
  const found = (...search: Parameters<Catalog['searchGpcBricks']>) =>
    catalog.searchGpcBricks(...search).map(({ name_en }) => name_en);

  beforeAll(async () => {
    await openPage();
    // Rows name their parent by position. Tea Timer has class 2, Computers, which has family 1,
    // Machines, which has segment 1, Computing. The null leaves the activities uninstalled.
    catalog.hydrateFullData(null, {
      segments: [
        ['50000000', 'مأكولات', 'Food'],
        ['65000000', 'كمبيوتر', 'Computing'],
      ],
      families: [
        ['50010000', 0, 'Drinks'],
        ['65010000', 1, 'Machines'],
      ],
      classes: [
        ['50010100', 0, 'Cold Drinks'],
        ['50010200', 0, 'Hot Drinks'],
        ['65010100', 1, 'Computers'],
      ],
      bricks: [
        ['10000001', 0, 'Iced Tea'],
        ['10000002', 1, 'Herbal Tea', 'شاي أعشاب'],
        ['10000003', 1, 'Tea', 'شاي'],
        ['10000004', 2, 'Tea Timer'],
        ['10000005', 0, 'Juice', 'عصير وشاي'],
      ],
    });
  });

  // Equal ranks keep the order of the rows above: Tea and Tea Timer begin with the query, Iced Tea
  // and Herbal Tea merely hold it. Iced Tea has only the Arabic name of its segment, so it comes
  // after those with their own when browsing. A position of -1 or null does not filter, and a
  // limit of 0 does not empty the result.
  it.each<[string, Parameters<Catalog['searchGpcBricks']>, string[]]>([
    ['names that begin with the query first', ['TEA'], ['Tea', 'Tea Timer', 'Iced Tea', 'Herbal Tea']],
    ['Arabic names that begin with it, then those that hold it', ['شاي'], ['Herbal Tea', 'Tea', 'Juice']],
    ['all bricks of a segment by its Arabic name', ['مأكولات'], ['Iced Tea', 'Herbal Tea', 'Tea', 'Juice']],
    ['a brick by its code', ['10000004'], ['Tea Timer']],
    ['Arabic names first when browsing', ['', 4], ['Herbal Tea', 'Tea', 'Juice', 'Iced Tea']],
    ['one class', ['', 9, { clsIdx: 0 }], ['Juice', 'Iced Tea']],
    ['one family', ['tea', 9, { famIdx: 1, segIdx: -1, clsIdx: null }], ['Tea Timer']],
    ['the segments of the activities', ['tea', 9, { segmentCodes: ['65000000', 'x'] }], ['Tea Timer']],
    ['nothing for unknown segments', ['', 9, { segmentCodes: ['x'] }], []],
    ['everything for an empty list of segments', ['timer', 0, { segmentCodes: [] }], ['Tea Timer']],
  ])('finds %s', (_, search, names) => expect(found(...search)).toEqual(names));

  it('lists families and classes by their parent', () => {
    expect(catalog.getFamilies()).toHaveLength(2);
    expect(catalog.getFamilies(1)).toMatchObject([{ idx: 1, name_en: 'Machines' }]);
    expect(catalog.getClasses(0).map(({ idx }) => idx)).toEqual([0, 1]);
  });
});

describe('suggesting chains', () => {
  beforeAll(openPage);

  // An activity of the chain gives 2 points, another of its division 1, summed over all codes. So
  // 62 scores 1 by its division, while 6 and the empty text match no two digits and score nothing.
  // Chains with equal scores keep the order of the table.
  it.each<[string[], [string, number][]]>([
    [['6201'], [['it_hosting', 2]]],
    [
      ['8549'],
      [
        ['it_hosting', 2],
        ['education', 2],
      ],
    ],
    [
      ['7320'],
      [
        ['consulting', 2],
        ['marketing', 2],
      ],
    ],
    [
      ['4730'],
      [
        ['retail_trade', 1],
        ['medical', 1],
      ],
    ],
    [
      ['6201', ' 6202', '7020', ''],
      [
        ['it_hosting', 4],
        ['consulting', 2],
      ],
    ],
    [['62'], [['it_hosting', 1]]],
    [['6'], []],
  ])('for %j gives %j', (codes, chains) => {
    const suggested = catalog.suggestChainsForActivities(codes);
    expect(suggested.map(({ key, score }) => [key, score])).toEqual(chains);
  });

  it('falls back to the first chain', () => {
    // A key such as `constructor`, which every plain object inherits, must count as unknown; the
    // lookup compares the keys of the chains themselves.
    expect(
      [' consulting ', 'constructor', undefined].map((key) => catalog.getActivityChain(key).key),
    ).toEqual(['consulting', 'it_hosting', 'it_hosting']);
  });
});
