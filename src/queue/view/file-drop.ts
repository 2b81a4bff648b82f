import { open } from '../../navigation/view/router';
import { withEndings } from '../../shared/view/file-endings';
import { html, type TemplateResult } from '../../shared/view/render';
import './file-drop.css';

const TEXT =
  'اسحب وأفلت ملف المبيعات (.xlsx أو .csv) هنا مباشرة لإدخاله للطابور، أو انسخ فاتورة سابقة بضغطة واحدة.';

/** Takes a file of sales where the owner has no invoices yet, and leads to where it is looked over. */
export function fileDrop(): TemplateResult {
  const mark = (over: string) => (event: DragEvent) => {
    event.preventDefault();
    (event.currentTarget as HTMLElement).dataset.over = over;
  };
  const drop = (event: DragEvent) => {
    mark('0')(event);
    const [file] = event.dataTransfer?.files ?? [];
    if (file) upload(file);
  };
  return html`<div
    class="file-drop"
    data-over="0"
    @dragenter=${mark('1')}
    @dragover=${mark('1')}
    @dragleave=${mark('0')}
    @drop=${drop}
  >
    <p>${withEndings(TEXT)}</p>
    <button type="button" class="small" @click=${() => open('upload')}>اختيار ملف Excel</button>
  </div>`;
}

/** The upload's own field takes it, with all that it refuses. */
function upload(file: File): void {
  open('upload');
  const field = document.querySelector<HTMLInputElement>('#cx-file');
  if (!field) return;
  const files = new DataTransfer();
  files.items.add(file);
  field.files = files.files;
  field.dispatchEvent(new Event('change', { bubbles: true }));
}
