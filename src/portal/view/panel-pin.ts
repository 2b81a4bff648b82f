import { clean, HINT, MAX } from '../../shared/pin-rules';
import { editPin, type PinEditing } from '../../shared/view/pin-editing';
import { armPin, objectionTo, type PinNote } from './arm-pin';

export interface PanelPin {
  readonly note: PinNote | null;
  /** A PIN is on its way to the worker. */
  readonly saving: boolean;
  /** Takes over the field when it is drawn; it is drawn anew each time a run asks for the PIN. */
  bind(field: Element | undefined): void;
  /** Puts the owner into the empty field. */
  start(): void;
  /** What happens in the panel reaches the field only through here. */
  handle(event: Event): void;
  save(): Promise<void>;
}

export function createPanelPin(root: ShadowRoot, repaint: () => void): PanelPin {
  let note: PinNote | null = null;
  let saving = false;
  let field: HTMLInputElement | undefined;
  let editing: PinEditing | undefined;
  let cameFrom: Element | null = null;
  let enterPressed = false;

  function say(next: PinNote | null) {
    note = next;
    repaint();
  }

  async function save() {
    if (!field || saving) return;
    const typed = clean(field.value);
    const objection = objectionTo(typed);
    if (objection) return say({ text: objection, tone: 'bad' });
    field.value = '';
    saving = true;
    say(null);
    const outcome = await armPin(typed.text);
    saving = false;
    say(outcome);
    if (outcome.tone === 'bad') field?.focus();
    else giveFocusBack();
  }

  function giveFocusBack() {
    const focused = root.activeElement;
    if (!(focused instanceof HTMLElement)) return;
    focused.blur();
    if (cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true });
  }

  return {
    get note() {
      return note;
    },
    get saving() {
      return saving;
    },
    bind(element) {
      field = element as HTMLInputElement | undefined;
      if (!field) return;
      editing = editPin(field, MAX, (dropped) => {
        if (dropped) say({ text: HINT, tone: 'bad' });
        else if (note?.text === HINT) say(null);
      });
    },
    start() {
      say(null);
      cameFrom = document.activeElement;
      field?.focus({ preventScroll: true });
    },
    handle(event) {
      if (event.type !== 'input' && root.activeElement !== field) return;
      if (event instanceof KeyboardEvent && event.key === 'Enter') {
        event.preventDefault();
        // Saving gives the focus back to the portal, which must not get the end of this press.
        if (event.type === 'keyup' && enterPressed) void save();
        enterPressed = event.type === 'keydown';
      } else (editing as Record<string, (event: Event) => void> | undefined)?.[event.type]?.(event);
    },
    save,
  };
}
