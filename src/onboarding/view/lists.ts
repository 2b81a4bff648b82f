import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { CAPS, trustItems } from '../product-points';
import type { WelcomeModel } from './welcome-model';

/** Phones get the short texts of some lists and the full ones of others. */
type Length = 'd' | 'm';

/** What stays on the owner's device. */
export function trustList(id: string, { labels, view }: WelcomeModel, length: Length): TemplateResult {
  return html`<ul id=${id} class="trust">
    ${trustItems(labels, view.pinSaved).map(
      (item) => html`<li>${icon(item.icon)}<div><h3>${item.title}</h3><p>${item[length]}</p></div></li>`,
    )}
  </ul>`;
}

/** What the owner can do once everything is set up. */
export function capabilities(id: string, length: Length): TemplateResult {
  return html`<ul id=${id} class="caps">
    ${CAPS.map(
      (cap) => html`<li>
        ${icon(cap.icon)}
        <div><h3>${cap.title}</h3><p>${cap[length]}</p></div>
      </li>`,
    )}
  </ul>`;
}
