import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { formatBytes } from '../capture/picture-file';
import type { Attachment } from './attachment';

/** The picture that goes along, as the form shows it; beside a reply it has no preview. */
export function pictureCard(
  { picture, remove }: Attachment,
  ids: 'fb' | 'fb-r',
  locked: boolean,
): TemplateResult | typeof nothing {
  if (!picture) return nothing;
  const { url, name, blob, w, h } = picture;
  return html`<div id="${ids}-attached" class="sp-picture">
    ${ids === 'fb' ? html`<img id="fb-preview" src=${url} alt="معاينة الصورة اللي هتتبعت" />` : nothing}
    <div class="sp-picture-facts">
      <strong id="${ids}-img-name"><bdi dir="ltr">${name}</bdi></strong>
      <small id="${ids}-img-meta">${formatBytes(blob.size)} · <bdi dir="ltr">${w}×${h}</bdi></small>
    </div>
    <button type="button" id="${ids}-img-remove" class="small" ?disabled=${locked} @click=${remove}>شيل</button>
  </div>`;
}

/** A hidden input for pictures, which the button beside it opens. */
export function fileInput(id: string, { takeFile }: Attachment): TemplateResult {
  const picked = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const file = input.files?.[0];
    // The same file can be picked again.
    input.value = '';
    if (file) void takeFile(file);
  };
  return html`<input id=${id} type="file" hidden accept="image/png,image/jpeg,image/webp" @change=${picked} />`;
}

export function openFilePicker(id: string): void {
  document.getElementById(id)?.click();
}
