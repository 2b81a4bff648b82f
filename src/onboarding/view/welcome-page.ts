import { CARD_ADVICE, CARD_BUTTON } from '../../backup/card';
import { howToLink, outsideLink } from '../../navigation/view/links';
import { APP_PAGE } from '../../shared/own-pages';
import { ACCOUNT_PAGES, LINKS, STORE_LINKS } from '../../shared/settings';
import { banner } from '../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { doneCard } from './done-card';
import type { Film } from './film';
import { capabilities } from './lists';
import { chaptersSheet, phoneRows, trustSheet } from './phone-sheets';
import { pinCard } from './pin-card';
import { checklist, INTRO, phoneSteps } from './setup-cards';
import { filmCard, trustCard } from './side-cards';
import { appButton, BRAND, DEMO_LINK } from './ways';
import type { WelcomeActions, WelcomeModel } from './welcome-model';

export const TOP_BAR = html`${BRAND}
  <nav class="top-actions ways" aria-label="روابط سريعة">
    <span class="wide">${DEMO_LINK}</span> ${howToLink('كيف يعمل')}
    <span class="wide">${outsideLink(ACCOUNT_PAGES.support, 'الدعم')}</span>
    ${appButton('افتح كورفالين ←', 'small')}
  </nav>`;

/**
 * A part with the class `setup` or `done` shows only while a step is open or once all are done, one
 * with `wide` or `narrow` only in that layout.
 */
export function welcomePage(model: WelcomeModel, film: Film, actions: WelcomeActions): TemplateResult {
  return html`
    ${INTRO} ${doneCard(model, actions)} ${phoneSteps(model, actions)}
    ${model.lacksCard ? SAVE_CARD : nothing}
    <div class="columns">
      <div class="work">${checklist(model, actions)} ${phoneRows(film)} ${AFTERWARDS}</div>
      <div class="rail wide">
        ${pinCard(model.view.steps[0]?.state === 'done')} ${filmCard(model, film)} ${trustCard(model)}
      </div>
    </div>
    ${chaptersSheet(model, film)} ${trustSheet(model)}`;
}

/** The backup view gives it to the owner. */
const SAVE_CARD = banner({
  tone: 'wait',
  icon: 'key',
  text: CARD_ADVICE,
  actions: html`<a class="button" href="${APP_PAGE}#backup">${CARD_BUTTON}</a>`,
});

const AFTERWARDS = html`<section class="after" aria-labelledby="caps-title">
  <h2 id="caps-title">ما يمكنك فعله بعد التجهيز</h2>
  <div class="card wide">${capabilities('caps-desktop', 'd')}</div>
  <div class="card narrow">${capabilities('caps-mobile', 'm')}</div>
</section>`;

export function footer(version: string): TemplateResult {
  return html`<nav aria-label="روابط قانونية">
      ${DEMO_LINK}
      <a href="?whatsnew=${version}">ما الجديد</a>
      ${outsideLink(STORE_LINKS.downloadsHub, 'التحميلات والمتاجر')} ${outsideLink(LINKS.privacy, 'الخصوصية')}
      ${outsideLink(ACCOUNT_PAGES.support, 'الدعم')}
    </nav>
    <p>كورفالين منتج مستقل من <bdi>kavro</bdi>، ومش تابع لمصلحة الضرائب المصرية.</p>`;
}
