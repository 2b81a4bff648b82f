/*
 * Draws the form for a new request and the foot with its send button. Both read the draft held by
 * the request form: typing, choosing and leaving a field are passed to it, and the next render
 * shows what became of them. A failure appears in one place only, at its field, at the picture or
 * in the banner. The same validate() serves the texts under the fields and the state of the send
 * button.
 */
import { noteLine } from '../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { formatBytes } from '../capture/picture-file';
import { LIMITS, type RequestType, TYPE_WORD, TYPES, validate } from '../request/form';
import type { SystemInfo } from '../request/system-info';
import { length } from '../request/text';
import { describeError } from '../thread/outcome';
import { notice } from './notice';
import { pictureArea } from './picture-area';
import type { RequestForm } from './request-form';
import { SAFE } from './safe-line';

/**
 * Typed as a full record, so a new request type without a hint does not compile.
 */
const TYPE_HINT: Record<RequestType, string> = {
  request: 'عايز حاجة جديدة أو مساعدة في حاجة',
  problem: 'حاجة مش شغالة زي المتوقع',
  suggestion: 'فكرة تخلّي كورفالين أحسن',
};

/** A new request. What goes along by itself is listed, never folded. */
export function requestFormView(
  form: RequestForm,
  system: SystemInfo | null,
  submit: () => void,
): TemplateResult {
  const { sending, failure } = form.draft;
  // Failures of a field or of the picture are shown beside their control, so the banner leaves
  // them out.
  const isTold = failure && failure.kind !== 'field' && failure.kind !== 'image';
  // While sending, the controls are disabled and the form itself takes a tab stop, so the keyboard
  // still has a place in it. `novalidate` keeps the browser's own messages away, and preventing
  // the submit event keeps it from loading a page.
  return html`<form
    id="fb-form"
    class="dialog-body"
    novalidate
    aria-busy=${sending}
    tabindex=${sending ? 0 : nothing}
    @submit=${(event: Event) => {
      event.preventDefault();
      submit();
    }}
  >
    ${notice('fb-banner', isTold ? failure : null)}
    <div>
      ${typeSwitch(form)}
      <p id="fb-type-hint" class="note">${TYPE_HINT[form.draft.type]}</p>
    </div>
    ${textField(
      form,
      'title',
      'العنوان',
      html`<input
      id="fb-title-input"
      maxlength=${LIMITS.titleMax}
      placeholder="اكتب في سطر واحد"
      aria-describedby="fb-title-error"
      autofocus
      .value=${form.draft.title}
      ?disabled=${sending}
    />`,
    )}
    ${textField(
      form,
      'details',
      'التفاصيل',
      html`<textarea
      id="fb-details-input"
      rows="4"
      maxlength=${LIMITS.detailsMax}
      placeholder="حصل إيه؟ وكنت بتعمل إيه قبلها؟"
      aria-describedby="fb-details-error"
      .value=${form.draft.details}
      ?disabled=${sending}
    ></textarea>`,
    )}
    ${pictureArea(form.attachment, sending, failure?.kind === 'image' ? failure.text : '')}
    ${system ? systemBlock(system) : nothing}
  </form>`;
}

function typeSwitch(form: RequestForm): TemplateResult {
  const { type: chosen, sending } = form.draft;
  /** Right to left, the next type stands to the left. */
  const move = (event: KeyboardEvent) => {
    const step = { ArrowLeft: 1, ArrowRight: -1 }[event.key];
    // Other keys pass through untouched, and nothing can be changed during sending.
    if (!step || sending) return;
    event.preventDefault();
    // Wraps at both ends. With three types, index 2 plus 1 gives 3 % 3 = 0, the first; index 0
    // minus 1 gives -1, which at() reads as the last.
    const next = TYPES.at((TYPES.indexOf(chosen) + step) % TYPES.length)!;
    form.choose(next);
    // The focus goes along with the choice, as in any radio group.
    document.getElementById(`fb-seg-${next}`)?.focus();
  };
  // Only the chosen type is a tab stop; the arrow keys reach the others.
  return html`<div id="fb-seg" class="segments" role="radiogroup" aria-label="النوع" @keydown=${move}>
    ${TYPES.map(
      (type) => html`<button
        type="button"
        role="radio"
        id="fb-seg-${type}"
        data-type=${type}
        aria-checked=${type === chosen}
        tabindex=${type === chosen ? 0 : -1}
        ?disabled=${sending}
        @click=${() => form.choose(type)}
      >${TYPE_WORD[type]}</button>`,
    )}
  </div>`;
}

