import { localArea, storageSet } from '../../shared/storage';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { KEY_LEFT_BEHIND, type LeftBehind } from '../records';

const NAMED = 8;

const HERE =
  'فواتير حسابك بقت على سيرفر كورفالين، ودي فضلت على الجهاز ده ومش هتتدخل. اكتبها من جديد في نظامك لو لسه محتاجها.';
const ON_SERVER =
  'فواتير حسابك بقت على الجهاز ده، ودي كانت لسه مستنية على سيرفر كورفالين ومش هتتدخل من هنا. اللي مش في الجدول ولا على البوابة منها اكتبه من جديد.';

/** Names the invoices that an account left in the one queue when it moved to the other. */
export function leftBehindNote(left: LeftBehind | undefined): TemplateResult | typeof nothing {
  if (!left?.numbers.length) return nothing;
  const { numbers } = left;
  const more = numbers.slice(NAMED);
  const close = () => storageSet(localArea(), { [KEY_LEFT_BEHIND]: { ...left, numbers: [] } });
  return html`<section id="left-behind" class="queue-note" aria-label="فواتير فضلت في مكانها القديم">
    <div class="queue-note-text">
      <h3>${left.isOnServer ? ON_SERVER : HERE}</h3>
      <ul>
        ${numbers.slice(0, NAMED).map((number) => html`<li><bdi>${number}</bdi></li>`)}
        ${
          more.length
            ? html`<li><details><summary>و${more.length} كمان</summary>${more.map((number) => html`<bdi>${number}</bdi> `)}</details></li>`
            : nothing
        }
      </ul>
    </div>
    <button type="button" @click=${close}>تمام</button>
  </section>`;
}
