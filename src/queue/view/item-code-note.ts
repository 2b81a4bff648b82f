import { type ItemCodeChoice, KEY_ITEM_CODES, REGISTER_PAGE } from '../../item-codes/records';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { announce } from '../../shared/view/status-line';
import { codeName, hasMissingCode, itemCodeView } from '../item-codes';
import { itemsOf, type QueueRecords } from '../table';

/** What the scan of the owner's registered item codes found, and the codes that he can pick from. */
export function itemCodeNote(records: QueueRecords): TemplateResult | typeof nothing {
  const found = records[KEY_ITEM_CODES];
  const note = itemCodeView(found, hasMissingCode(itemsOf(records)));
  if (!note) return nothing;
  const { text, choices, suggestions, registerUrl } = note;
  return html`<section id="item-code-note" class="queue-note" aria-label="كود الصنف">
    <div class="queue-note-text">
      <p>${text}</p>
      ${choices.length ? html`<ul>${choices.map(choiceRow)}</ul>` : nothing}
      ${
        suggestions.length
          ? html`<p>خدمات ممكن تسجّل لها كود كمان على البوابة (من نفس مجالك):</p>
              <ul>
                ${suggestions.map(
                  ({ name_ar, name_en, gpc }) =>
                    html`<li>
                      <span>${name_ar}${name_en ? ` (${name_en})` : nothing}${gpc ? html` · <bdi>${gpc}</bdi>` : nothing}</span>
                    </li>`,
                )}
              </ul>`
          : nothing
      }
    </div>
    ${
      registerUrl || suggestions.length
        ? html`<a class="button" href=${registerUrl || found?.register_url || REGISTER_PAGE} target="_blank" rel="noopener">سجّل كود جديد على البوابة</a>`
        : nothing
    }
  </section>`;
}

function choiceRow(choice: ItemCodeChoice): TemplateResult {
  const name = codeName(choice);
  const parent = choice.parent_name_ar || choice.parent_name_en;
  const choose = async ({ currentTarget }: MouseEvent) => {
    const button = currentTarget as HTMLButtonElement;
    button.disabled = true;
    const answer = await send('item-code-choose', { code: choice.code });
    button.disabled = false;
    if (!answer?.ok) announce(`تعذّر اختيار الكود (${errorText(answer)}).`, 'bad');
  };
  return html`<li>
    <span><bdi>${choice.code}</bdi>${name && ` – ${name}`}${parent ? ` · ${parent}` : nothing}</span>
    <button type="button" class="small" @click=${choose}>استخدم ده</button>
  </li>`;
}