/** The control's texts reach the draft as they are typed. */
function textField(
  form: RequestForm,
  name: 'title' | 'details',
  label: string,
  control: TemplateResult,
): TemplateResult {
  const text = form.draft[name];
  const max = name === 'title' ? LIMITS.titleMax : LIMITS.detailsMax;
  // Both events bubble up from the control, which therefore needs no listeners of its own.
  // `change` comes when an edited field is left, and until the field counts as left fault() does
  // not call its text too short.
  return html`<div
    class="field"
    @input=${({ target }: Event) => form.write(name, (target as HTMLInputElement).value)}
    @change=${() => form.leave(name)}
  >
    <div class="sp-label">
      <label for="fb-${name}-input">${label}</label>
      <small><bdi dir="ltr" id="fb-${name}-count">${length(text)}/${max}</bdi></small>
    </div>
    ${control}${noteLine({ id: `fb-${name}-error`, text: fault(form, name), tone: 'bad' })}
  </div>`;
}

/** The server's objection, else what keeps a text that the owner has left from being sent. */
function fault({ draft }: RequestForm, name: 'title' | 'details'): string {
  const { failure, left } = draft;
  if (failure?.kind === 'field' && failure.field === name) return failure.text;
  // An empty field gets no complaint, though it may still keep the button disabled.
  const isWrong = draft[name] && left.includes(name) && validate(draft).errors[name];
  // The code is built from the field's name, so `details` gives DETAILS_TOO_SHORT, which
  // describeError() turns into words.
  return isWrong ? describeError({ ok: false, error: `${name.toUpperCase()}_TOO_SHORT` }).text : '';
}

function systemBlock({ ext, chrome, os, mail }: SystemInfo): TemplateResult {
  // An empty value keeps its row and shows a dash, so the list has the same rows each time.
  const rows = [
    ['ext', 'نسخة الإضافة', ext],
    ['chrome', 'كروم', chrome],
    ['os', 'نظام التشغيل', os],
    ['mail', 'إيميل الرد', mail],
  ] as const;
  return html`<section id="fb-sys">
    <h3>هيتبعت مع الطلب تلقائي</h3>
    <dl>
      ${rows.map(
        ([id, label, value]) =>
          html`<div><dt>${label}</dt><dd id="fb-sys-${id}"><bdi dir="ltr">${value || '—'}</bdi></dd></div>`,
      )}
    </dl>
  </section>`;
}

/** What stands below the form: how far it is, and the way out. */
export function requestFormFoot(form: RequestForm, close: () => void): TemplateResult {
  const { draft, attachment } = form;
  const { sending, failure } = draft;
  // Sending goes before any failure in the draft; only after an offline failure does the button
  // offer another try.
  const label = sending ? 'بيتبعت…' : failure?.kind === 'offline' ? 'جرّب تاني' : 'ابعت';
  // Empty unless a picture is on its way, so a request of text alone shows no progress bar.
  const size = sending && attachment.picture ? formatBytes(attachment.picture.blob.size) : '';
  // The button stands outside the form element and belongs to it through its `form` attribute.
  // While it is disabled, Enter in the title does not submit either. The bar has no value because
  // no share of the upload is known here.
  return html`${
    size
      ? html`<div id="fb-progress">
          <span id="fb-progress-label">بنرفع الصورة…</span><small id="fb-progress-size">${size}</small>
          <progress id="fb-bar" data-state="indeterminate" aria-label="رفع الصورة"></progress>
        </div>`
      : nothing
  }
    <button
      type="submit"
      form="fb-form"
      id="fb-send"
      class="primary"
      ?disabled=${sending || attachment.working || !validate(draft).ok}
    >${label}</button>
    <button type="button" id="fb-cancel" class="quiet" ?disabled=${sending} @click=${close}>إلغاء</button>
    ${SAFE}`;
}
