/**
 * Puts the keyboard back to work after a step that disabled or removed the control it was on. An
 * owner who went on elsewhere stays there.
 */
export function keepFocus(place: Element | null | undefined): void {
  if (document.activeElement === document.body && place instanceof HTMLElement) {
    place.focus({ preventScroll: true });
  }
}
