/**
 * Puts the keyboard back to work after a step that disabled or removed the control it was on: at the
 * first of these places that can take it. An owner who went on elsewhere stays there.
 */
export function keepFocus(...places: (Element | null | undefined)[]): void {
  for (const place of places) {
    if (document.activeElement !== document.body) return;
    if (place instanceof HTMLElement) place.focus({ preventScroll: true });
  }
}
