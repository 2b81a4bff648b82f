import { guard } from 'lit-html/directives/guard.js';
import type { TemplateResult } from '../../../shared/view/render';

/** So many fill every window. */
const FIRST = 100;

/**
 * Paints the beginning of a long list at once and the rest while the page has nothing else to do: thousands of
 * rows take a while to lay out. The key says which list it is; one that has changed stays as long as it was.
 */
export function longList(repaint: () => void) {
  let shown = { key: '', count: FIRST };
  return <T>(key: string, entries: readonly T[], paint: (part: readonly T[]) => TemplateResult): unknown => {
    if (shown.key !== key) shown = { key, count: FIRST };
    const now = shown;
    if (now.count < entries.length)
      requestIdleCallback(() => {
        if (shown !== now) return;
        shown = { key, count: 2 * now.count };
        repaint();
      });
    return guard([entries, now.count], () => paint(entries.slice(0, now.count)));
  };
}
