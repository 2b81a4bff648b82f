/**
 * Keeps whoever types a PIN in the panel: the rest of it must not go to the portal's page, whatever the
 * page does to the focus and however the panel changes. Only the owner leaves, by a click elsewhere, the
 * Tab key or a button that says so.
 */
export interface PanelFocus {
  /** The owner is in the panel and has not left it. */
  readonly held: boolean;
  hold(): void;
  release(): void;
  /** Whether the event is the panel's own, and nothing for the page. */
  owns(event: Event): boolean;
  /** To be called with each of those events; brings the owner back when the page has taken the focus. */
  watch(event: Event): void;
}

interface PanelFocusOptions {
  /** Puts the focus where the owner was. */
  comeBack(): void;
  onRelease(): void;
}

export function createPanelFocus(
  host: HTMLElement,
  root: ShadowRoot,
  { comeBack, onRelease }: PanelFocusOptions,
): PanelFocus {
  let held = false;
  /** From a press of Tab to its end: the focus may go where it leads. */
  let tabbing = false;

  const release = () => {
    if (!held) return;
    held = false;
    onRelease();
  };
  window.addEventListener(
    'pointerdown',
    (event) => {
      if (event.isTrusted && event.target !== host) release();
    },
    true,
  );

  return {
    get held() {
      return held;
    },
    hold() {
      held = true;
    },
    release,
    owns(event) {
      if (event.target === host) return true;
      // A page may put the host into a shadow root of its own, which then stands as the target.
      const isTyping = event.isTrusted && !(event instanceof DragEvent);
      return isTyping && (held || root.activeElement !== null);
    },
    watch(event) {
      const isOutside = held && !root.activeElement && document.hasFocus();
      // A click into a frame reaches no listener here.
      const mayLeave = () => tabbing || document.querySelector('iframe:hover') !== null;
      if (event.type === 'focusout' && isOutside) mayLeave() ? release() : comeBack();
      if (event.type === 'keydown' && isOutside) comeBack();
      if (event instanceof KeyboardEvent) tabbing = event.type === 'keydown' && event.key === 'Tab';
    },
  };
}
