import { findGpcBrick, searchGpcBricks } from '../../documents/catalog/bricks';
import type { GpcBrick } from '../../documents/catalog/records';
import { searchTwice } from '../../item-codes/folded-search';
import { formatRegisterSummary } from '../../item-codes/register-summary';
import { codeHit } from '../../item-codes/view/code-hit';
import { counted, ITEMS } from '../../shared/arabic-count';
import { faultText } from '../../shared/not-on-phone';
import { TAX_PORTAL } from '../../shared/settings';
import { closeDialog, dialog, openDialog } from '../../shared/view/dialog';
import { noteLine } from '../../shared/view/field';
import { keepFocus, keepingFocus } from '../../shared/view/keep-focus';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { announce } from '../../shared/view/status-line';
import type { NewItemCode } from '../new-item-codes';
import type { Reason } from '../reasons';
import './new-codes-review.css';

const DIALOG = 'unmapped-auto-review';
const HITS = 12;
const SILENT: Reason = { text: '', tone: 'ready' };

/** A new item with what the owner decided on it. */
interface Reviewed {
  item: NewItemCode;
  included: boolean;
  /** The owner took this classification himself. */
  isChosen: boolean;
}

/**
 * Shows under which classification each new item would be registered. A registration binds the taxpayer,
 * and the closest words of the classification may mean something else: he decides before it is sent.
 */
export function createNewCodesReview(paint: () => void) {
  let rows: readonly Reviewed[] = [];
  /** The item whose classification is looked for. */
  let searching: Reviewed | null = null;
  let query = '';
  let sending = false;
  let message = SILENT;

  const say = (text: string, tone: Reason['tone']) => {
    message = { text, tone };
    paint();
  };
  const changed = (change: () => void) => () => {
    change();
    paint();
  };

  const register = async () => {
    const items = rows.filter(({ included }) => included).map(({ item: { isKnown: _, ...item } }) => item);
    sending = true;
    say(`جاري إرسال ${counted(items.length, ITEMS)} للبوابة وتعليق الفواتير…`, 'ready');
    const sent = await send('portal-code-register', { items });
    sending = false;
    if (!sent?.ok) return say(failureOf(sent), 'bad');
    const count = 'submitted' in sent ? sent.submitted.length : 0;
    const held = await send('local-item-code-op', { op: 'hold', code: '' });
    say('', 'ready');
    closeDialog(DIALOG);
    // The banner that it was opened from has gone with the last new item.
    keepFocus(document.querySelector('#q-filters [aria-pressed="true"]'));
    if (!held?.ok)
      announce(
        `تم إرسال ${counted(count, ITEMS)} للبوابة، بس مقدرناش نعلّق الفواتير (${errorText(held)}).`,
        'bad',
      );
    else announce(`تم إرسال ${counted(count, ITEMS)} للبوابة وتعليق الفواتير لحين الموافقة ✓`);
  };

  const choose = (row: Reviewed, { brick }: GpcBrick) => {
    Object.assign(row, { item: { ...row.item, parentCode: brick }, included: true, isChosen: true });
    searching = null;
    paint();
    document.getElementById(changeId(row))?.focus();
  };

  const startSearch = (row: Reviewed) => {
    searching = searching === row ? null : row;
    [query = ''] = row.item.name_ar.split(' ');
    paint();
    document.querySelector<HTMLInputElement>(`#${DIALOG} [type=search]`)?.select();
  };

  const changeId = (row: Reviewed) => `unmapped-auto-change-${rows.indexOf(row)}`;

  const classificationSearch = (row: Reviewed): TemplateResult => {
    const hits = query.trim() ? searchTwice(query, searchGpcBricks, textOf, HITS) : [];
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The rest of the dialog stays as it is.
      event.preventDefault();
      startSearch(row);
      document.getElementById(changeId(row))?.focus();
    };
    return html`<div class="new-code-search" @keydown=${leave}>
      <input
        type="search"
        autocomplete="off"
        aria-label="ابحث عن تصنيف ${row.item.name_ar}"
        placeholder="اكتب كلمة بالعربي أو الإنجليزي، أو رقم GPC"
        .value=${query}
        @input=${({ target }: Event) => {
          query = (target as HTMLInputElement).value;
          paint();
        }}
      />
      ${
        hits.length
          ? html`<div class="codes-results">
              ${hits.map((hit) => codeHit(hit, row.item.parentCode, (found) => choose(row, found)))}
            </div>`
          : html`<p class="note" role="status">مفيش تصنيف بالكلمة دي. جرّب كلمة أعم، أو بالإنجليزي.</p>`
      }
    </div>`;
  };

  const reviewed = (row: Reviewed): TemplateResult => {
    const { item, included, isChosen } = row;
    const brick = findGpcBrick(item.parentCode);
    return html`<li>
      <label class="tick">
        <input
          type="checkbox"
          .checked=${included}
          @change=${changed(() => {
            row.included = !included;
          })}
        />
        <span>
          <b dir="auto">${item.name_ar}</b>
          ${item.isKnown || isChosen ? nothing : pill('راجع تصنيفه', 'wait')}
          <span class="new-code-place">${brick?.name_ar}</span>
          <small><bdi>${brick?.name_en}</bdi> — GPC${isChosen ? '' : ' مقترح'}: <bdi dir="ltr">${item.parentCode} · ${item.unit}</bdi></small>
        </span>
      </label>
      <button
        type="button"
        id=${changeId(row)}
        class="small"
        aria-expanded=${searching === row}
        aria-label="غيّر تصنيف ${item.name_ar}"
        @click=${() => startSearch(row)}
      >غيّر التصنيف</button>
      ${searching === row ? classificationSearch(row) : nothing}
    </li>`;
  };

  return {
    open(entries: readonly NewItemCode[]): void {
      // What arrives meanwhile has not been looked at, and waits for the next time.
      rows = entries.map((item) => ({ item, included: item.isKnown, isChosen: false }));
      searching = null;
      message = SILENT;
      paint();
      openDialog(DIALOG);
    },

    template(): TemplateResult {
      const count = rows.filter(({ included }) => included).length;
      return dialog({
        id: DIALOG,
        shape: 'wide',
        title: 'راجع تصنيف كل صنف قبل تسجيله',
        body: html`<p>
            كل صنف معلّم عليه هيتسجّل باسم شركتك عند الضرائب تحت التصنيف المكتوب تحته. غيّر التصنيف لو مش مظبوط، أو شيل العلامة عن الصنف اللي مش عايز تسجّله دلوقتي.
          </p>
          <ul class="new-codes">${rows.map(reviewed)}</ul>`,
        actions: html`${noteLine({ id: 'unmapped-auto-msg', ...message })}
          ${
            message.tone === 'bad'
              ? html`<a class="button" href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح البوابة</a>`
              : nothing
          }
          <button
            type="button"
            id="unmapped-auto-send"
            class="primary"
            ?disabled=${sending || count === 0}
            @click=${keepingFocus(register)}
          >تسجيل المختار على البوابة (${count})</button>`,
      });
    },
  };
}

function failureOf(answer: Parameters<typeof formatRegisterSummary>[0]): string {
  return answer && ('failed' in answer || ('error' in answer && answer.error === 'OTHER_COMPANY'))
    ? formatRegisterSummary(answer).text
    : faultText(answer, `افتح البوابة وسجّل دخول الأول (${errorText(answer)}).`);
}

function textOf({ brick, name_ar, name_en, segment_ar = '' }: GpcBrick): string {
  return `${brick} ${name_ar} ${name_en} ${segment_ar}`;
}
