import { demoLink, howToLink, privacyLink } from '../../../navigation/view/links';
import { ACCOUNT_PAGES } from '../../../shared/settings';
import { icon } from '../../../shared/view/icon';
import { html, type TemplateResult } from '../../../shared/view/render';

export const GOOGLE_LINK_URL = ACCOUNT_PAGES.signIn;

/** Offers the link; `ended` tells that the account server ended the last one. */
export function linkCard(ended: boolean): TemplateResult {
  return html`<div class="card gate sign-in">
    <header>
      <h2>اربط كورفالين بحسابك</h2>
      <p class="lead">سجّل دخول بحساب Google مرة واحدة. التوقيع نفسه بيفضل على جهازك وبفلاشتك.</p>
    </header>
    <p id="account-notice" class="note" data-tone="bad" role="status">${
      ended ? 'انتهى ربط الحساب. سجّل الدخول من جديد.' : ''
    }</p>
    <div class="gate-actions">
      <a id="account-google" class="button" href=${GOOGLE_LINK_URL} target="_blank" rel="noopener" aria-disabled="false">
        ${GOOGLE_MARK}تسجيل الدخول بجوجل
      </a>
      ${demoLink()}
    </div>
    <ul class="points">
      <li>
        <span class="point-icon">${icon('lock')}</span>
        <div><h3>مش بيتبعت للسيرفر</h3><p>الفلاشة والرقم السري.</p></div>
      </li>
    </ul>
    <footer class="row">${howToLink()}${privacyLink()}</footer>
  </div>`;
}

const GOOGLE_MARK = html`<svg viewBox="0 0 18 18" width="18" height="18" aria-hidden="true">
  <path fill="#4285f4" d="M17.64 9.2c0-.64-.06-1.25-.16-1.84H9v3.48h4.84a4.14 4.14 0 0 1-1.8 2.72v2.26h2.92a8.8 8.8 0 0 0 2.68-6.62z" />
  <path fill="#34a853" d="M9 18c2.43 0 4.47-.8 5.96-2.18l-2.92-2.26c-.8.54-1.84.86-3.04.86-2.34 0-4.32-1.58-5.03-3.7H.96v2.33A9 9 0 0 0 9 18z" />
  <path fill="#fbbc05" d="M3.97 10.72a5.4 5.4 0 0 1 0-3.44V4.95H.96a9 9 0 0 0 0 8.1z" />
  <path fill="#ea4335" d="M9 3.58c1.32 0 2.5.45 3.44 1.35l2.58-2.59A9 9 0 0 0 .96 4.95l3.01 2.33C4.68 5.16 6.66 3.58 9 3.58z" />
</svg>`;
