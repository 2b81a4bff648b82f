import { loadOfficialData } from '../../documents/catalog/load';
import type { CodeRegisterItem } from '../../item-codes/messages';
import { noteLine } from '../../shared/view/field';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { sortItems } from '../item';
import { newItemCodes } from '../new-item-codes';
import type { Reason } from '../reasons';
import type { QueueItem } from '../records';
import { SHOW_MAX } from '../table';

const LISTED = 8;

/** Registers every item that came without an item code, with one press. */
export function createNewCodesBanner(paint: () => void) {
  let seen: Record<string, QueueItem> | null = null;
  let hasClassification: boolean = false;
  let entries: readonly CodeRegisterItem[] = [];
  let registering = false;
  let message: Reason = { text: '', tone: 'ok' };

  const say = (tone: Reason['tone'], text: string) => {
    message = { text, tone };
    paint();
  };

  const register = async () => {
    registering = true;
    say('ok', `جاري إرسال ${entries.length} أصناف جديدة لبوابة الضرائب وتعليق الفواتير…`);
    const sent = await send('portal-code-register', { items: entries });
    registering = false;
    if (!sent?.ok) return say('bad', `افتح بوابة الضرائب وسجّل دخول الأول (${errorText(sent)}).`);
    const count = 'submitted' in sent ? sent.submitted.length : 0;
    const held = await send('local-item-code-op', { op: 'hold', code: '' });
    if (!held?.ok)
      return say(
        'bad',
        `تم إرسال ${count} أصناف لبوابة الضرائب، بس مقدرناش نعلّق الفواتير (${errorText(held)}).`,
      );
    say('ok', `تم إرسال ${count} أصناف لبوابة الضرائب وتعليق الفواتير لحين الموافقة ✓`);
  };

  /** The whole product classification is read only for items that need a place in it. */
  const classify = async () => {
    hasClassification = true;
    await loadOfficialData();
    seen = null;
    paint();
  };

  return {
    template(items: Record<string, QueueItem>): TemplateResult | typeof nothing {
      // Looking for the closest classification takes its time: only new invoices are worth it.
      if (items !== seen) entries = newItemCodes(sortItems(items).slice(0, SHOW_MAX));
      seen = items;
      if (entries.length === 0) return nothing;
      if (!hasClassification) void classify();
      return html`<section id="unmapped-auto-banner" class="queue-note" aria-label="أصناف جديدة">
        <div class="queue-note-text">
          <h3>
            <span id="unmapped-auto-title">وصلت ${entries.length} أصناف جديدة بدون كود ضريبي</span>${pill('محتاج إضافة', 'wait')}
          </h3>
          <ul id="unmapped-auto-list">
            ${entries
              .slice(0, LISTED)
              .map(
                ({ name_ar, parentCode, unit }) =>
                  html`<li>${name_ar}<small>GPC مقترح: <bdi dir="ltr">${parentCode} · ${unit}</bdi></small></li>`,
              )}
          </ul>
          ${noteLine({ id: 'unmapped-auto-msg', ...message })}
        </div>
        <button type="button" id="unmapped-auto-register" ?disabled=${registering} @click=${register}>
          سجّلهم على البوابة وعلّق الفواتير لحين الموافقة
        </button>
      </section>`;
    },
  };
}
