import { html, nothing, type TemplateResult } from './render';

interface Menu {
  id: string;
  /** The button's content; with an icon alone it needs the label. */
  trigger: unknown;
  label?: string;
  triggerId?: string;
  triggerClass?: string;
  items: TemplateResult;
}

/**
 * A button that opens a small panel over the page. The browser closes it at a press outside and with
 * Escape; an item that ends the choice closes it by `popovertarget` and `popovertargetaction="hide"`.
 */
export function menu({ id, trigger, label, triggerId, triggerClass = 'quiet', items }: Menu): TemplateResult {
  return html`<button
      type="button"
      id=${triggerId ?? `${id}-open`}
      class=${triggerClass}
      popovertarget=${id}
      aria-expanded="false"
      aria-label=${label ?? nothing}
    >${trigger}</button>
    <div id=${id} class="menu" popover @beforetoggle=${onToggle}>${items}</div>`;
}

function onToggle(event: ToggleEvent): void {
  const panel = event.currentTarget as HTMLElement;
  const trigger = document.querySelector(`[popovertarget="${panel.id}"]:not([popovertargetaction])`);
  if (!trigger) return;
  const opens = event.newState === 'open';
  trigger.setAttribute('aria-expanded', String(opens));
  if (!opens) return;
  place(panel, trigger);
  // What arrives above the button moves it: the open panel must not end up at another row's.
  const page = new ResizeObserver(() => {
    if (panel.matches(':popover-open')) place(panel, trigger);
    else page.disconnect();
  });
  page.observe(document.body);
}

/** Puts the panel at its button, on whichever side the window has room for it. */
function place(panel: HTMLElement, trigger: Element): void {
  const at = trigger.getBoundingClientRect();
  const { clientWidth, clientHeight } = document.documentElement;
  const above = at.bottom > clientHeight * 0.7;
  const fromLeft = at.left + at.width / 2 < clientWidth / 2;
  Object.assign(panel.style, {
    top: `${scrollY + (above ? at.top - 4 : at.bottom + 4)}px`,
    translate: above ? '0 -100%' : '',
    left: fromLeft ? `${at.left}px` : 'auto',
    right: fromLeft ? 'auto' : `${clientWidth - at.right}px`,
  });
}
