/*
 * Renders the page footer once, with its buttons, its links and a note on where signing happens;
 * it follows no stored record, so it isn't painted again.
 */
import { demoLink, howToLink, outsideLink } from '../../navigation/view/links';
import { open } from '../../navigation/view/router';
import { STORE_LINKS } from '../../shared/settings';
import { html, show } from '../../shared/view/render';
import { openWhatsNew } from './cockpit/whats-new';
import './footer.css';

export function install(page: Document): boolean {
  const region = page.getElementById('page-footer');
  if (!region) return false;
  // The arrow around open() keeps the click event from reaching it as an argument. openWhatsNew
  // takes none, so it is bound directly.
  show(
    region,
    html`<nav aria-label="روابط">
        <button type="button" id="cx-open-top" @click=${() => open()}>ربط الأنظمة</button>
        <button type="button" id="qvn-whatsnew-btn" @click=${openWhatsNew}>ما الجديد (What's New)</button>
        ${demoLink('جرّب بعينة')} ${howToLink('كيف يعمل كورفالين؟')} ${outsideLink(STORE_LINKS.downloadsHub, 'تنزيل كورفالين')}
        ${outsideLink(STORE_LINKS.chromeWebStore, 'Chrome Web Store')} ${outsideLink(STORE_LINKS.googlePlay, 'Google Play')}
      </nav>
      <p>
        التوقيع بيتم على جهازك بالفلاشة. الفلاشة والرقم السري مبيوصلوش للسيرفر — والدفاتر المحاسبية محفوظة على جهازك،
        ونسختها الاحتياطية مشفّرة.
      </p>`,
  );
  return true;
}
