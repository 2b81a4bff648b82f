/**
 * Puts the keyboard back to work after a step that disabled or removed the control it was on. An
 * owner who went on elsewhere stays there.
 */
export function keepFocus(place: Element | null | undefined): void {
  if (document.activeElement === document.body && place instanceof HTMLElement) {
    place.focus({ preventScroll: true });
  }
}

/** The same for a repaint that may take the focused control away: the keyboard goes on at the `next` one. */
export function passFocus(repaint: () => void, next: string): void {
  const focused = document.activeElement;
  repaint();
  if (!focused?.isConnected) keepFocus(document.getElementById(next));
}

/** The same for a whole step, which disables the control that it was started from while it works. */
export function keepingFocus<Given extends unknown[]>(step: (...given: Given) => Promise<unknown>) {
  return async (...given: Given): Promise<void> => {
    const pressed = document.activeElement;
    await step(...given);
    keepFocus(pressed);
  };
}
