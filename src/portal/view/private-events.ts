/**
 * A closed shadow root hides elements, but what is typed in it still passes the page's window, where
 * any script may listen. These events end there before the page hears of them.
 */
const PRIVATE = [
  ...['keydown', 'keypress', 'keyup', 'beforeinput', 'textInput', 'input'],
  ...['compositionstart', 'compositionupdate', 'compositionend'],
  ...['copy', 'cut', 'paste', 'beforecopy', 'beforecut', 'beforepaste', 'dragstart', 'drop'],
  ...['pointerdown', 'pointerup'],
  // A page's open dialog would fetch the focus back.
  ...['focus', 'focusin', 'blur', 'focusout', 'DOMFocusIn', 'DOMFocusOut'],
];

const PROBE = 'quorvalen-private';

/**
 * To be called before the page's first script runs, since listeners are called in their order.
 * `handle` gets the events that the panel owns, as far as the browser vouches that they are the user's:
 * a page can make up any other. No listener further down gets them.
 * Returns whether that still holds.
 */
export function keepEventsPrivate(
  owns: (event: Event) => boolean,
  handle: (event: Event) => void,
): () => boolean {
  for (const type of PRIVATE)
    window.addEventListener(
      type,
      (event) => {
        if (!owns(event)) return;
        event.stopImmediatePropagation();
        if (event.isTrusted) handle(event);
      },
      true,
    );

  // A page that writes itself anew with `document.open` drops every listener and may then add its own.
  let heard = false;
  window.addEventListener(PROBE, () => {
    heard = true;
  });
  return () => {
    heard = false;
    window.dispatchEvent(new Event(PROBE));
    return heard;
  };
}
