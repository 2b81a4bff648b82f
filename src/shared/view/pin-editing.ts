import { clean, keyChar } from '../pin-rules';

/** What a PIN field does on each event, in place of the browser's own typing. */
export interface PinEditing {
  keydown(event: KeyboardEvent): void;
  beforeinput(event: InputEvent): void;
  paste(event: ClipboardEvent): void;
  drop(event: DragEvent): void;
  input(): void;
}

/** Sets the field up for a PIN; `onTyped` hears after each change whether a character was left out. */
export function editPin(
  field: HTMLInputElement,
  maxLength: number,
  onTyped: (dropped: boolean) => void,
): PinEditing {
  field.maxLength = maxLength;
  field.inputMode = 'text';
  field.dir = 'ltr';
  field.spellcheck = false;
  field.autocapitalize = 'off';
  field.setAttribute('autocorrect', 'off');
  // With "off" the browser takes the field for a site's password: it fills that in, or offers to keep the PIN.
  field.autocomplete = 'one-time-code';

  /** Puts the text at the caret, as far as there is room. */
  function insert(typed: string) {
    const { text, dropped } = clean(typed);
    const start = field.selectionStart ?? field.value.length;
    const end = field.selectionEnd ?? start;
    const room = field.maxLength - (field.value.length - (end - start));
    const fitting = text.slice(0, Math.max(0, room));
    if (fitting) {
      field.setRangeText(fitting, start, end, 'end');
      field.dispatchEvent(new Event('input', { bubbles: true }));
    }
    onTyped(dropped);
  }

  function insertData(event: Event, data: DataTransfer | null) {
    const text = data?.getData('text/plain');
    if (!text) return;
    event.preventDefault();
    insert(text);
  }

  return {
    keydown(event) {
      if (event.ctrlKey || event.metaKey || event.isComposing) return;
      const character = keyChar(event);
      if (character === null && event.key.length !== 1) return;
      event.preventDefault();
      insert(character ?? event.key);
    },
    // A phone's keyboard names no keys; its text arrives here.
    beforeinput(event) {
      if (event.isComposing || !event.cancelable || event.inputType !== 'insertText' || !event.data) return;
      event.preventDefault();
      insert(event.data);
    },
    paste: (event) => insertData(event, event.clipboardData),
    drop: (event) => insertData(event, event.dataTransfer),
    // Whatever came in another way: a composition, the browser's autofill.
    input() {
      const { text, dropped } = clean(field.value);
      const value = text.slice(0, field.maxLength);
      if (value === field.value) return;
      field.value = value;
      onTyped(dropped);
    },
  };
}
