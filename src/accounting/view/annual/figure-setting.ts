import { TYPED_FIGURE_FROM_0, typedFigure, withoutThousands } from '../../../shared/typed-figure';
import { field } from '../../../shared/view/field';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Work } from '../work';

interface FigureSetting {
  id: string;
  label(): string;
  shown(): number;
  store(typed: number): Promise<boolean>;
}

const FIGURE = new RegExp(`^(${TYPED_FIGURE_FROM_0})?$`);

/** A figure that the tax rests on: one that can't be read is not guessed, and the last one holds. */
export function figureSetting(work: Work, { id, label, shown, store }: FigureSetting): () => TemplateResult {
  const noteId = `${id}-fault`;
  let isUnclear = false;
  const take = async ({ currentTarget }: Event) => {
    const control = currentTarget as HTMLInputElement;
    const typed = withoutThousands(control.value).trim();
    isUnclear = !FIGURE.test(typed);
    if (isUnclear) work.repaint();
    else if (await store(typed ? typedFigure(typed) : 0)) control.value = String(shown());
  };
  return () =>
    field({
      id,
      label: label(),
      control: html`<input
        id=${id}
        dir="ltr"
        inputmode="decimal"
        autocomplete="off"
        aria-invalid=${isUnclear}
        aria-describedby=${noteId}
        .value=${String(shown())}
        @change=${take}
      />`,
      note: {
        id: noteId,
        text: isUnclear ? `اكتب رقماً مثل 1250.50 بدون فواصل. الحساب مستمر بآخر قيمة: ${shown()}.` : '',
        tone: 'bad',
      },
    });
}
