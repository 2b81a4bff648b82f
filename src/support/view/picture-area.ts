/*
 * Draws the picture field of the request form, either the buttons for getting a picture or the
 * card of the one attached. Both read the same attachment, which does the work and holds the
 * result. The hidden file input is drawn in either case, outside the two branches. Dropping and
 * pasting are handled by the dialog around the form, not here.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { Attachment } from './attachment';
import { fileInput, openFilePicker, pictureCard } from './picture-card';
import { canCapture } from './tab-frame';

/** Three equal ways to a picture; the picture takes their place, as it will be sent. */
export function pictureArea(attachment: Attachment, sending: boolean, refusal: string): TemplateResult {
  const { picture, working } = attachment;
  // A problem met here goes before the refusal passed in, so only one text is shown.
  const problem = attachment.problem || refusal;
  return html`<div class="field">
    <div class="sp-label"><span>صورة الشاشة</span><small>اختياري</small></div>
    ${picture ? pictureCard(attachment, 'fb', sending) : ways(attachment, sending || working)}
    ${fileInput('fb-file', attachment)}
    <p id="fb-working" class="note" role="status">${working ? 'بنجهّز الصورة…' : ''}</p>
    <p id="fb-img-error" class="note" data-tone="bad" role="alert" ?hidden=${!problem}>
      <span id="fb-img-error-text">${problem}</span>
    </p>
    ${
      canCapture()
        ? html`<p id="fb-blur-hint" class="note">
            جدول الفواتير وبيانات العملاء بيتغوّشوا تلقائي عند تصوير تبويب البوابة.
          </p>`
        : nothing
    }
  </div>`;
}

/**
 * `locked` covers the preparing of a picture as well as the sending, so a second one cannot be
 * started from these buttons meanwhile.
 */
function ways(attachment: Attachment, locked: boolean): TemplateResult {
  // The panel is looked up at the click, when it surely stands in the page. `captureTab` is handed
  // over bare, so it must not rely on `this`.
  const captures = html`<button
      type="button"
      id="fb-capture-self"
      ?disabled=${locked}
      @click=${() => attachment.captureThisPage(document.getElementById('fb-panel')!)}
    >${icon('device')}صوّر شاشة كورفالين</button>
    <button type="button" id="fb-capture" ?disabled=${locked} @click=${attachment.captureTab}>
      ${icon('invoice')}صوّر تبويب البوابة
    </button>`;
  // Without capture support the file button is the only one left.
  return html`<div id="fb-drop" class=${attachment.problem ? 'is-error' : nothing}>
      ${canCapture() ? captures : nothing}
      <button type="button" id="fb-pick" ?disabled=${locked} @click=${() => openFilePicker('fb-file')}>
        ${icon('upload')}ارفع صورة
      </button>
      <p id="fb-drop-note">أو اسحب صورة وسيبها هنا</p>
    </div>
    <p id="fb-img-hint" class="note" data-tone=${attachment.problem ? 'bad' : nothing}>
      لحد 5 ميجا · <bdi dir="ltr">PNG</bdi> أو <bdi dir="ltr">JPG</bdi> أو <bdi dir="ltr">WEBP</bdi> · بنصغّرها قبل ما تتبعت
    </p>`;
}
