/*
 * Builds the banner and the heading that the sample's pages share, with the wording and actions
 * supplied by each page.
 */
import { APP_PAGE } from '../../shared/own-pages';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import { inArabic } from '../demo-words';
import { companyName, SAMPLE_RIN } from '../sample-engine';

/** Says on every screen of the sample that nothing here is real. */
export function sampleBanner(label: string, text: string, exitId: string): TemplateResult {
  return html`<section class="sample-banner" data-tone="wait" aria-label=${label}>
    ${icon('info')}<p>${text}</p>
    <a id=${exitId} class="button" href=${APP_PAGE}>خروج من العينة</a>
  </section>`;
}

/**
 * The company and its number come from the constants that also fill the seeded rows, so the
 * heading agrees with the documents.
 */
export function sampleHead(title: string, actions: TemplateResult): TemplateResult {
  return html`<header class="sample-head">
    <span class="brand-mark">${icon('check')}</span>
    <div class="sample-title">
      <h1>${title}</h1>
      <p id="demo-company">${inArabic(companyName)} · <code>${SAMPLE_RIN}</code></p>
    </div>
    <div class="row">${actions}</div>
  </header>`;
}
