import { html, nothing } from '../../../shared/view/render';

/** Under a list that is too long to be painted whole: else nobody would know that there is more. */
export function partShown(shown: number, all: number) {
  return all > shown
    ? html`<p class="cx-hint">المعروض أول ${shown} من ${all}. استخدم البحث أو التصفية للوصول إلى الباقي.</p>`
    : nothing;
}
