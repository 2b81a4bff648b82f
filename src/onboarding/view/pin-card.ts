import { cardHead } from '../../shared/view/card';
import { icon } from '../../shared/view/icon';
import { pill } from '../../shared/view/pill';
import { html, type TemplateResult } from '../../shared/view/render';
import { PIN_HOW } from '../step-texts';

const FLASH_MS = 1600;

/** Shows where the browser keeps the pin that puts the icon on its toolbar. */
export function pinCard(isPinned: boolean): TemplateResult {
  return html`<section id="pin-card" class="card setup wide" aria-labelledby="pin-title" tabindex="-1" ?hidden=${isPinned}>
    ${cardHead({ title: html`<span id="pin-title">ثبّت الأيقونة في كروم</span>`, state: pill('لسه', 'wait') })}
    <div class="card-body">
      ${BROWSER}
      <ol class="how">${PIN_HOW.map((text) => html`<li>${text}</li>`)}</ol>
      <p class="note">الكارت ده بيختفي لوحده أول ما الأيقونة تتثبّت.</p>
    </div>
  </section>`;
}

/** A drawing of the browser: its address bar with the extensions button, and that button's menu. */
const BROWSER = html`<div class="browser" aria-hidden="true">
  <div class="browser-bar"><span class="browser-address"></span><span class="browser-button">${icon('extension')}</span></div>
  <div class="browser-menu">
    <span class="brand-mark">${icon('check')}</span>كورفالين<span class="browser-pin">${icon('pin')}</span>
  </div>
</div>`;

/** Leads eye and screen reader to the card. */
export function pointOutPinCard(): void {
  const card = document.getElementById('pin-card');
  if (!card) return;
  card.scrollIntoView({ block: 'center' });
  card.focus({ preventScroll: true });
  card.dataset.flash = '1';
  setTimeout(() => {
    card.dataset.flash = '0';
  }, FLASH_MS);
}
