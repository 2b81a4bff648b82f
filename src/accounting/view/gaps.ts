import { monthsOfPeriod } from '../../core-taxation/position/periods';
import { banner } from '../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { enumerateMonths } from '../../tax-engine/periods';
import { doubtsIn, unreadMonths } from '../period/coverage';
import { rangeOf, vatPeriodOf } from '../period/periods';
import type { TabId } from '../tabs';
import { withKeys } from './parts/keys';
import { startPortalSync } from './sync/portal-sync';
import type { Work } from './work';

/** The months whose documents a tab adds up. */
const MONTHS: Partial<Record<TabId, (work: Work) => string[]>> = {
  overview: monthsOnShow,
  ledger: monthsOnShow,
  books: monthsOnShow,
  vat10: ({ periods, books }) => monthsOfPeriod(vatPeriodOf(periods, books.records)),
  wht41: ({ periods }) => monthsOfPeriod(periods.whtQuarter),
  annual: ({ periods }) => monthsOfPeriod(periods.annualYear),
};

function monthsOnShow({ periods, books }: Work): string[] {
  const { fromYm, toYm, isAll } = rangeOf(periods.period, books.outline);
  const months = enumerateMonths(fromYm, toYm).map(({ key }) => key);
  const first = books.outline.months.findLast(({ ofPortal }) => ofPortal > 0)?.key ?? '';
  return isAll ? months.filter((month) => month >= first) : months;
}

/** What the figures of a tab lack or may count twice, the same for all tabs, each with the button that settles it. */
export function gapsIn(work: Work, tab: TabId): TemplateResult | typeof nothing {
  const months = MONTHS[tab]?.(work) ?? [];
  return months.length ? html`${unread(work, tab, months)}${doubts(work, tab, months)}` : nothing;
}

/** Figures over documents that were never fetched look like a period of nothing. */
function unread({ books }: Work, tab: TabId, months: readonly string[]): TemplateResult | typeof nothing {
  const missing = unreadMonths(months, books);
  const [first, last] = [missing[0], missing.at(-1)];
  const isEmpty = !books.outline.months.some(({ key }) => months.includes(key));
  // These offer to fetch an empty period themselves.
  if (!first || !last || (isEmpty && (tab === 'overview' || tab === 'ledger'))) return nothing;
  const spoken = first === last ? first : `${first} ← ${last}`;
  return html`<div id="acc-unread">${banner({
    tone: 'wait',
    text: html`مستندات ${withKeys(spoken)} لم تُسحب كاملة من البوابة بعد نهاية الفترة، فقد تكون الأرقام هنا ناقصة.`,
    actions: html`<button type="button" class="primary" @click=${() => startPortalSync(first, last)}>سحب هذه الفترة من البوابة ↻</button>`,
  })}</div>`;
}

function doubts(work: Work, tab: TabId, months: readonly string[]): TemplateResult | typeof nothing {
  const count = doubtsIn(months, work.books.outline);
  // The ledger itself asks.
  if (!count || tab === 'ledger') return nothing;
  return html`<div id="acc-doubts">${banner({
    tone: 'wait',
    text: `مستندات كتبتها بنفسك وشبهها وصل من البوابة: ${count}. الاتنين محسوبين هنا لحد ما تقول هما نفس المستند ولا لأ.`,
    actions: html`<button type="button" class="primary" @click=${() => work.openTab('ledger')}>مراجعتها في الدفتر ←</button>`,
  })}</div>`;
}
