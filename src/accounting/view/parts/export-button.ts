import { downloadBlob } from '../../../shared/view/download';
import { keepFocus } from '../../../shared/view/keep-focus';
import { html, type TemplateResult } from '../../../shared/view/render';
import { announce } from '../../../shared/view/status-line';
import type { BookFile } from '../../figures/book-file';

const TYPES: Record<string, string> = {
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  zip: 'application/zip',
  csv: 'text/csv;charset=utf-8',
};

interface ExportButton<F extends BookFile> {
  id: string;
  text: unknown;
  /** What the file is, such as `.xlsx`. */
  kind?: string;
  /** By default the quiet one of a tab's tools. */
  look?: 'quiet' | 'primary' | '';
  file(): Promise<F>;
  /** Only after the browser took the file. */
  saved?(file: F): void;
}

/** Makes its file when it is pressed. A file that could not be made or offered is told as such. */
export function exportButton<F extends BookFile>(given: ExportButton<F>): TemplateResult {
  const { id, text, kind, look = 'quiet', file, saved } = given;
  const save = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement;
    button.disabled = true;
    const made = await file().catch(() => null);
    button.disabled = false;
    keepFocus(button);
    if (made && downloadBlob(made.name, made.content, TYPES[made.name.split('.').at(-1)!])) saved?.(made);
    else announce('تعذّر إنشاء الملف، ولم يُحفظ شيء. أعد المحاولة.', 'bad');
  };
  return html`<button type="button" id=${id} class=${look} @click=${save}>
    <span>${text}${kind ? html` <bdi dir="ltr">(${kind})</bdi>` : ''}</span>
  </button>`;
}
