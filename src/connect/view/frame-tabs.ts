/*
 * Draws the row of tabs and moves the focus within it. A click goes through `enter`, and the
 * selected tab changes when the frame paints again with a new `current`; the arrow keys move the
 * focus alone and select nothing.
 */
import type { ConnectTab } from '../../navigation/routes';
import { enter } from '../../navigation/view/router';
import { html, nothing, type TemplateResult } from '../../shared/view/render';

/** The words that a narrow screen drops stand apart. */
const TABS: readonly [ConnectTab, text: string, more?: string][] = [
  ['systems', 'الأنظمة'],
  ['upload', 'رفع ملف', ' Excel'],
  ['codes', 'أكواد الأصناف'],
  ['api', 'API', ' و Webhook'],
  ['settings', 'الإعدادات والضرائب'],
];

/** The five tabs; the arrow keys go from one to the next, Enter opens it. */
export function frameTabs(
  current: ConnectTab,
  counts: Partial<Record<ConnectTab, number>>,
  hidden: boolean,
): TemplateResult {
  // The selected tab alone has tabindex 0, so the Tab key stops once in the row and the arrows do
  // the rest. While a flow hides the row, no tab counts as selected.
  return html`<div id="cx-tabs" role="tablist" aria-label="ربط الأنظمة" ?hidden=${hidden} @keydown=${step}>
    ${TABS.map(([tab, text, more]) => {
      const on = tab === current && !hidden;
      return html`<button
        type="button"
        role="tab"
        id="cx-tab-${tab}"
        aria-controls="cx-panel-${tab}"
        aria-selected=${on}
        data-on=${on ? '1' : '0'}
        tabindex=${on ? 0 : -1}
        @click=${() => enter(tab)}
      ><span>${text}${more ? html`<span class="wide">${more}</span>` : nothing}</span>${count(tab, counts[tab])}</button>`;
    })}
  </div>`;
}

/**
 * The two counts treat zero differently, and the other tabs have none.
 */
function count(tab: ConnectTab, number: number | undefined) {
  // Zero systems is shown as 0; the number is hidden just while it is not known.
  if (tab === 'systems')
    return html`<bdi id="cx-count-systems" ?hidden=${number === undefined}>${number}</bdi>`;
  // Zero codes hides the pill, as does an unknown number, since nothing waits then.
  if (tab === 'codes')
    return html`<bdi id="cx-count-codes" class="pill" data-tone="wait" ?hidden=${!number}>${number}</bdi>`;
  return nothing;
}

/** Right to left, the next tab is on the left. */
function step(event: KeyboardEvent): void {
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role="tab"]')];
  const at = tabs.indexOf(event.target as HTMLElement);
  // Other keys give undefined and keep what the browser does with them.
  const next = { ArrowLeft: at + 1, ArrowRight: at - 1, Home: 0, End: tabs.length - 1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  // Wraps at both ends. With five tabs, ArrowLeft on the last gives 5 % 5 = 0, the first;
  // ArrowRight on the first gives -1 % 5 = -1, which `at` reads as the last.
  tabs.at(next % tabs.length)?.focus();
}
