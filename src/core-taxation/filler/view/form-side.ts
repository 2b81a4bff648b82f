import { COMBOS, type Mode, SAP_MAPPINGS } from '../mappings';
import { CALCULATED, type Form10RowEntry, REQUIRED } from '../row-entry';
import { ADD_TEXT, discoverIds } from './discover';
import {
  controlOf,
  elementOf,
  type Form10PageContext,
  fillDomInput,
  fillUi5Combo,
  isElementDisabled,
  isPressable,
  safeClickTarget,
  windowOf,
} from './page';

export interface FieldOptions {
  /** Field ids that hold over all others. */
  ids?: Record<string, string>;
  /** Writes through a field's control where it has no element. */
  allowUi5InputFallback?: boolean;
  /** Writes also what the screen works out itself. */
  fillCalculated?: boolean;
}

/** One side of the return with the fields in which its rows are typed. */
export function formSide(mode: Mode, context: Form10PageContext, options: FieldOptions) {
  let ids = idsNow();

  function idsNow(): Record<string, string> {
    return {
      ...SAP_MAPPINGS.defaultFieldIds[mode],
      ...discoverIds(context).fieldIds,
      ...context.ids,
      ...options.ids,
    };
  }
  const idOf = (field: string) => {
    const ofParty = mode === 'sales' ? 'customerRegNo' : 'supplierRegNo';
    return (field === 'regNo' && ids[ofParty]) || ids[field];
  };
  const comboIds = SAP_MAPPINGS.combos[mode].ids;
  const buttonOf = (name: 'addButton' | 'validateButton') => {
    const id = ids[name] ?? SAP_MAPPINGS.footerButtons.validate;
    return controlOf(id, context) ?? elementOf(id, context);
  };
  const canWrite = (field: string) =>
    elementOf(idOf(field), context) !== null ||
    (options.allowUi5InputFallback && controlOf(idOf(field), context)?.setValue !== undefined);

  /** What a row can't be entered without. */
  function missingControls(): string[] {
    const combos = COMBOS.map((combo) => comboIds[combo]).filter((id) => !controlOf(id, context));
    const buttons = (['addButton', 'validateButton'] as const).filter((name) => !isPressable(buttonOf(name)));
    return [
      ...(context.fillCombo ? [] : combos.map((id) => `combo:${id}`)),
      ...(context.fillInput ? [] : REQUIRED[mode].filter((field) => !canWrite(field))),
      ...(context.click ? [] : buttons),
    ];
  }

  /** Types a row, adds it and has the screen check it; answers what was written. */
  function enter({ combos, inputs }: Form10RowEntry): Record<string, string> {
    for (const combo of COMBOS) {
      const control = controlOf(comboIds[combo], context);
      if (context.fillCombo) context.fillCombo(comboIds[combo], combos[combo], control);
      else if (control) fillUi5Combo(control, combos[combo], context);
    }
    const written = inputs.filter(([field, value]) => write(field, value));
    safeClickTarget(buttonOf('addButton'), ADD_TEXT, context);
    safeClickTarget(buttonOf('validateButton'), 'التحقق', context);
    return Object.fromEntries(written);
  }

  function write(field: string, value: string): boolean {
    const id = idOf(field);
    const [element, control] = [elementOf(id, context), controlOf(id, context)];
    if (CALCULATED.includes(field) && !options.fillCalculated && isElementDisabled(element, control))
      return false;
    if (context.fillInput && id) context.fillInput(id, value, element, field);
    else if (element) fillDomInput(element, value, windowOf(context));
    else if (options.allowUi5InputFallback && control?.setValue) {
      control.setValue(value);
      control.fireChange?.({ value });
    } else return false;
    return true;
  }

  return {
    enter,
    missingControls,
    /** Looks for the fields anew where some are missing: the screen may have drawn them since. */
    isReady(): boolean {
      if (missingControls().length === 0) return true;
      ids = idsNow();
      return missingControls().length === 0;
    },
  };
}
