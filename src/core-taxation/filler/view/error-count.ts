/*
 * Finds the screen's error counter and tells whether it is hidden, be it a control, a plain object
 * or an element.
 */
import { fieldsOf, isFields } from '../../../shared/records';
import { SAP_MAPPINGS } from '../mappings';
import { controlOf, elementOf, type Form10PageContext } from './page';

/** Where the screen shows how many errors it found. */
export function errorCountOf(context: Form10PageContext): unknown {
  const { errorCount } = SAP_MAPPINGS.footerButtons;
  return context.errorCountView ?? controlOf(errorCount, context) ?? elementOf(errorCount, context);
}

export function errorCountHidden(view: unknown): boolean {
  // An absent counter counts as hidden.
  if (!isFields(view)) return true;
  // A control's own answer goes before properties and styles.
  if (typeof view.getVisible === 'function') return view.getVisible() === false;
  if ('visible' in view) return view.visible === false;
  return view.hidden === true || fieldsOf(view.style).display === 'none';
}
