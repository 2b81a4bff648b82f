/*
 * Gives the filler one way to reach the portal's page: it finds UI5 controls and DOM elements,
 * presses buttons, chooses combo entries and types into inputs. Lookups ask the given context
 * first and turn to the real window, document and UI5 core when the context has no answer. No
 * state is kept between calls. A missing target comes back as a result (undefined, null, false or
 * ok: false with a reason), so callers have to look at what is returned.
 */
import { isFields } from '../../../shared/records';
import { asText } from '../../../shared/text';
import type { Mode } from '../mappings';
import { assertSafeAction } from '../safe-action';

/** A control of the portal's framework, as far as the filler uses it. */
export interface Control {
  getId?(): string;
  getText?(): string;
  getKey?(): string;
  getItems?(): Control[];
  getSelectedKey?(): string;
  setSelectedKey?(key: string): void;
  getSelectedItem?(): Control | null;
  setValue?(value: string): void;
  getEnabled?(): boolean;
  getVisible?(): boolean;
  getMetadata?(): { getName?(): string };
  getBindingContext?(model?: string): { getObject?(): unknown } | undefined;
  firePress?(): void;
  fireChange?(event: object): void;
  fireSelect?(event: object): void;
}

export interface Core {
  byId?(id: string): Control | undefined;
  getModel?(name: string): { getData?(): unknown } | undefined;
  /**
   * UI5's internal registry of controls by id. It isn't part of the public interface and may be
   * absent, so readers must allow for undefined.
   */
  mElements?: Record<string, Control>;
}

/** The portal's page; whatever else is given takes the place of what the page would do. */
export interface Form10PageContext {
  window?: PageWindow;
  document?: Document;
  ui5Core?: Core;
  sap?: PageWindow['sap'];
  byId?(id: string): Control | undefined;
  getControl?(id: string): Control | undefined;
  getElement?(id: string): HTMLElement | null;
  fillCombo?(id: string, key: string, control?: Control): unknown;
  fillInput?(id: string, value: string, element: HTMLElement | null, fieldKey: string): unknown;
  /**
   * Takes over the press itself. Returning false tells the caller that nothing was pressed.
   */
  click?(target: Pressable | undefined, label: string): unknown;
  readTableRows?(mode: Mode): unknown;
  switchTab?(mode: Mode, context: Form10PageContext): unknown;
  iconTabBar?: Control;
  errorCountView?: unknown;
  /**
   * When set, runForm hands this to saveDraft in place of the whole page context.
   */
  saveTransport?: unknown;
  ids?: Record<string, string>;
}

export type PageWindow = Window & typeof globalThis & { sap?: { ui?: { getCore?(): Core } } };
export type Pressable = Control | HTMLElement;

export function windowOf({ window }: Form10PageContext): PageWindow {
  return window ?? (globalThis as unknown as PageWindow);
}

export function documentOf(context: Form10PageContext): Document | undefined {
  return context.document ?? windowOf(context).document;
}

export function getUi5Core(context: Form10PageContext): Core | undefined {
  // A given core without byId is passed over, and the context's own sap is tried before the
  // window's.
  if (context.ui5Core?.byId) return context.ui5Core;
  const ofGlobal = (sap: PageWindow['sap']) => sap?.ui?.getCore?.();
  return ofGlobal(context.sap) ?? ofGlobal(windowOf(context).sap);
}

export function controlOf(id: string | undefined, context: Form10PageContext): Control | undefined {
  if (!id) return undefined;
  // The first lookup that yields a control wins. A null answer falls through to the next one just
  // as undefined does.
  return context.byId?.(id) ?? context.getControl?.(id) ?? getUi5Core(context)?.byId?.(id);
}

/** The element that is typed into: of a control the one inside it. */
export function elementOf(id: string | undefined, context: Form10PageContext): HTMLElement | null {
  if (!id) return null;
  const document = documentOf(context);
  // For the id "x" the document is asked for "x-inner" before "x": UI5 gives the control's id to
  // the wrapper and the suffixed one to the real input, and a value set on the wrapper wouldn't
  // reach the input.
  return (
    context.getElement?.(id) ??
    document?.getElementById(`${id}-inner`) ??
    document?.getElementById(id) ??
    null
  );
}

export function isElementDisabled(element: HTMLElement | null, control: Control | undefined): boolean {
  const isOff = element && ((element as HTMLInputElement).disabled || element.hasAttribute?.('disabled'));
  // An explicit false is needed from the control. With no control, or one without getEnabled, the
  // element alone decides.
  return Boolean(isOff) || control?.getEnabled?.() === false;
}

export function isPressable(target: Pressable | null | undefined): target is Pressable {
  // The `in` operator throws on null and on primitives, so isFields has to come first.
  return isFields(target) && ('click' in target || 'firePress' in target);
}

/** Presses a button of the page, unless it is one that the filler may never press. */
export function safeClickTarget(
  target: Pressable | null | undefined,
  label: string,
  context: Form10PageContext,
): unknown {
  // Both checks stand before context.click as well, so a press that the context handles passes
  // through them too.
  assertSafeAction(label);
  assertSafeAction(target);
  // The context's answer is handed back as it is. saveDraft takes false for "not pressed" and
  // anything else, undefined included, for a press.
  if (context.click) return context.click(target ?? undefined, label);
  if (target && 'click' in target) target.click();
  else if (target?.firePress) target.firePress();
  else return false;
  return true;
}

export function fillUi5Combo(target: Control | string, wanted: unknown, context: Form10PageContext = {}) {
  const control = typeof target === 'string' ? controlOf(target, context) : target;
  if (!control) return { ok: false, reason: 'MISSING_CONTROL' };
  const key = asText(wanted);
  control.setSelectedKey?.(key);
  const selectedItem =
    control.getSelectedItem?.() ?? control.getItems?.().find((item) => item.getKey?.() === key) ?? null;
  // Setting a key from code raises no change event in UI5, so the event is fired by hand to let
  // the page's own handlers run.
  control.fireChange?.({ selectedItem });
  // Here ok means that a control was there. selectedKey is what the control reports afterwards and
  // may differ from key if it didn't accept the choice.
  return { ok: true, key, selectedKey: control.getSelectedKey?.() ?? key, selectedItem };
}

/** Writes into a field as if it had been typed: the framework only learns of it from the events. */
export function fillDomInput(element: HTMLElement | null | undefined, given: unknown, window?: PageWindow) {
  if (!element) return { ok: false, reason: 'MISSING_ELEMENT' };
  // For an element of another frame, that frame's window must be given: instanceof fails across
  // frames, and the prototype's setter would then be skipped.
  const view = window ?? (globalThis as unknown as PageWindow);
  const value = asText(given);
  const isInput = view.HTMLInputElement && element instanceof view.HTMLInputElement;
  // The page may watch the element's own setter.
  const setter = isInput
    ? Object.getOwnPropertyDescriptor(view.HTMLInputElement.prototype, 'value')?.set
    : undefined;
  // A textarea, for one, is no HTMLInputElement and takes the plain assignment.
  if (setter) setter.call(element, value);
  else (element as HTMLInputElement).value = value;
  const events = [
    new view.Event('input', { bubbles: true, cancelable: true }),
    new view.Event('change', { bubbles: true, cancelable: true }),
    new (view.FocusEvent ?? view.Event)('blur'),
  ];
  // Dispatching is synchronous, so the page's listeners have run, in the order input, change,
  // blur, before the result is returned.
  for (const event of events) element.dispatchEvent(event);
  return { ok: true, value, dispatched: events.map(({ type }) => type) };
}
