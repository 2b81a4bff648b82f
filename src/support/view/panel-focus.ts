/** Puts the keyboard where a screen of the panel begins. */
export function focusStart(panel: HTMLElement): void {
  panel.querySelector<HTMLElement>('[autofocus]')?.focus({ preventScroll: true });
  // What was said last is what the owner came for.
  panel.querySelector('#fb-t-messages > :last-child')?.scrollIntoView({ block: 'nearest' });
}

/** What stands where a control was that is gone. */
const SUCCESSORS = '#fb-img-remove, #fb-r-img-remove, #fb-pick, #fb-r-attach';

/** Gives the keyboard back to a control that was disabled for a while, or to what took its place. */
export function createPlaceKeeper() {
  let last: HTMLElement | null = null;
  let isLost = false;
  return {
    note({ target }: Event): void {
      last = target as HTMLElement;
      isLost = false;
    },
    /** To be called after each repaint. An owner who clicked beside the controls is left alone. */
    keep(panel: HTMLElement): void {
      if (!last) return;
      const isThere = last.isConnected && !last.matches(':disabled');
      isLost ||= !isThere;
      if (!isLost || document.activeElement !== document.body) return;
      const place = isThere ? last : panel.querySelector<HTMLElement>(`:is(${SUCCESSORS}):enabled`);
      if (place) place.focus({ preventScroll: true });
      else focusStart(panel);
    },
  };
}
