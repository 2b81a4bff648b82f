/*
 * Offers the items of the chosen chain for ticking and sends the ticked ones to the portal in one
 * request. What is ticked and which chain is chosen live in the shared state; only the progress
 * flag and the message are kept in the closure. Each drawing matches the chain's items against the
 * portal data, splits them into locked and free, and removes the locked ones from the ticks before
 * the count on the button is read. Presses change the state and repaint, and register empties the
 * ticks once the reply is there.
 */
import { ACTIVITY_CHAINS } from '../../../documents/catalog/activity-chains';
import { suggestChainsForActivities } from '../../../documents/catalog/chains';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { counted, ITEMS } from '../../../shared/arabic-count';
import { quietly } from '../../../shared/quietly';
import { cardHead } from '../../../shared/view/card';
import { field, noteLine } from '../../../shared/view/field';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { type PortalMark, type ReadyItem, readyItems } from '../../ready-items';
import { formatRegisterSummary } from '../../register-summary';
import { type CodesState, type Message, SILENT } from './codes-state';

/** The items that every company of the trade sells: tick them, and they get their codes in one go. */
export function createReadyItems(state: CodesState) {
  // Disables the register button while a request is out, so the same ticks aren't sent twice.
  let registering = false;
  let message: Message = SILENT;
  const say = (next: Message) => {
    message = next;
    state.paint();
  };

  const register = async () => {
    // A copy taken before the wait; later changes to the ticks don't alter what is being sent. The
    // ticked items needn't be free ones of the last drawing only, since the map is read as it
    // stands.
    const items = [...state.ticked.values()];
    if (!items.length) return say({ text: 'علّم على صنف جديد واحد على الأقل من السلسلة الأول.', tone: 'bad' });
    registering = true;
    say({ text: `جاري توليد أكواد EGS وإرسال ${counted(items.length, ITEMS)} للبوابة…`, tone: 'ready' });
    const reply = await send('portal-code-register', { items });
    registering = false;
    // The ticks go whatever the reply says, so trying failed items again starts with ticking them
    // anew.
    state.ticked.clear();
    // Only an accepted request leads to a backup, and the summary doesn't wait for it.
    if (reply?.ok)
      quietly(() => pageNeighbours.backup?.autoBackup('تسجيل أكواد أصناف على البوابة', 'action'));
    // The summary is built for a failed or missing reply too, so this one call covers all
    // outcomes.
    const { text, isError } = formatRegisterSummary(reply);
    say({ text, tone: isError ? 'bad' : 'ok' });
  };

  const tick = ({ item }: ReadyItem, isTicked: boolean) => {
    // Keyed by the item's id: ticking the same item again replaces its entry and can't send it
    // twice.
    if (isTicked) state.ticked.set(item.id, item);
    else state.ticked.delete(item.id);
    state.paint();
  };
  const tickAll = (free: readonly ReadyItem[]) => {
    // Emptied first, so the result is exactly the given list. The button that clears the selection
    // relies on this and passes an empty list.
    state.ticked.clear();
    for (const { item } of free) state.ticked.set(item.id, item);
    state.paint();
  };
  const choose = (key: string) => {
    // The message spoke of the former chain's items, so it goes when another chain is chosen.
    message = SILENT;
    state.chooseChain(key);
  };

  return (): TemplateResult => {
    // Worked out anew at each drawing, so a change in state.portal moves an item from free to
    // added without further bookkeeping.
    const all = readyItems(state.chain.items, state.portal);
    const added = all.filter(({ locked }) => locked);
    const free = all.filter(({ locked }) => !locked);
    // What was registered meanwhile, here or elsewhere, is not sent again.
    for (const { item } of added) state.ticked.delete(item.id);
    // A locked item shows as ticked although it isn't in state.ticked; its box is disabled, so it
    // can't be unticked and isn't counted on the button.
    const entry = (ready: ReadyItem) =>
      readyItem(ready, ready.locked || state.ticked.has(ready.item.id), (isTicked) => tick(ready, isTicked));
    // Of 12 items, 0 added gives "muted", 5 added gives "wait" and 12 added gives "ok". The test
    // for no free items comes first, so a chain without items would be "ok" as well.
    const tone = free.length === 0 ? 'ok' : added.length ? 'wait' : 'muted';
    return html`<section class="card" aria-labelledby="cx-preset-title">
      ${cardHead({
        title: html`<span id="cx-preset-title">الأصناف الجاهزة لإضافتها على البوابة</span>`,
        state: html`<span id="cx-preset-summary">${pill(`${added.length} / ${all.length} مضاف`, tone)}</span>`,
        note: 'علّم على الأصناف اللي بتبيعها واضغط «سجّل المختار» وهنبعتها للبوابة تلقائياً.',
      })}
      <div class="card-body codes-stack">
        ${field({
          id: 'cx-activity-chain',
          label: 'تغيير السلسلة الجاهزة (12 نشاط)',
          control: html`<select
            id="cx-activity-chain"
            @change=${(event: Event) => choose((event.target as HTMLSelectElement).value)}
          >
            ${ACTIVITY_CHAINS.map(
              ({ key, name_ar, isic }) =>
                html`<option value=${key} .selected=${key === state.chain.key}>
                  ${name_ar} (${isic.slice(0, 3).join('، ')})
                </option>`,
            )}
          </select>`,
        })}
        ${suggestions(state)}
        ${
          free.length
            ? html`<ul id="cx-preset-items" class="ready-items">${free.map(entry)}</ul>`
            : html`<p id="cx-preset-items" class="codes-done">
                كل أصناف النشاط ده اتضافت بالفعل على البوابة ✓ — تقدر تتابع حالتها من تبويب «2. أكوادي وحالة الموافقة» أو تضغط تحت لمراجعتها.
              </p>`
        }
        ${
          added.length
            ? html`<details id="cx-preset-added">
                <summary>✓ أصناف مضافة بالفعل (${added.length} من ${all.length}) — اضغط للعرض</summary>
                <ul class="ready-items">${added.map(entry)}</ul>
              </details>`
            : nothing
        }
        <div class="codes-actions ready-actions">
          <button type="button" id="cx-preset-register" class=${state.ticked.size ? 'primary' : nothing} ?disabled=${registering} @click=${keepingFocus(register)}>
            سجّل المختار تلقائياً على البوابة${state.ticked.size ? html` <bdi>(${state.ticked.size})</bdi>` : nothing}
          </button>
          <button type="button" id="cx-preset-select-all" @click=${() => tickAll(free)}>اختار الكل</button>
          <button type="button" id="cx-preset-clear" class="quiet" @click=${() => tickAll([])}>إلغاء التحديد</button>
          ${noteLine({ id: 'cx-preset-status', ...message })}
        </div>
      </div>
    </section>`;
  };
}

