import { monthsOfPeriod } from '../../core-taxation/position/periods';
import { banner } from '../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { type FilingForm, filingId, filingStateOf } from '../../tax-engine/filings/filing-records';
import { enumerateMonths } from '../../tax-engine/periods';
import { NO_NUMBER } from '../companies';
import { doubtsIn, isOutOfReach, unreadMonths } from '../period/coverage';
import { rangeOf, vatPeriodOf } from '../period/periods';
import type { TabId } from '../tabs';
import { joinBegunBooks } from './companies/join-begun-books';
import { nameOf } from './company-name';
import { openComposer } from './composer/composer';
import { withKeys } from './parts/keys';
import { startPortalSync } from './sync/portal-sync';
import type { Work } from './work';

/** The tabs that add up the documents of the months on show. */
const SUMS: readonly TabId[] = ['overview', 'ledger', 'books'];

/** The period of the return that a tab makes. */
const RETURNS: Partial<Record<TabId, (work: Work) => string>> = {
  vat10: ({ periods, books }) => vatPeriodOf(periods, books.records),
  wht41: ({ periods }) => periods.whtQuarter,
  annual: ({ periods }) => periods.annualYear,
};

function monthsOnShow({ periods, books }: Work): string[] {
  const { fromYm, toYm, isAll } = rangeOf(periods.period, books.outline);
  const months = enumerateMonths(fromYm, toYm).map(({ key }) => key);
  const first = books.outline.months.findLast(({ ofPortal }) => ofPortal > 0)?.key ?? '';
  return isAll ? months.filter((month) => month >= first) : months;
}

/** What the figures of a tab lack or may count twice, with the button that settles it. */
interface Gap {
  id: string;
  text: unknown;
  button: string;
  settle(): unknown;
}

/** The same for all tabs; the first is to be settled first. */
export function gapsIn(work: Work, tab: TabId): TemplateResult | typeof nothing {
  const period = RETURNS[tab]?.(work);
  const months = period ? monthsOfPeriod(period) : SUMS.includes(tab) ? monthsOnShow(work) : [];
  if (!months.length) return nothing;
  const gaps = [begunBooks(work), unread(work, tab, months), doubts(work, tab, months)].filter(
    (gap) => gap !== null,
  );
  return html`${gaps.map(
    ({ id, text, button, settle }, index) =>
      html`<div id=${id}>${banner({
        ...{ tone: 'wait', text },
        actions: html`<button type="button" class=${index ? nothing : 'primary'} @click=${settle}>${button}</button>`,
      })}</div>`,
  )}`;
}

/** Who writes before he connects has no number yet, and the portal's documents then open books of their own. */
function begunBooks({ books: { company, companies }, openTab }: Work): Gap | null {
  const isBegun = companies.some(({ rin }) => rin === NO_NUMBER);
  if (!isBegun || companies.length < 2) return null;
  const id = 'acc-begun-books';
  if (company.rin === NO_NUMBER)
    return {
      id,
      text: 'الدفاتر دي اتكتبت قبل ما نعرف رقم شركتها الضريبي، فمش محسوبة مع أي شركة. ضمّها لدفاتر شركتها.',
      button: 'اختار شركتها ←',
      settle: () => openTab('cpa'),
    };
  // Of several companies nobody knows whose they are.
  if (companies.length > 2) return null;
  return {
    id,
    text: html`عندك دفاتر كتبتها قبل ما نعرف رقمك الضريبي، ومش محسوبة هنا. لو هي بتاعة <bdi>${nameOf(company)}</bdi> ضمّها.`,
    button: 'ضم الدفاتر دي هنا',
    settle: () => joinBegunBooks(company.rin),
  };
}

/** Figures over documents that were never fetched look like a period of nothing. */
function unread(work: Work, tab: TabId, months: readonly string[]): Gap | null {
  const { books } = work;
  const missing = unreadMonths(months, books);
  const [first, last] = [missing[0], missing.at(-1)];
  const isEmpty = !books.outline.months.some(({ key }) => months.includes(key));
  const isGone = missing.every((month) => isOutOfReach(month, books));
  if (isGone && isFiled(work, tab)) return null;
  // These offer to fetch an empty period themselves, which brings nothing that the portal keeps.
  if (!first || !last || (isEmpty && !isGone && (tab === 'overview' || tab === 'ledger'))) return null;
  const spoken = first === last ? first : `${first} ← ${last}`;
  const id = 'acc-unread';
  if (isGone)
    return {
      id,
      text: html`البوابة بتدّي آخر 1,000 إيصال بس، فإيصالات ${withKeys(spoken)} مش كلها هنا. لو لسه مكتبتش إجمالي الباقي، اكتبه من البوابة في مستند يدوي قبل ما تقدّم إقرارها.`,
      button: '+ مستند يدوي',
      settle: () => openComposer(work, { restOf: first }),
    };
  return {
    id,
    text: html`مستندات ${withKeys(spoken)} لم تُسحب كاملة من البوابة بعد نهاية الفترة، فقد تكون الأرقام هنا ناقصة.`,
    button: 'سحب هذه الفترة من البوابة ↻',
    settle: () => startPortalSync(first, last),
  };
}

function isFiled(work: Work, tab: TabId): boolean {
  const id = filingId(tab as FilingForm, RETURNS[tab]?.(work) ?? '');
  return filingStateOf(work.books.records.filings, id).filed === true;
}

function doubts(work: Work, tab: TabId, months: readonly string[]): Gap | null {
  const count = doubtsIn(months, work.books.outline, tab);
  // The ledger itself asks.
  if (!count || tab === 'ledger') return null;
  return {
    id: 'acc-doubts',
    text: `مستندات كتبتها بنفسك وشبهها وصل من البوابة: ${count}. محسوبة لحد ما تقول هي نفس مستندات البوابة ولا لأ.`,
    button: 'مراجعتها في الدفتر ←',
    settle: () => work.openTab('ledger'),
  };
}
