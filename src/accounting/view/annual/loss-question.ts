import { banner } from '../../../shared/view/banner';
import { html, nothing } from '../../../shared/view/render';
import { money } from '../parts/money';
import { changeSettings } from '../settings/change-settings';
import type { Work } from '../work';

/** Older versions took a loss off every year: which one it belongs to only its owner knows. */
export function lossQuestion(work: Work) {
  const { priorLoss } = work.books.records.prefs;
  if (!(priorLoss > 0)) return nothing;
  const year = work.periods.annualYear;
  const answer = () =>
    changeSettings(work, ({ priorLoss: loss, carriedLosses }) =>
      loss ? { priorLoss: 0, carriedLosses: { ...carriedLosses, [year]: loss } } : {},
    );
  return html`<div id="acc-annual-loss-year">${banner({
    tone: 'wait',
    icon: 'info',
    title: html`الخسائر المرحّلة ${money(priorLoss)} تتخصم من إقرار سنة كام؟`,
    text: 'كانت بتتخصم من كل السنين، ودلوقتي مش مخصومة من أي سنة. اختار السنة المالية بتاعتها، وبعدين أكّد.',
    actions: html`<button type="button" @click=${answer}>اخصمها من إقرار ${year}</button>`,
  })}</div>`;
}
