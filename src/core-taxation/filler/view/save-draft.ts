/*
 * Saves the draft through a transport's own put, or by pressing the portal's button and reading
 * the answer off the page's traffic. On the second path the order is fixed: install the observer,
 * note the save count, press, then look for a save with a higher number.
 */
import { type Fields, fieldsOf, isFields } from '../../../shared/records';
import { SAP_MAPPINGS } from '../mappings';
import type { Form10DraftSave } from '../outcome';
import { assertSafeAction } from '../safe-action';
import { controlOf, elementOf, type Form10PageContext, isPressable, safeClickTarget, windowOf } from './page';
import {
  findFreshFormBundleSave,
  installNetworkObserver,
  type ObservedWindow,
  saveCount,
  waitForFormBundleSave,
} from './save-observer';

export interface SaveOptions {
  awaitNetwork?: boolean;
  draftOnly?: boolean;
  timeoutMs?: number;
}

type OwnTransport = { put(body: unknown): unknown };

const SAVE = 'حفظ المسودة';

/** Presses the form's own button for drafts, and tells what the portal answered to the page. */
export async function saveDraft(
  transport: Form10PageContext | OwnTransport = {},
  body: unknown = {},
  options?: SaveOptions,
): Promise<Form10DraftSave> {
  const hasPut = 'put' in transport;
  // Lets options stand in the body's place: saveDraft(page, { awaitNetwork: true }) runs again
  // with an empty body. With a put, the second argument is taken as the body.
  if (!options && !hasPut && holdsOptions(body)) return saveDraft(transport, {}, body);
  assertSafeAction(SAVE);
  assertSafeAction(fieldsOf(body).actionLabel);
  if (hasPut) {
    // A missing or unreadable status becomes 0. A 200 is reported as not saved, since 204 is
    // required.
    const status = Number(fieldsOf(await transport.put(body)).status) || 0;
    return { saved: status === 204, submitted: false, status };
  }

  const view = windowOf(transport) as ObservedWindow;
  installNetworkObserver(view);
  // Must be read before the press. If 3 saves were noted so far, number 4 is the first that can
  // belong to this press.
  const afterSeq = saveCount(view);
  const { saveDraft: id } = SAP_MAPPINGS.footerButtons;
  const button = controlOf(id, transport) ?? elementOf(id, transport);
  if (!transport.click && !isPressable(button))
    return {
      ...{ saved: false, submitted: false, status: 0, triggered: false },
      ...{ error: 'CONTROLS_MISSING', missingFields: ['saveButton'] },
    };
  const triggered = safeClickTarget(button, SAVE, transport) !== false;
  const known = { submitted: false as const, afterSeq, triggered };
  if (!options?.awaitNetwork) {
    const { saved = false, status = 0, seq = 0 } = findFreshFormBundleSave(view, afterSeq) ?? {};
    return { ...known, saved, status, seq, pending: triggered && seq === 0 };
  }
  const event = await waitForFormBundleSave(view, { afterSeq, timeoutMs: options.timeoutMs });
  // Saves are numbered from 1 and a timeout carries no number, so 0 marks the timeout.
  const seq = 'seq' in event ? event.seq : 0;
  return { ...known, saved: event.saved, status: event.status, seq, timedOut: seq === 0 };
}

function holdsOptions(body: unknown): body is Fields & SaveOptions {
  return isFields(body) && ['awaitNetwork', 'draftOnly', 'timeoutMs'].some((name) => name in body);
}

export function saveDraftAsync(
  transport?: Form10PageContext | OwnTransport,
  body?: unknown,
  options: SaveOptions = {},
): Promise<Form10DraftSave> {
  return saveDraft(transport, body, { ...options, awaitNetwork: true });
}
