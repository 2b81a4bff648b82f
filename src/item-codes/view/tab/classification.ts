/*
 * Finds GPC bricks for a new item by a typed word, by position in the classification, or both, and
 * hands the clicked hit to NewCode. The query, the place and the portal's answer live in the
 * closure, and the returned function draws from them. Typing, ticking and selecting go through
 * `refresh`, which drops the portal's answer, applies the change and paints, and the local search
 * runs inside that paint. The portal search fills `live` instead, which the template prefers to
 * the local bricks until the next refresh.
 */
import { segmentsForActivities } from '../../../documents/catalog/activities';
import { getClasses, getFamilies, getSegments, searchGpcBricks } from '../../../documents/catalog/bricks';
import { getStats } from '../../../documents/catalog/installed';
import type { GpcBrick } from '../../../documents/catalog/records';
import { choicesOf } from '../../../shared/choice';
import { faultText } from '../../../shared/not-on-phone';
import { field } from '../../../shared/view/field';
import { icon } from '../../../shared/view/icon';
import { html, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { selectField } from '../../../shared/view/typed-field';
import { searchTwice } from '../../folded-search';
import type { PublishedCode } from '../../published-codes';
import { codeHit } from '../code-hit';
import type { CodesState } from './codes-state';
import type { NewCode } from './new-code';

const NO_SEARCH = 'تعذّر البحث المباشر على البوابة (اتأكد إنك مسجل دخول على البوابة).';

const LISTED = 36;

/** Positions in the classification; null for all. */
interface Place {
  /**
   * A position of 0 is a real choice, so these are compared with null and never tested for truth.
   * A family can be chosen while `segIdx` is null, but a class needs `famIdx`, because the class
   * list stays empty without it.
   */
  segIdx: number | null;
  famIdx: number | null;
  clsIdx: number | null;
}
const NOWHERE: Place = { segIdx: null, famIdx: null, clsIdx: null };

/** Looks for the place of an item in the worldwide product classification, by word or from the top down. */
export function createClassification(state: CodesState, newCode: NewCode) {
  let query = '';
  let place: Place = NOWHERE;
  /** What the portal's own search found, until the owner goes on searching here. */
  let live: readonly PublishedCode[] | null = null;
  // The template asks for the bricks twice when there are hits, and each paint of the tab asks
  // again, so the last result is kept under the key it was found for. The starting key '' can't
  // equal a JSON array, so the first call does search.
  let last: { key: string; bricks: readonly GpcBrick[] } = { key: '', bricks: [] };

  // Changes to the query, the place or the tick belong in here: an older portal answer would
  // otherwise go on covering the local results. The change comes before the paint, which reads it.
  const refresh = (change: () => void) => {
    live = null;
    change();
    state.paint();
  };

  const bricks = (): readonly GpcBrick[] => {
    // The tick counts only while no segment is chosen. Once the owner picks a segment himself,
    // that choice wins and the list of own sectors stays empty.
    const segmentCodes =
      state.onlyOwnSectors && place.segIdx === null ? segmentsForActivities(state.allActivities) : [];
    // `bricksCount` is in the key so that a catalogue whose size has changed is searched again,
    // though query and place are the same. JSON compares by content, which matters because
    // `allActivities` builds a new array at each read.
    const key = JSON.stringify([query, place, segmentCodes, getStats().bricksCount]);
    if (key !== last.key) {
      const search = (text: string, limit?: number) =>
        searchGpcBricks(text, limit, { ...place, segmentCodes });
      // The default for `segment_ar` keeps the word "undefined" out of the searched text.
      const textOf = ({ brick, name_ar, name_en, segment_ar = '' }: GpcBrick) =>
        `${brick} ${name_ar} ${name_en} ${segment_ar}`;
      last = { key, bricks: searchTwice(query, search, textOf, LISTED) };
    }
    return last.bricks;
  };

  // Asks the portal only on a click, with the trimmed query; a query of mere spaces ends in a
  // message and nothing is sent. A failed search leaves `live` as it was, so the list in sight
  // stays.
  const searchPortal = async () => {
    if (!query.trim()) return newCode.say('اكتب كود GS1 أو كلمة في خانة البحث الأول.', 'bad');
    newCode.say('جاري البحث في الأكواد المنشورة على البوابة…', 'ready');
    const reply = await send('portal-code-search', { query: query.trim(), codeType: 'GS1' });
    // The reply itself may be missing, hence the `?.`; `faultText` then has NO_SEARCH to fall back
    // on.
    if (!reply?.ok) return newCode.say(faultText(reply, NO_SEARCH), 'bad', true);
    live = reply.items;
    newCode.say(`النتايج على البوابة: ${live.length}.`);
  };

  return (): TemplateResult => html`
    ${field({
      id: 'cx-gpc-search',
      label: 'ابحث عن التصنيف العالمي (عربي / إنجليزي / رقم)',
      control: html`<input
        type="search"
        id="cx-gpc-search"
        autocomplete="off"
        placeholder="مثال: استضافة، مقاولات، ملابس، 10007582، Software، Cement…"
        .value=${query}
        @input=${(event: Event) =>
          refresh(() => {
            query = (event.target as HTMLInputElement).value;
          })}
      />`,
    })}
    <div class="row" role="group" aria-label="خيارات البحث">
      <label class="tick">
        <input
          type="checkbox"
          id="cx-gpc-only-my-act"
          .checked=${state.onlyOwnSectors}
          @change=${(event: Event) =>
            refresh(() => {
              state.onlyOwnSectors = (event.target as HTMLInputElement).checked;
            })}
        />
        قطاعات نشاطي فقط
      </label>
      <button type="button" id="cx-gpc-live-search" class="small" @click=${searchPortal}>
        ${icon('search')}بحث على البوابة (GS1)
      </button>
    </div>
    ${places()}
    ${
      (live ?? bricks()).length
        ? html`<div id="cx-gpc-results" class="codes-results codes-bricks">
            ${(live ?? bricks()).map((found) => codeHit(found, newCode.picked, (hit) => newCode.pick(hit)))}
          </div>`
        : html`<p id="cx-gpc-results" class="codes-none">
            مفيش نتائج مطابقة. جرّب إلغاء فلتر «قطاعات نشاطي فقط» أو ابحث بكلمة إنجليزي أو رقم GPC من 8 أرقام.
          </p>`
    }`;

  function places(): TemplateResult {
    // These counts come from the statistics and stand in the labels, while the "all" options count
    // the entries listed under the present choice.
    const { segmentsCount, familiesCount, classesCount } = getStats();
    const { segIdx, famIdx, clsIdx } = place;
    const segments = getSegments();
    const families = getFamilies(segIdx);
    const classes = famIdx === null ? [] : getClasses(famIdx);
    // Starting from NOWHERE clears each level that the caller doesn't name, so no class survives
    // under another family. From segment 2, family 5, class 9, choosing segment 4 leaves 4, null,
    // null, and choosing family 7 leaves 2, 7, null.
    const go = (to: Partial<Place>) =>
      refresh(() => {
        place = { ...NOWHERE, ...to };
      });
    return html`<details class="codes-places">
      <summary>
        تصفح متقدم حسب القطاع والعائلة والفئة (القطاعات: ${segmentsCount} · العائلات: ${familiesCount} · الفئات: ${classesCount})
      </summary>
      <div class="codes-selects">
        ${level({
          id: 'cx-gpc-seg',
          label: `القطاع (${segmentsCount})`,
          all: `كل القطاعات (${segments.length})`,
          entries: segments.map(({ idx, name_ar, name_en }) => [idx, `${name_ar} — ${name_en}`]),
          chosen: segIdx,
          choose: (idx) => go({ segIdx: idx }),
        })}
        ${level({
          id: 'cx-gpc-fam',
          label: `العائلة (${familiesCount})`,
          all: `كل العائلات (${families.length})`,
          entries: families.map(({ idx, name_en, code }) => [idx, `${name_en} (${code})`]),
          chosen: famIdx,
          choose: (idx) => go({ segIdx, famIdx: idx }),
        })}
        ${level({
          id: 'cx-gpc-cls',
          label: `الفئة (${classesCount})`,
          all: famIdx === null ? 'اختار عائلة أولاً' : `كل الفئات (${classes.length})`,
          entries: classes.map(({ idx, name_en, code }) => [idx, `${name_en} (${code})`]),
          chosen: clsIdx,
          choose: (idx) => go({ segIdx, famIdx, clsIdx: idx }),
        })}
      </div>
    </details>`;
  }
}

interface Level {
  id: string;
  label: string;
  /** Stands for no choice. */
  all: string;
  entries: readonly (readonly [idx: number, text: string])[];
  chosen: number | null;
  choose(idx: number | null): void;
}

/**
 * A select knows only strings, so '' stands for null and positions pass through `String` and
 * `Number`. Position 0 becomes '0' and comes back as 0. The test for '' has to come first, because
 * `Number('')` is 0 and would choose the first position instead of none.
 */
function level({ id, label, all, entries, chosen, choose }: Level): TemplateResult {
  const choices = choicesOf([['', all], ...entries.map(([idx, text]) => [String(idx), text] as const)]);
  return selectField(id, label, choices, String(chosen ?? ''), (value) =>
    choose(value === '' ? null : Number(value)),
  );
}
