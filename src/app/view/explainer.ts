import { howToLink } from '../../navigation/view/links';
import { icon } from '../../shared/view/icon';
import { html, show } from '../../shared/view/render';

/** Leads whoever is new here to the how-to page. */
export function install(page: Document): boolean {
  const region = page.getElementById('explainer');
  if (!region) return false;
  show(region, html`<p class="row">${icon('help')}أول مرة هنا؟ ${howToLink()}</p>`);
  return true;
}
