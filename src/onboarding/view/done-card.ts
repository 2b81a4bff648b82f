/*
 * Draws the closing card: links into the app and to the outside portal, the filled progress bars,
 * one chip for each text of doneChips, and a button against opening the page again. The card holds
 * no state; the button calls actions.stopOpening, and a model with noMore set hides it and fills
 * the note.
 */
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { doneChips } from '../step-texts';
import { LINKS } from '../welcome-links';
import { progressBars } from './steps';
import { appButton, outsideButton } from './ways';
import type { WelcomeActions, WelcomeModel } from './welcome-model';

/** Takes the place of the steps once nothing is open. */
export function doneCard({ view, labels, noMore }: WelcomeModel, actions: WelcomeActions): TemplateResult {
  // The count is fixed text while the bars follow view.count, so the two agree only when every
  // step is done. The status paragraph stays in place and only its text changes, which lets a
  // screen reader announce it.
  return html`<section class="card all-done done" data-next tabindex="-1" aria-label="خلصت التجهيز">
    <span class="done-badge" data-tone="ok">${icon('check')}</span>
    <h1>كل شيء جاهز، ابدأ التوقيع</h1>
    <p>
      الفلاشة متركّبة، والتطبيق متصل، وحسابك مربوط. افتح كورفالين واربط نظامك أو ارفع ملف، وفواتيرك هتظهر في الطابور.
    </p>
    <div class="row">
      ${appButton('افتح كورفالين', 'primary')} ${outsideButton(LINKS.portal, 'افتح بوابة الفاتورة الإلكترونية')}
    </div>
    <div class="done-count"><span>4 من 4 خلصت</span>${progressBars('done-bars', view, 'ok')}</div>
    <ul id="done-chips" class="row">
      ${doneChips(labels).map((text) => html`<li class="pill" data-tone="ok">${text}${icon('check')}</li>`)}
    </ul>
    <button type="button" id="no-more" class="quiet" ?hidden=${noMore} @click=${actions.stopOpening}>
      متفتحش الصفحة دي تاني
    </button>
    <p id="no-more-note" class="note" role="status">${
      noMore ? 'تمام، مش هنفتحها لوحدها تاني. تقدر ترجع لها من «كيف يعمل».' : ''
    }</p>
  </section>`;
}
