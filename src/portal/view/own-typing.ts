/** Keys that change neither the field nor its caret. */
const MODIFIERS = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock)$/;

/**
 * Keeps a field as its owner typed it. A page reaches no element of a closed shadow root, but its
 * `execCommand` writes into whatever field has the focus, and its `getSelection` moves the caret there:
 * a PIN with a character too many costs one of the token's few tries.
 * Returns what each of the owner's events in the field has to go through; `edit` is what it does.
 */
export function ownTyping(field: HTMLInputElement): (event: Event, edit: () => void) => void {
  let value = field.value;
  let caret = [field.selectionStart, field.selectionEnd] as const;
  /** The browser itself is about to change the field, or only its caret, for the owner. */
  let edits = false;
  let moves = false;
  let isEditing = false;

  return (event, edit) => {
    // An edit that moves the focus hears of it before it is done: what it has emptied stays empty.
    if (isEditing) return edit();
    if (!edits && field.value !== value) field.value = value;
    const isMoved = field.selectionStart !== caret[0] || field.selectionEnd !== caret[1];
    if (isMoved && !edits && !moves) field.setSelectionRange(...caret);
    isEditing = true;
    edit();
    isEditing = false;
    value = field.value;
    caret = [field.selectionStart, field.selectionEnd];
    const { type, defaultPrevented } = event;
    if (type === 'beforeinput') edits = !defaultPrevented;
    else if (!/^(textInput|composition)/.test(type)) edits = false;
    const isMove = event instanceof KeyboardEvent && !MODIFIERS.test(event.key);
    moves = type === 'pointerdown' || (type === 'keydown' && isMove && !defaultPrevented);
  };
}
