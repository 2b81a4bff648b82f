import { monthsOfPeriod } from '../../../core-taxation/position/periods';
import { banner } from '../../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { isUnread } from '../../period/coverage';
import { startPortalSync } from '../sync/portal-sync';
import type { Work } from '../work';
import { withKeys } from './keys';

/** Figures over documents that were never fetched look like a return of nothing. */
export function unreadMonths(work: Work, period: string): TemplateResult | typeof nothing {
  if (!isUnread(period, work.books)) return nothing;
  const months = monthsOfPeriod(period);
  return html`<div id="acc-unread">${banner({
    tone: 'wait',
    text: html`مستندات ${withKeys(period)} لم تُسحب كاملة من البوابة بعد نهاية الفترة، فقد تكون الأرقام هنا ناقصة.`,
    actions: html`<button type="button" class="primary" @click=${() => startPortalSync(months[0]!, months.at(-1)!)}>سحب هذه الفترة من البوابة ↻</button>`,
  })}</div>`;
}
