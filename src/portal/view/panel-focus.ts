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
  /**
   * To be called with each of those events. Brings the owner back when the page has taken the focus;
   * where the panel can't have it, what he types goes nowhere.
   */
  watch(event: Event): void;
}

interface PanelFocusOptions {
  /** Puts the focus where the owner was. */
  comeBack(): void;
  /**
   * The panel can't have the focus: what is typed now would be missing in the PIN. With `inFrame` a frame
   * of another site has taken it, whose keys can't be held back.
   */
  onLost(inFrame: boolean): void;
  onRelease(): void;
}

export function createPanelFocus(
  host: HTMLElement,
  root: ShadowRoot,
  { comeBack, onLost, onRelease }: PanelFocusOptions,
): PanelFocus {
  let held = false;
  /** From a press of Tab to its end: the focus may go where it leads. */
  let tabbing = false;

  // A frame of the page may have the focus while the panel still counts as its own document's active element.
  const isAway = () => held && document.hasFocus() && !root.activeElement?.matches(':focus');

  /** The page's frames, whose keys no listener here hears; they can't have the focus until the owner leaves the panel. */
  const silenced: HTMLIFrameElement[] = [];
  let recovering = false;
  let inFrame = false;

  const release = () => {
    if (!held) return;
    held = false;
    for (const frame of silenced.splice(0)) frame.inert = false;
    onRelease();
  };

  function returnFocus() {
    for (const frame of document.querySelectorAll<HTMLIFrameElement>('iframe:not([inert])')) {
      frame.inert = true;
      silenced.push(frame);
    }
    comeBack();
  }

  function recover() {
    if (recovering) return;
    recovering = true;
    if (isAway()) returnFocus();
    if (isAway()) onLost(inFrame);
    if (isAway()) (document.activeElement as HTMLElement | null)?.blur();
    recovering = false;
  }

  /** While the focus moves it can't be moved back: at once after the page's script, or after the browser's own step. */
  function recoverSoon() {
    // What is heard meanwhile comes of the recovery itself, and would go on for ever.
    if (recovering) return;
    queueMicrotask(() => {
      recovering = true;
      if (isAway()) returnFocus();
      recovering = false;
    });
    setTimeout(recover);
  }

  window.addEventListener(
    'pointerdown',
    (event) => {
      if (!event.isTrusted || event.target === host) return;
      if (isOver(event, root.querySelector('input'))) held = true;
      else release();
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
      const isTyping = event.isTrusted && !(event instanceof MouseEvent);
      return isTyping && (held || root.activeElement !== null);
    },
    watch(event) {
      if (event instanceof KeyboardEvent) tabbing = event.type === 'keydown' && event.key === 'Tab';
      if (tabbing && isAway()) return release();
      if (event.type === 'blur' && event.target === window) inFrame = document.hasFocus();
      // Back from another window, the browser is about to return the focus to where it was.
      if (event.type === 'focus' && event.target === window) return;
      if (/focus|blur/i.test(event.type)) return recoverSoon();
      recover();
      if (isAway() && !isCommand(event)) event.preventDefault();
    },
  };
}

/** The owner means the PIN field, but the page has laid something over it. */
function isOver({ clientX, clientY }: PointerEvent, field: Element | null): boolean {
  const { left, right, top, bottom } = field?.getBoundingClientRect() ?? new DOMRect();
  return clientX > left && clientX < right && clientY > top && clientY < bottom;
}

/** A key of the browser's own, such as for loading the page anew. */
function isCommand(event: Event): boolean {
  if (!(event instanceof KeyboardEvent)) return false;
  return /^F\d+$/.test(event.key) || ((event.ctrlKey || event.metaKey) && !event.altKey);
}
