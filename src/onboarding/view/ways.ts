/*
 * Holds the links that several cards share: into the app, to the demo and out to other sites.
 * Links into the app replace the page, while outside ones open a tab and leave it standing.
 */
import { demoLink } from '../../navigation/view/links';
import { APP_PAGE } from '../../shared/own-pages';
import { withEndings } from '../../shared/view/file-endings';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';

export const BRAND = html`<a class="brand" href=${APP_PAGE}>
  <span class="brand-mark">${icon('check')}</span>
  <strong>كورفالين</strong>
  <span class="brand-line" lang="en">Quorvalen</span>
</a>`;

/**
 * One template can stand in several cards at once, because it describes the link and is not the
 * element itself.
 */
export const DEMO_LINK = demoLink('جرّب بعينة');

export function appButton(text: string, look = ''): TemplateResult {
  return html`<a class="button ${look}" href=${APP_PAGE}>${text}</a>`;
}

/** Leads out of the extension, into a tab of its own. */
export function outsideButton(address: string, text: string, look = ''): TemplateResult {
  return html`<a class="button ${look}" href=${address} target="_blank" rel="noopener noreferrer"><span>${withEndings(text)}</span></a>`;
}
