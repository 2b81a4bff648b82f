/*
 * Reads the open screen and reports which control belongs to which field. Visible labels give a
 * map from text to control id, which the mappings turn into field keys; the add button and the
 * date picker are looked up separately. The same label map tells the side of the return, and the
 * combo boxes are read through the framework by fixed ids. Nothing is written, so it can be
 * repeated after the screen has been redrawn.
 */
import { COMBOS, SAP_MAPPINGS } from '../mappings';
import type { Form10Discovery } from '../outcome';
import { type Core, type Form10PageContext, getUi5Core, type PageWindow } from './page';

interface Options {
  document?: Document;
  ui5Core?: Core;
  sap?: PageWindow['sap'];
}

const FILTER_ID_RE = /^(inInvNo|inSales|inDoc|inTax|inComm|inStat|dpReqDate|filterbar|inPurch)/;
const UPPER_CONTROL_RE = /^(__input|__picker|IdComboBox)/;
export const ADD_TEXT = 'اضافة مستند';

/** Finds the form's fields by their labels: the framework numbers its controls as it makes them. */
export function discoverIds(options: Options = {}): Form10Discovery {
  const document = options.document ?? globalThis.document;
  const core = getUi5Core(options as Form10PageContext);
  const all = (selector: string) => [...(document?.querySelectorAll<HTMLElement>(selector) ?? [])];

  const fieldMap = fieldsByLabel(all('label'));
  const fieldIds: Record<string, string> = {};
  for (const [label, id] of Object.entries(fieldMap)) {
    const key = SAP_MAPPINGS.labelToFieldKey[label];
    // Where several labels lead to one key, the first found keeps it.
    if (key) fieldIds[key] ??= id;
  }
  // The control's text comes first; the element's text serves only where the framework gives none.
  const addButton =
    all('button').find(
      (button) =>
        isSeen(button) && (core?.byId?.(button.id)?.getText?.() ?? textOf(button)).trim() === ADD_TEXT,
    )?.id ?? '';
  const datePicker = all('[id^="__picker"]').find((element) => isDatePicker(element, core))?.id ?? '';
  // An id that wasn't found is left out, not stored as an empty text: formSide lays these ids over
  // its defaults, and an empty one would displace a usable default.
  if (addButton) fieldIds.addButton = addButton;
  if (datePicker) fieldIds.dateIssued = datePicker;

  const selected = all('[role="tab"]').find((tab) => tab.getAttribute('aria-selected') === 'true');
  return {
    selectedTab: (selected && textOf(selected)) || '?',
    detectedMode: sideOf(fieldMap),
    fieldMap,
    fieldIds,
    addButton,
    datePicker,
    combos: combosOf(core),
  };
}

export function textOf(element: HTMLElement): string {
  return (element.textContent ?? '').trim();
}

function fieldsByLabel(labels: readonly HTMLElement[]): Record<string, string> {
  const found: Record<string, string> = {};
  for (const label of labels) {
    const { width, height } = label.getBoundingClientRect();
    // A label may point at the inner input: '__input5-inner' becomes '__input5', the id under
    // which the framework knows the control.
    const id = (label.getAttribute('for') ?? '').replace(/-inner$/, '');
    const text = textOf(label);
    const isHidden = width === 0 && height === 0;
    if (text && !isHidden && !FILTER_ID_RE.test(id) && UPPER_CONTROL_RE.test(id)) found[text] ??= id;
  }
  return found;
}

function isSeen(element: HTMLElement): boolean {
  return element.getBoundingClientRect().width !== 0;
}

function isDatePicker(element: HTMLElement, core: Core | undefined): boolean {
  // The picker's inner parts and clones share the id prefix and would otherwise be taken for it.
  if (/clone|-(inner|icon|content)$/.test(element.id)) return false;
  const control = core?.byId?.(element.id);
  return (!control || control.getMetadata?.().getName?.() === 'sap.m.DatePicker') && isSeen(element);
}

function combosOf(core: Core | undefined): Form10Discovery['combos'] {
  const ids = (['sales', 'purchases'] as const).flatMap((side) =>
    COMBOS.map((combo) => SAP_MAPPINGS.combos[side].ids[combo]),
  );
  return Object.fromEntries(
    ids.flatMap((id) => {
      // A combo box whose control is absent is left out, which keeps it apart from one with an
      // empty list.
      const items = core?.byId?.(id)?.getItems?.();
      return items
        ? [[id, items.map((item) => ({ k: item.getKey?.() ?? '', t: item.getText?.() ?? '' }))]]
        : [];
    }),
  );
}

function sideOf(fieldMap: Record<string, string>): Form10Discovery['detectedMode'] {
  const [isSale, isPurchase] = ['اسم العميل' in fieldMap, 'اسم المورد' in fieldMap];
  // Both labels or neither prove nothing about the side.
  if (isSale === isPurchase) return 'unknown';
  return isSale ? 'sales' : 'purchases';
}
