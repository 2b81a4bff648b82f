import { ref } from 'lit-html/directives/ref.js';
import type { PortalHudState } from '../../runner/portal-hud';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { type HudDisplay, hudProgress } from '../hud-display';
import type { PanelPin } from './panel-pin';

export interface PanelFace {
  hud: PortalHudState;
  display: HudDisplay;
}

export interface PanelParts {
  pin: PanelPin;
  close(): void;
  openApp(): void;
}

/** The card stays in the page even while it shows nothing, so that screen readers tell what appears in it. */
export function panelTemplate(face: PanelFace | null, parts: PanelParts): TemplateResult {
  return html`<section
    class="panel"
    role="status"
    aria-atomic="false"
    aria-label="كورفالين"
    lang="ar"
    dir="rtl"
    tabindex="-1"
    data-tone=${face?.display.tone ?? nothing}
    ?hidden=${!face}
  >
    ${face ? content(face, parts) : nothing}
  </section>`;
}

function content({ hud, display }: PanelFace, parts: PanelParts): TemplateResult {
  const goesOn = display.tone === 'active' || display.tone === 'wait';
  return html`<header>
      <span class=${goesOn ? 'dot live' : 'dot'}></span>
      <strong>كورفالين</strong>
      <span class="pill">${display.title}</span>
      <button class="quiet small only-icon" aria-label="إخفاء" @click=${parts.close}>${icon('close')}</button>
    </header>
    <p class="message">${hud.text || display.title}</p>
    ${hud.phase === 'waiting_pin' ? pinBox(parts.pin) : nothing} ${progress(hud)}
    <footer>
      <span>متابعة التوقيع المباشر</span>
      <button class="small" @click=${parts.openApp}>فتح كورفالين</button>
    </footer>`;
}

function pinBox({ note, saving, bind, save }: PanelPin): TemplateResult {
  return html`<div class="pin">
    <label for="pin">رقم الفلاشة السري (اكتبه هنا مرة واحدة)</label>
    <input
      id="pin"
      type="password"
      placeholder="PIN (English)…"
      aria-describedby="note"
      ?disabled=${saving}
      ${ref(bind)}
    />
    <button class="primary" ?disabled=${saving} @click=${save}>
      ${saving ? 'جاري الحفظ…' : 'حفظ ومتابعة'}
    </button>
    <p id="note" class="note" data-tone=${note?.tone ?? nothing}>${note?.text ?? ''}</p>
  </div>`;
}

function progress(hud: PortalHudState): TemplateResult | typeof nothing {
  const filled = hudProgress(hud);
  if (filled === null) return nothing;
  return html`<div class="progress" aria-live="off">
    <progress max="100" .value=${filled} aria-label="الفواتير"></progress>
    <bdi dir="ltr">${hud.done} / ${hud.total}</bdi>
  </div>`;
}
