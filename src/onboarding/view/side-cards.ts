/*
 * Draws the two cards that stand beside the steps on wide windows, one with the film and its
 * chapters, one with what stays on the device. Each only frames parts built elsewhere and passes
 * them ids of its own, apart from those used on phones.
 */
import { howToLink } from '../../navigation/view/links';
import { cardHead } from '../../shared/view/card';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import type { Film } from './film';
import { trustList } from './lists';
import { DEMO_LINK } from './ways';
import type { WelcomeModel } from './welcome-model';

export function filmCard({ labels }: WelcomeModel, film: Film): TemplateResult {
  // The figure and the list must name the same id, video-desktop, because a press on a chapter
  // looks for the video inside that figure.
  return html`<section class="card film-card" aria-labelledby="film-title">
    ${film.figure('video-desktop')}
    <div class="card-body">
      <h2 id="film-title">كورفالين في 80 ثانية</h2>
      <p class="note">الخطوات الأربعة في فيديو قصير، بترجمة عربي.</p>
      ${film.chapters('chapters-desktop', 'video-desktop', labels)}
    </div>
  </section>`;
}

export function trustCard(model: WelcomeModel): TemplateResult {
  // The letter d picks the full-window text of each item; the phone sheet shows the same items
  // with m.
  return html`<section class="card trust-card" aria-labelledby="trust-title">
    ${cardHead({ title: html`${icon('shield')}<span id="trust-title">ما يبقى على جهازك</span>` })}
    <div class="card-body">
      ${trustList('trust-desktop', model, 'd')}
      <p class="server-knows">
        السيرفر بيعرف حسابك على <bdi>kavro</bdi> والأرقام الضريبية المربوطة، وبتوصله نسختك الاحتياطية مشفّرة.
      </p>
      <p class="row">${howToLink('التفاصيل كاملة')} ${DEMO_LINK}</p>
    </div>
  </section>`;
}
