/*
 * Turns the checklist's input and the view made from it into a plain text of "name: value" lines.
 * Both arguments must describe the same moment, or the lines contradict each other.
 */
import { fieldsOf, textOf } from '../shared/records';
import type { ChecklistInput, ChecklistView } from './checklist';

/**
 * What the owner may send to support: states, codes and the version. Nothing in it tells whose
 * installation this is.
 */
export function diagnostics(
  input: ChecklistInput,
  view: ChecklistView,
  version: string,
  time: string,
): string {
  // Empty when there is no error code, so that the host line falls back to the view's state.
  const hostError = codeOf(fieldsOf(input.host).error);
  // Zero tries must still be reported; only null drops the line.
  const tries = view.cert?.tries ?? null;
  return [
    'Quorvalen diagnostics',
    `time: ${time}`,
    `extension: ${version || '?'}`,
    `chrome_pinned: ${input.pinned === null ? 'unknown' : yesNo(input.pinned)}`,
    `host: ${view.host === 'ok' ? 'connected' : hostError || view.host}`,
    `flash: ${view.cert ? 'plugged' : 'not_plugged'}`,
    `flash_confirmed: ${yesNo(view.cert?.confirmed)}`,
    ...(tries === null ? [] : [`pin_tries_left: ${tries}`]),
    `pin_saved: ${yesNo(view.pinSaved)}`,
    `halted: ${input.halted ? codeOf(input.halted.code) : 'no'}`,
    `account_linked: ${yesNo(input.account?.linked)}`,
    `steps_done: ${view.count}/${view.steps.length}`,
  ].join('\n');
}

/**
 * Undefined counts as no, which covers a missing certificate or account.
 */
const yesNo = (value: boolean | undefined) => (value ? 'yes' : 'no');
/**
 * Drops whatever isn't a capital, digit or underscore, so free text in lower case or Arabic can't
 * travel along with a code.
 */
const codeOf = (code: unknown) => textOf(code).replace(/[^A-Z0-9_]/g, '');
