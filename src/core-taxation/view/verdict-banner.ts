/*
 * Shows the verdict on the company's position with one button, whose action comes from the verdict
 * itself. The action is either 'sync', which starts a new reading, or a tab written as 'tab:' and
 * its name, which is opened and scrolled into view. The scrolling is shared with the tax cards.
 */
import { withKeys } from '../../accounting/view/parts/keys';
import type { Work } from '../../accounting/view/work';
import { pill } from '../../shared/view/pill';
import { html, type TemplateResult } from '../../shared/view/render';
import { computeExecutiveStatus } from '../position/verdict';
import { positionToday } from './position-of';
import { startSync } from './start-sync';
import { latestProgress } from './sync-progress';

/** Where the company stands, in one sentence, and the one button that helps. */
export function verdictBanner(work: Work): TemplateResult {
  const { sapAlertState } = work.books.records;
  const { tone, badgeAr, headlineAr, sublineAr, ctaLabelAr, ctaAction } = computeExecutiveStatus(
    positionToday(work.books.records),
    sapAlertState,
    new Date(),
  );
  // For 'tab:returns' the slice leaves 'returns', the name that openTab takes. Any action other
  // than 'sync' is cut this way, so a new kind needs its own branch before it.
  const help = () => {
    if (ctaAction === 'sync') return startSync(work);
    work.openTab('sap', ctaAction.slice('tab:'.length));
    return showTabs();
  };
  return html`<section id="acc-sap-verdict-banner" class="card acc-verdict" data-tone=${tone}>
    <div>
      <span id="acc-sap-verdict-badge">${pill(badgeAr, tone)}</span>
      <h3 id="acc-sap-verdict-title">${withKeys(headlineAr)}</h3>
      <p id="acc-sap-verdict-sub">${withKeys(sublineAr)}</p>
    </div>
    <button type="button" id="acc-sap-verdict-cta" class="primary" ?disabled=${ctaAction === 'sync' && latestProgress()?.running} @click=${help}>${ctaLabelAr}</button>
  </section>`;
}

/** Brings the lists into sight, which may lie below what was pressed. */
export function showTabs(): void {
  // With 'nearest' the page stays still when the lists are already in view; if the element is not
  // on the page, nothing happens.
  document.getElementById('acc-sap-subtabs')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}
