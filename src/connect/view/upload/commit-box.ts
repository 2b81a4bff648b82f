import { counted, INVOICES } from '../../../shared/arabic-count';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { html, type TemplateResult } from '../../../shared/view/render';
import { reportStats } from '../../upload/mapping-view';
import type { UploadActions, UploadState } from './upload-state';

/** The step that adds the invoices; once it is done, the ways on from here. */
export function commitBox(
  { result, busy, error }: UploadState,
  { commit, reset, change }: UploadActions,
): TemplateResult {
  const { ready, needs, blocked } = reportStats(result?.summary);
  const added = ready + needs;
  const before = {
    title: 'هنضيف الفواتير الجاهزة للطابور',
    line: 'أي فاتورة فيها صف غلط مش هتتضاف وهنقولك ليه. تقدر تصلّح الملف وترفعه تاني، والمطابقة هتتفتكر.',
    go: busy ? 'جاري الإضافة…' : 'إضافة للطابور',
    back: 'رجوع للمطابقة',
  };
  const after = {
    title: added ? `اتضاف ${counted(added, INVOICES)} للطابور` : 'مفيش فواتير اتضافت',
    line: blocked
      ? `${counted(blocked, INVOICES)} مش هتتضاف لحد ما تصلح الملف وترفعه تاني.`
      : 'كل فواتير الملف اتعالجت.',
    go: 'فتح الطابور',
    back: 'رفع ملف تاني',
  };
  const { title, line, go, back } = result ? after : before;
  return html`<section class="card upload-commit" aria-labelledby="cx-commit-title">
    <div role="status">
      <h3 id="cx-commit-title">${title}</h3>
      <p id="cx-commit-line">${line}</p>
    </div>
    <div class="row">
      <button type="button" id="cx-commit-go" class="primary" ?disabled=${busy} @click=${keepingFocus(commit)}>${go}</button>
      <button
        type="button"
        id="cx-commit-back"
        ?disabled=${busy}
        @click=${() => (result ? reset() : change({ step: 2, error: '' }))}
      >${back}</button>
    </div>
    <progress aria-label="جاري الإضافة" ?hidden=${!busy}></progress>
    <p id="cx-rev-error" class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
  </section>`;
}
