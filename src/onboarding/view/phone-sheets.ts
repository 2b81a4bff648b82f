/*
 * Builds what phones get in place of the side cards: the film with buttons beneath it, and two
 * dialogs that those buttons open. The buttons and the dialogs are joined by nothing but their
 * ids, so both sheets must be on the page for the buttons of phoneRows to work. The film object is
 * passed in, so its chapter and opened figures are shared between the card and the sheet.
 */
import { HOW_TO_PAGE } from '../../shared/own-pages';
import { dialog, openDialog } from '../../shared/view/dialog';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { CHAPTERS } from '../video';
import type { Film } from './film';
import { trustList } from './lists';
import type { WelcomeModel } from './welcome-model';

/**
 * Both the dialog and the call that opens it read this constant; a literal on either side could
 * drift and leave the button without its sheet.
 */
const CHAPTERS_SHEET = 'sheet-chapters';
const TRUST_SHEET = 'sheet-trust';

/** What stands beside the steps on wide windows: on phones the film, and buttons that open the rest. */
export function phoneRows(film: Film): TemplateResult {
  // Shared by the button in the film card and the compact row below it, which lead to the same
  // sheet.
  const openChapters = () => openDialog(CHAPTERS_SHEET);
  return html`<div class="phone-rows narrow">
    <section class="card film-card setup" aria-label="فيديو كورفالين">
      ${film.figure('video-mobile')}
      <div class="card-body row">
        <div><h2>كورفالين في 80 ثانية</h2><p class="note">بترجمة عربي</p></div>
        <button type="button" id="chapters-open" class="small" @click=${openChapters}>
          ${icon('list')}<span id="chapters-open-label">مقاطع الخطوات · ${CHAPTERS.length}</span>
        </button>
      </div>
    </section>
    ${rowButton('chapters-open-compact', 'play', 'كورفالين في 80 ثانية', 'فيديو 1:20 · 4 مقاطع', openChapters, 'done')}
    ${rowButton('trust-open', 'shield', 'ما يبقى على جهازك', 'الرقم السري والمفتاح والتوقيع', () => openDialog(TRUST_SHEET))}
  </div>`;
}

function rowButton(
  id: string,
  name: 'play' | 'shield',
  title: string,
  text: string,
  open: () => void,
  when = '',
): TemplateResult {
  // The last part of the class ties a row to a phase of the page: the compact film row passes
  // done, while the trust row passes nothing and gets no such class.
  return html`<button type="button" id=${id} class="card row-button ${when}" @click=${open}>
    ${icon(name)}<span><strong>${title}</strong><small>${text}</small></span>${icon('chevron')}
  </button>`;
}

export function chaptersSheet({ labels }: WelcomeModel, film: Film): TemplateResult {
  // The list is given the sheet's own figure, so a chapter pressed here plays inside the dialog
  // and not in the card behind it.
  return dialog({
    id: CHAPTERS_SHEET,
    title: 'مقاطع الخطوات',
    body: html`<p class="note">فيديو 1:20 · و4 مقاطع للخطوات · بترجمة عربية</p>
      ${film.figure('video-sheet')} ${film.chapters('chapters-sheet', 'video-sheet', labels)}`,
  });
}

export function trustSheet(model: WelcomeModel): TemplateResult {
  return dialog({
    id: TRUST_SHEET,
    title: 'ما يبقى على جهازك',
    body: html`<p class="note">وإيه اللي سيرفر <bdi>kavro</bdi> بيعرفه</p>
      ${trustList('trust-sheet-list', model, 'm')}
      <section class="known">
        <h3>ما يعرفه الخادم</h3>
        <ul><li>حسابك على <bdi>kavro</bdi></li><li>الأرقام الضريبية المربوطة</li></ul>
      </section>`,
    actions: html`<a class="button" href=${HOW_TO_PAGE}>التفاصيل كاملة</a>`,
  });
}
