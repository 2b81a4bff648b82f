/*
 * Turns a face, the panel's state as plain data, into the markup of the card. No state is kept
 * here: status-panel builds a new face on each change and renders the template again into the same
 * root. Clicks go back through the actions or through the PIN box's own callbacks.
 */
import { ref } from 'lit-html/directives/ref.js';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { PortalHudState } from '../../submissions/portal-hud';
import { hudProgress } from '../hud-display';
import type { PressDisplay } from '../press';
import type { PanelPin } from './panel-pin';

export interface PanelFace extends PressDisplay {
  /** Present while a run asks for the PIN. */
  pin?: PanelPin;
  /** The run whose progress shows. */
  run?: PortalHudState;
}

export interface PanelActions {
  close(): void;
  openApp(): void;
  reload(): void;
}

/** The card stays in the page even while it shows nothing, so that screen readers tell what appears in it. */
export function panelTemplate(face: PanelFace | null, actions: PanelActions): TemplateResult {
  // `tabindex="-1"` lets status-panel focus the section by script while the Tab key passes it by.
  // `nothing` drops the tone attribute when there is no face.
  return html`<section
    class="panel"
    role="status"
    aria-atomic="false"
    aria-label="كورفالين"
    lang="ar"
    dir="rtl"
    tabindex="-1"
    data-tone=${face?.tone ?? nothing}
    ?hidden=${!face}
  >
    ${face ? content(face, actions) : nothing}
  </section>`;
}

/**
 * A run without a text of its own arrives with its title as message; the comparison keeps that
 * from standing there twice.
 */
function content({ title, tone, message, remedy, pin, run }: PanelFace, actions: PanelActions) {
  const goesOn = tone === 'active' || tone === 'wait';
  // The footer has one button in every case: `reload` swaps it for the reload button, any other
  // remedy only makes the open button primary.
  return html`<header>
      <span class=${goesOn ? 'dot live' : 'dot'}></span>
      <strong>كورفالين</strong>
      <span class="pill">${title}</span>
      <button class="quiet small only-icon" aria-label="إخفاء" @click=${actions.close}>${icon('close')}</button>
    </header>
    ${message === title ? nothing : html`<p class="message">${message}</p>`}
    ${pin ? pinBox(pin) : nothing} ${run ? progress(run) : nothing}
    <footer>
      <span>متابعة التوقيع المباشر</span>
      ${
        remedy === 'reload'
          ? html`<button class="small primary" @click=${actions.reload}>إعادة تحميل الصفحة</button>`
          : html`<button class=${remedy ? 'small primary' : 'small'} @click=${actions.openApp}>فتح كورفالين</button>`
      }
    </footer>`;
}

/**
 * The field's value is not bound, so drawing again leaves what is typed alone; `bind` gets the
 * element itself. The note stays even when empty, since `aria-describedby` points at it.
 */
function pinBox({ note, saving, bind, onSave }: PanelPin): TemplateResult {
  return html`<div class="pin">
    <label for="pin">الرقم السري للفلاشة (اكتبه هنا مرة واحدة)</label>
    <input
      id="pin"
      type="password"
      placeholder="PIN (English)…"
      aria-describedby="note"
      ?disabled=${saving}
      ${ref(bind)}
    />
    <button class="primary" ?disabled=${saving} @click=${onSave}>
      ${saving ? 'جاري الحفظ…' : 'حفظ ومتابعة'}
    </button>
    <p id="note" class="note" data-tone=${note?.tone ?? nothing}>${note?.text ?? ''}</p>
  </div>`;
}

/**
 * With 3 of 10 done the text reads "3 / 10"; `bdi` keeps that order inside the right-to-left card.
 */
function progress(run: PortalHudState): TemplateResult | typeof nothing {
  const filled = hudProgress(run);
  if (filled === null) return nothing;
  return html`<div class="progress" aria-live="off">
    <progress max="100" .value=${filled} aria-label="الفواتير"></progress>
    <bdi dir="ltr">${run.done} / ${run.total}</bdi>
  </div>`;
}
