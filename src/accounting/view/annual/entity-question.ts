import { banner } from '../../../shared/view/banner';
import { html, nothing } from '../../../shared/view/render';
import { changeSettings } from '../settings/change-settings';
import type { Work } from '../work';

const KINDS = [
  ['corp_106', 'شركة'],
  ['natural_101', 'فرد أو منشأة فردية'],
] as const;

/** Persons and companies pay at other rates: what nobody has said is asked before it is taken for granted. */
export function entityQuestion(work: Work) {
  if (!work.books.records.prefs.isEntityAssumed) return nothing;
  const answer = (entityType: string) => () => changeSettings(work, { entityType }, { isKept: true });
  return html`<div id="acc-annual-kind">${banner({
    tone: 'wait',
    icon: 'info',
    title: 'الملف الضريبي ده لشركة ولا لفرد؟',
    text: 'الضريبة محسوبة دلوقتي على إنه شركة (22.5%)، وشرائح الفرد غيرها.',
    actions: html`${KINDS.map(
      ([entityType, name]) => html`<button type="button" @click=${answer(entityType)}>${name}</button>`,
    )}`,
  })}</div>`;
}
