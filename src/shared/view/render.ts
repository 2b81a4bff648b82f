import { nothing, render, type TemplateResult } from 'lit-html';

export { html, nothing, type TemplateResult } from 'lit-html';

/** What a view shows for its state; without a template its region of the page is hidden. */
export type Face = TemplateResult | typeof nothing | null | undefined;

/** Paints a region again: only what changed is touched, so focus, caret and scroll stay. */
export function show(region: HTMLElement, face: Face): void {
  const shown = face !== nothing && face != null;
  render(shown ? face : nothing, region);
  region.hidden = !shown;
}
