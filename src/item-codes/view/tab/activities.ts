/*
 * Builds the card where the owner says what the company does, by a sector button, by searching the
 * activity catalogue, or from what the portal holds. The choices live in the shared state object,
 * and the search text is kept here between paints. Presses change the state through its own
 * methods, and the returned function draws the card anew from whatever the state then holds.
 */
import { getActivityByCode, searchActivities } from '../../../documents/catalog/activities';
import { suggestChainsForActivities } from '../../../documents/catalog/chains';
import { getStats } from '../../../documents/catalog/installed';
import type { CatalogActivity } from '../../../documents/catalog/records';
import { cardHead } from '../../../shared/view/card';
import { field } from '../../../shared/view/field';
import { icon } from '../../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { searchTwice } from '../../folded-search';
import type { CodesState } from './codes-state';

/**
 * The first part of each pair is a chain key: it is passed to chooseChain and compared with the
 * current chain's key to mark the pressed button, so it has to match the catalogue's keys.
 */
const SECTORS: readonly [chain: string, text: string][] = [
  ['it_hosting', 'برمجيات واستضافة وتقنية'],
  ['retail_trade', 'تجارة وتجزئة ومتاجر'],
  ['restaurants', 'مطاعم وكافيهات'],
  ['construction', 'مقاولات وتشطيبات'],
  ['real_estate', 'عقارات وإيجارات'],
  ['consulting', 'استشارات ومحاسبة ومحاماة'],
  ['medical', 'طب وعيادات ومعامل'],
  ['logistics', 'نقل وشحن وتخزين'],
];
const LISTED = 24;

/** What the company does: by the trade's button, by a word, or as the portal has it. */
export function createActivities(state: CodesState, readButton: () => TemplateResult) {
  // Held outside the returned function, so the typed text survives repaints; inside it, each
  // keystroke's paint would empty the field.
  let query = '';

  // A second press on an activity takes it away again. With 6201 chosen, pressing 4711 gives
  // [6201, 4711], and pressing 6201 then leaves [4711]. Adding also moves to the first chain
  // suggested for the new activity, or keeps the current chain when none fits; removing changes
  // neither the chain nor the own-sectors switch here.
  const toggle = ({ code }: CatalogActivity) => {
    if (state.activities.includes(code)) return remove(code);
    const [fitting] = suggestChainsForActivities([code]);
    if (fitting) state.chooseChain(fitting.key);
    state.onlyOwnSectors = true;
    state.chooseActivities([...state.activities, code]);
  };
  // Hands over a new array instead of changing the one in the state, and does nothing harmful when
  // the code is not in it.
  const remove = (code: string) => state.chooseActivities(state.activities.filter((one) => one !== code));

  return (): TemplateResult => {
    // Asked for at each paint, since the catalogue may finish loading after the first one; while
    // the count is 0, the texts show 435 instead.
    const { activitiesCount } = getStats();
    return html`<section class="card" aria-labelledby="cx-act-title">
      ${cardHead({
        title: html`<span id="cx-act-title">شركتك بتشتغل في إيه؟</span>`,
        note: `اختار مجالك من الأزرار تحت، أو اكتب كلمة للبحث في كل الأنشطة المصرية (${activitiesCount || 435})، أو اقرأ نشاطك مباشرة من البوابة.`,
        actions: readButton(),
      })}
      <div class="card-body codes-stack">
        <div class="row" role="group" aria-label="مجال الشركة">
          ${SECTORS.map(
            ([chain, text]) => html`<button
              type="button"
              class="cx-sector-pill"
              data-chain=${chain}
              aria-pressed=${chain === state.chain.key}
              @click=${() => state.chooseChain(chain)}
            >${text}</button>`,
          )}
        </div>
        ${
          state.activities.length
            ? html`<ul id="cx-act-chips" class="codes-stats">
                ${state.activities.map(
                  (code) => html`<li>
                    <bdi>${code}</bdi> ${getActivityByCode(code)?.desc_ar ?? `نشاط ${code}`}
                    <button type="button" class="quiet" aria-label="حذف النشاط ${code}" @click=${() => remove(code)}>
                      ${icon('close')}
                    </button>
                  </li>`,
                )}
              </ul>`
            : nothing
        }
        ${field({
          id: 'cx-act-search',
          label: html`بحث في دليل الأنشطة المصري <small id="cx-act-count">(الأنشطة الرسمية: ${activitiesCount || 435})</small>`,
          control: html`<input
            type="search"
            id="cx-act-search"
            autocomplete="off"
            placeholder="اكتب نشاطك أو كود النشاط (مثال: 6201، برمجيات، مقاولات، مطاعم)…"
            .value=${query}
            @input=${(event: Event) => {
              query = (event.target as HTMLInputElement).value;
              state.paint();
            }}
          />`,
        })}
        ${query.trim() ? results(query, state.activities, toggle) : nothing}
        <p class="note"><b>حالة البوابة:</b> <span id="cx-portal-state">${portalLine(state)}</span></p>
      </div>
    </section>`;
  };
}

function results(
  query: string,
  chosen: readonly string[],
  toggle: (activity: CatalogActivity) => void,
): TemplateResult {
  // Matches are sought over the code and both names together, so a number, an Arabic word or an
  // English one can each find an activity.
  const found = searchTwice(
    query,
    searchActivities,
    ({ code, desc_ar, desc_en }) => `${code} ${desc_ar} ${desc_en}`,
    LISTED,
  );
  // An empty result has two meanings: before the catalogue is loaded it says that loading goes on,
  // and afterwards that nothing matches.
  if (!found.length)
    return html`<p id="cx-act-results" role="status">
      ${getStats().loaded ? 'مفيش نشاط مطابق للبحث.' : 'جاري تحميل دليل الأنشطة المصري…'}
    </p>`;
  return html`<div id="cx-act-results" class="codes-results">
    ${found.map(
      (activity) => html`<button
        type="button"
        aria-pressed=${chosen.includes(activity.code)}
        @click=${() => toggle(activity)}
      >
        <bdi class="codes-number">${activity.code}</bdi>
        <span>${activity.desc_ar}</span>
        <small dir="ltr">${activity.desc_en}</small>
      </button>`,
    )}
  </div>`;
}

function portalLine({ portal: { taxRin, activities, codes, requests } }: CodesState): string {
  // An empty tax number means that no portal reading is held yet, so the line invites the owner to
  // start one instead of showing zeros.
  if (!taxRin) return 'اضغط «قراءة نشاطي وأكوادي من البوابة» لمزامنة حالتك.';
  // Left out entirely when there are no activities, so the line goes straight from the tax number
  // to the counts.
  const own = activities.length ? ` · أنشطتك بالبوابة: ${activities.join('، ')}` : '';
  return `الرقم الضريبي: ${taxRin}${own} · معتمد: ${codes.length} · طلبات: ${requests.length}`;
}
