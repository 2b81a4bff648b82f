import { numberKind } from '../../../exports/reports/form41';
import { digitsOf } from '../../../shared/typed-figure';
import { html, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import type { Form41Entry } from '../../figures/form41';
import type { Work } from '../work';

/** The portal refuses whom it has no number of; here the owner gives it. */
export function numberField(work: Work, { entryId, name, number }: Form41Entry): TemplateResult {
  const store = async ({ currentTarget }: Event) => {
    const typed = digitsOf((currentTarget as HTMLInputElement).value);
    const kind = numberKind(typed);
    if (typed && !kind)
      return announce(`«${name}»: الرقم الضريبي 9 أرقام والقومي 14، والمكتوب ${typed.length}.`, 'bad');
    const isStored = await work.change(
      'whtOverrides',
      (stored) => {
        const { rin: _, nationalId: __, ...others } = stored?.[entryId] ?? {};
        return { ...stored, [entryId]: kind ? { ...others, [kind]: typed } : others };
      },
      'استكمال رقم مورد في نموذج 41',
    );
    if (!isStored) announce(NOT_STORED, 'bad');
  };
  return html`<input
    class="acc-number"
    dir="ltr"
    inputmode="numeric"
    autocomplete="off"
    aria-label="الرقم الضريبي (9 أرقام) أو القومي (14 رقماً): ${name}"
    placeholder="9 أو 14 رقماً"
    .value=${number}
    @change=${store}
  />`;
}
