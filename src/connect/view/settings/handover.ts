/*
 * Offers two actions for the end of an accountant's work: exporting the handover bundle as text,
 * and deleting the company's data on the server after a second press. The state lives in the
 * closure of `createHandover`, and the function it returns draws that state each time the owner's
 * card is painted. The export shows its result in its own block, while the deletion reports
 * through `tell`.
 */
import { faultText } from '../../../shared/not-on-phone';
import type { Tone } from '../../../shared/tone';
import { html, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';

/** For the day on which another accountant takes over: what the server holds of the company, and its end. */
export function createHandover(
  paint: () => void,
  tell: (text: string, tone: Tone) => void,
): () => TemplateResult {
  // Holds either the bundle as indented JSON or the sentence that tells why there is none; both
  // appear in the same block, which stays hidden while this is empty.
  let output = '';
  // True while the question before the deletion is open.
  let asks = false;
  const ask = (now: boolean) => {
    asks = now;
    paint();
  };

  async function exportBundle(): Promise<void> {
    const answer = await send('local-handover-export');
    output = answer?.ok
      ? JSON.stringify(answer.bundle, null, 2)
      : faultText(answer, `تعذّر تصدير حزمة التسليم: ${answer?.error ?? ''}`);
    paint();
  }
  async function purge(): Promise<void> {
    const answer = await send('local-purge-server');
    // Closes the question whether the deletion worked or not, so another try has to be confirmed
    // again. There is no `paint` here: `tell` has to repaint, as the one from the sharing card
    // does.
    asks = false;
    if (answer?.ok) tell('تم حذف بيانات الشركة المشفرة من السيرفر ✓', 'ok');
    else tell(faultText(answer, `تعذّر الحذف: ${answer?.error ?? ''}`), 'bad');
  }

  // The delete button just opens or closes the question; the request is sent from cx-purge-yes
  // alone.
  return () => html`<details class="settings-fold">
    <summary>خيارات متقدمة (تسليم الشركة وحذف السحابة)</summary>
    <p>استخدم هذه الخيارات فقط عند تسليم الحساب لمحاسب جديد أو مسح النسخ المشفّرة من السيرفر.</p>
    <div class="row">
      <button type="button" id="cx-handover-btn" @click=${exportBundle}>تصدير حزمة التسليم</button>
      <button type="button" id="cx-purge-btn" class="danger" aria-expanded=${asks} @click=${() => ask(!asks)}>
        حذف بيانات السيرفر
      </button>
    </div>
    <div id="cx-purge-confirm" class="api-confirm" role="alert" ?hidden=${!asks}>
      <p>متأكد تحذف بيانات الشركة المشفرة من السيرفر؟ الجهاز ده يقدر يعيد الرفع لاحقاً.</p>
      <div class="row">
        <button type="button" id="cx-purge-yes" class="danger" @click=${purge}>تأكيد الحذف</button>
        <button type="button" id="cx-purge-no" @click=${() => ask(false)}>إلغاء</button>
      </div>
    </div>
    <pre id="cx-handover-out" dir="auto" tabindex="0" ?hidden=${!output}>${output}</pre>
  </details>`;
}