function suggestions(state: CodesState): TemplateResult | typeof nothing {
  // All activities go into the search for fitting chains, but at most three chains are offered and
  // at most four activities named, to keep it to one row.
  const activities = state.allActivities;
  const fitting = suggestChainsForActivities(activities).slice(0, 3);
  if (!fitting.length) return nothing;
  return html`<div id="cx-chain-suggestions" class="row">
    <span>سلاسل مقترحة لنشاطك (<bdi>${activities.slice(0, 4).join('، ')}</bdi>):</span>
    ${fitting.map(
      ({ key, name_ar }) =>
        html`<button type="button" class="small" @click=${() => state.chooseChain(key)}>${name_ar}</button>`,
    )}
  </div>`;
}

/**
 * Draws one item for both lists and holds no state: the box shows isTicked, and a change is handed
 * to the tick callback with the box's new value. An item without a mark gets neither a badge nor a
 * data-state.
 */
function readyItem(
  { item, mark, locked }: ReadyItem,
  isTicked: boolean,
  tick: (isTicked: boolean) => void,
): TemplateResult {
  return html`<li data-state=${mark?.state ?? nothing}>
    <label>
      <input
        type="checkbox"
        .checked=${isTicked}
        ?disabled=${locked}
        @change=${(event: Event) => tick((event.target as HTMLInputElement).checked)}
      />
      <span class="ready-item-text">
        <b>${item.name_ar}</b>
        <span dir="ltr">${item.name_en}</span>
        ${mark ? badge(mark) : nothing}
        <small><bdi>GPC ${item.parentCode}</bdi> · <bdi>${item.unit}</bdi> · <bdi>${item.tax_type}/${item.tax_subtype}</bdi></small>
      </span>
    </label>
  </li>`;
}

/**
 * Builds the pill for each state and picks one by key, so a state added to PortalMark needs an
 * entry here. The reason appears only on a rejected item, after a dash, and the code only once
 * there is one.
 */
function badge({ state, code, reason }: PortalMark): TemplateResult {
  const face = {
    approved: pill('معتمد ✓', 'ok'),
    pending: pill('بانتظار موافقة الضرائب ⏳', 'wait'),
    rejected: pill(`مرفوض ✕${reason ? ` — ${reason}` : ''}`, 'bad'),
  }[state];
  return html`<span class="row">${face}${code ? html`<bdi class="codes-number">${code}</bdi>` : nothing}</span>`;
}
