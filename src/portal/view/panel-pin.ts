import { PIN_TOKEN_MAX } from '../../shared/pin-bounds';
import { clean, HINT } from '../../shared/pin-rules';
import { editPin, type PinEditing } from '../../shared/view/pin-editing';
import { reportPinEntry } from '../../shared/view/pin-port';
import { armPin, objectionTo, type PinNote } from './arm-pin';
import { ownTyping } from './own-typing';
import { isInSight, watchSight } from './panel-sight';

export interface PanelPin {
  readonly note: PinNote | null;
  /** A PIN is on its way to the worker. */
  readonly saving: boolean;
  /** The field holds at least a part of a PIN. */
  readonly begun: boolean;
  /** Takes over the field when it is drawn; it is drawn anew each time a run asks for the PIN. */
  bind(field: Element | undefined): void;
  /** A run asks for the PIN anew: what was said of the last one is over. */
  start(): void;
  focus(): void;
  /** What happens in the panel reaches the field only through here. */
  handle(event: Event): void;
  /** The press of its button. */
  onSave(click: Event): void;
}

/** How long it takes to see that a cover is gone. */
const NOTICED_MS = 500;

const START_OVER = 'سبت الصفحة قبل ما تحفظ الرقم السري. اكتبه من الأول.';

interface PanelPinOptions {
  repaint(): void;
  /** The owner is in the field. */
  onEntry(): void;
  /** The owner is done with the field. */
  leave(): void;
  /** Something covers the field in which he types: he may mean it for the page. */
  onCovered(): void;
}

export function createPanelPin(root: ShadowRoot, options: PanelPinOptions): PanelPin {
  const { repaint, onEntry, leave, onCovered } = options;
  let note: PinNote | null = null;
  let saving = false;
  let field: HTMLInputElement | undefined;
  let editing: PinEditing | undefined;
  let typing = noField;
  let report = () => {};
  let isSeen = true;
  let noticed: ReturnType<typeof setTimeout> | undefined;
  let endWatch = () => {};
  /** What Enter and Escape do happens at the end of their press, which the page must not get either. */
  let pressed = '';

  function say(next: PinNote | null) {
    note = next;
    repaint();
  }

  async function save() {
    if (!field || saving) return;
    const typed = clean(field.value);
    const objection = objectionTo(typed);
    if (objection) return say({ text: objection, tone: 'bad' });
    const box = boxOf(field);
    field.value = '';
    saving = true;
    say(null);
    const outcome = (await isInSight(box)) ? await armPin(typed.text) : null;
    saving = false;
    say(outcome);
    if (!outcome) return onCovered();
    if (outcome.tone === 'bad') field?.focus();
    else leave();
  }

  function giveUp() {
    if (field) field.value = '';
    say(null);
    leave();
  }

  /** A window that opened in the middle of a PIN may have got some of it: the rest would be a wrong one. */
  function startOver() {
    if (!field?.value) return;
    field.value = '';
    say({ text: START_OVER, tone: 'bad' });
  }

  /** Whoever comes to a covered field means the cover, though the page takes it away at that moment. */
  const checkSight = (isEntry = false) => {
    if (!isSeen && (isEntry || field?.value)) onCovered();
  };

  function onKey(event: KeyboardEvent) {
    event.preventDefault();
    if (event.type === 'keyup' && pressed === event.key) event.key === 'Enter' ? void save() : giveUp();
    pressed = event.type === 'keydown' ? event.key : '';
  }

  // The rest of the PIN would be typed into the next page.
  window.addEventListener('beforeunload', (event) => {
    if (field?.value) event.preventDefault();
  });

  return {
    get note() {
      return note;
    },
    get saving() {
      return saving;
    },
    get begun() {
      return Boolean(field?.value);
    },
    bind(element) {
      // A field that goes takes its PIN with it.
      if (field) field.value = '';
      endWatch();
      clearTimeout(noticed);
      queueMicrotask(report);
      field = element as HTMLInputElement | undefined;
      typing = field ? ownTyping(field) : noField;
      if (!field) return;
      report = reportPinEntry(field);
      isSeen = true;
      endWatch = watchSight(boxOf(field), (seen) => {
        clearTimeout(noticed);
        if (seen) noticed = setTimeout(() => (isSeen = true), NOTICED_MS);
        else isSeen = false;
        checkSight();
      });
      // A PIN that was cut short would cost one of the token's tries.
      editing = editPin(field, PIN_TOKEN_MAX, (dropped) => {
        if (dropped) say({ text: HINT, tone: 'bad' });
        else if (note?.text === HINT) say(null);
      });
    },
    start: () => say(null),
    focus: () => field?.focus({ preventScroll: true }),
    handle(event) {
      const isInField = field !== undefined && root.activeElement === field;
      if (isInField) onEntry();
      const key = event instanceof KeyboardEvent ? event.key : '';
      typing(event, () => {
        if (!document.hasFocus()) startOver();
        else if (key === 'Escape' || (key === 'Enter' && isInField)) onKey(event as KeyboardEvent);
        else if (isInField)
          (editing as Record<string, (event: Event) => void> | undefined)?.[event.type]?.(event);
      });
      report();
      checkSight(isInField && /^(focusin|pointerup)$/.test(event.type));
    },
    onSave(click) {
      if (click.isTrusted) typing(click, save);
    },
  };
}

/** With the label, which tells what the field is for. */
const boxOf = (field: HTMLElement) => field.parentElement!;

const noField: ReturnType<typeof ownTyping> = (_event, edit) => edit();
