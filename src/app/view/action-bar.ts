import { TAX_PORTAL } from '../../shared/settings';
import { follow } from '../../shared/view/follow';
import { html, show } from '../../shared/view/render';
import './action-bar.css';

/** On a phone the way to the portal stays in reach of the thumb. */
export function install(page: Document): boolean {
  const region = page.getElementById('action-bar');
  if (!region) return false;
  follow(['quorvalen_halted'], ({ quorvalen_halted: halt }) =>
    show(
      region,
      html`<a class="button" href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح بوابة الفاتورة الإلكترونية</a>
        <p id="action-note">${halt ? 'التوقيع متوقف لحد ما تعيد التفعيل.' : 'التوقيع بيتم بالفلاشة على جهازك.'}</p>`,
    ),
  );
  return true;
}
