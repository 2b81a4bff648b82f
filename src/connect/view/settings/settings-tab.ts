/*
 * Puts the settings tab together from three parts that each keep their own state: tax defaults,
 * point of sale with rules, and the sharing card. They share one `paint`, which draws the whole
 * tab again, so a change in any of them needs no word to the others.
 */
import { html, show } from '../../../shared/view/render';
import { isCustomerLocal } from '../call';
import type { Panel } from '../panel';
import { createPosRules } from './pos-rules';
import { createSharingCard } from './sharing-card';
import { createTaxDefaults } from './tax-defaults';
import './settings.css';

/** Taxes and documents by default, the point of sale, rules for each system, and the company's key. */
export function createSettingsTab(): Panel {
  let region: HTMLElement | null = null;
  let isLocal = false;
  const paint = () => {
    // Does nothing before `install`. This also lets a part call `paint` while it is being created,
    // when `taxCard` and `sharing` do not exist yet.
    if (region) show(region, html`${taxCard()} ${sharing()}`);
  };
  const defaults = createTaxDefaults(paint);
  const posRules = createPosRules(paint);
  const sharing = createSharingCard(paint);

  const taxCard = () => html`<section id="cx-tax-receipt-card" class="card" aria-labelledby="cx-tax-title">
    <header class="card-head">
      <div class="card-title">
        <h3 id="cx-tax-title">
          الضرائب، الإيصال الإلكتروني وقواعد الربط<span class="pill" data-tone="ready">مصلحة الضرائب ETA</span>
        </h3>
        <p>الإعدادات الافتراضية المطبّقة تلقائياً على الفواتير والإيصالات الواردة من أنظمتك.</p>
      </div>
    </header>
    <div class="card-body settings-body">
      ${defaults.template(isLocal)} ${posRules.template()} ${defaults.codeSection()}
    </div>
  </section>`;

  return {
    install(given) {
      region = given;
    },
    async open() {
      // Shows what is known at once, before the requests.
      paint();
      // Set without a paint of its own; it shows with the next one, such as that of a successful
      // `posRules.load`. Both loads run again at each opening.
      isLocal = await isCustomerLocal();
      await Promise.all([defaults.load(), posRules.load()]);
    },
  };
}
