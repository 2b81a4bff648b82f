/*
 * Draws the company's taxes as buttons, those still running first and the ended ones in a section
 * of their own below. Pressing a card stores its group in the shared filters and opens the tab of
 * returns, which reads the group from there. A card that claims nothing is open is only shown as
 * such when the snapshot is sure enough. Without cards nothing is drawn, not even the heading.
 */
import { withKeys } from '../../accounting/view/parts/keys';
import { money } from '../../accounting/view/parts/money';
import type { Work } from '../../accounting/view/work';
import { ltr } from '../../shared/view/ltr';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { SapCategoryCard } from '../position/category-cards';
import { isSure } from '../position/doubts';
import type { SapSnapshot } from '../position/snapshot';
import { filters } from './filters';
import { cardsOf } from './position-of';
import { showTabs } from './verdict-banner';

/** A card for each of the company's taxes; it leads to that tax's returns. */
export function taxCards(work: Work, snapshot: SapSnapshot) {
  const cards = cardsOf(snapshot);
  if (cards.length === 0) return nothing;
  // The filter is set before the tab opens, so that the list drawn then already finds the new
  // group; scrolling comes last, once the tab has been asked for.
  const open = (group: string) => {
    filters.group = group;
    work.openTab('sap', 'returns');
    showTabs();
  };
  // Worked out once for the whole snapshot, so every running card is judged by the same moment.
  const isSettled = isSure(snapshot, new Date());
  const ended = cards.filter(({ isEnded }) => isEnded);
  return html`<section id="acc-sap-portfolio-wrap">
    <div class="acc-sec">
      <h3>الأوعية الضريبية السارية على ملفك</h3>
      <small>اضغط على أي وعاء ضريبي لعرض سجل إقراراته بالأرقام مباشرة</small>
    </div>
    <div id="acc-sap-active-cards" class="acc-taxes">${cards
      .filter(({ isEnded }) => !isEnded)
      .map((card) => activeCard(card, isSettled, open))}</div>
    ${
      ended.length > 0
        ? html`<div id="acc-sap-ended-wrap">
          <div class="acc-sec"><h3>أوعية ضريبية مُنتهية ومُقفَلة (لا تتطلب إقرارات جديدة)</h3></div>
          <div id="acc-sap-ended-cards" class="acc-taxes">${ended.map((card) => endedCard(card, open))}</div>
        </div>`
        : nothing
    }
  </section>`;
}

/**
 * What a card does when pressed; it gets the group rather than the whole card.
 */
type Open = (group: string) => void;

function activeCard(card: SapCategoryCard, isSettled: boolean, open: Open): TemplateResult {
  const { group, titleAr, subtitleAr, filedCount, latestPeriodLabelAr } = card;
  // Nothing open was found, which says little where not all was read.
  const isUnsure = card.statusTone === 'ok' && !isSettled;
  // Only good news is toned down: 'ok' on an unsure snapshot turns into 'wait' with the advice to
  // update, while a card with any other tone keeps its own tone and badge, since what was found
  // open stays true.
  const [statusTone, statusBadgeAr] = isUnsure
    ? (['wait', 'ساري — حدّث للتأكد'] as const)
    : [card.statusTone, card.statusBadgeAr];
  return html`<button type="button" class="acc-tax" data-tone=${statusTone} @click=${() => open(group)}>
    <span class="acc-tax-head"><strong dir="auto">${titleAr}</strong>${pill(statusBadgeAr, statusTone)}</span>
    <small>${subtitleAr}</small>
    <span class="acc-tax-figure">${figureOf(card)}</span>
    <span class="acc-tax-foot">
      <small>مغلق: ${filedCount}${latestPeriodLabelAr ? ` · آخر فترة: ${latestPeriodLabelAr}` : nothing}</small>
      <span>عرض السجل ←</span>
    </span>
  </button>`;
}

/**
 * The main figure of a running card: the headline amount if there is one, otherwise the number of
 * filed returns with the dates they span.
 */
function figureOf({
  headlineMetricLabel,
  headlineMetricValue,
  secondaryNote,
  filedCount,
  dateRangeAr,
}: SapCategoryCard): TemplateResult {
  // Compared with null rather than tested for truth, so that a headline amount of 0 is still shown
  // as an amount.
  if (headlineMetricLabel && headlineMetricValue !== null)
    return html`<small>${withKeys(headlineMetricLabel)}</small>${money(headlineMetricValue)}<small>${secondaryNote}</small>`;
  return html`<small>الإقرارات المقدَّمة والمغلقة</small><span class="money">${filedCount}</span><small>${withKeys(dateRangeAr)}</small>`;
}

/**
 * Takes no account of whether the snapshot is sure, and leaves out the end date when none is
 * known.
 */
function endedCard({ group, titleAr, endDate, filedCount }: SapCategoryCard, open: Open): TemplateResult {
  return html`<button type="button" class="acc-tax is-ended" @click=${() => open(group)}>
    <span class="acc-tax-head"><strong dir="auto">${titleAr}</strong>${pill('مُنتهي ✓', 'muted')}</span>
    <small>مُنتهي${endDate ? html` في ${ltr(endDate)}` : nothing} · فترات سابقة مغلقة: ${filedCount}</small>
  </button>`;
}
