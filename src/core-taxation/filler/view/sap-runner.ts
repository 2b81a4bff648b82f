/** The filler of the VAT return's draft, as scripts of the portal's page call it. It never submits. */

import { SAP_MAPPINGS } from '../mappings';
import { installBridge } from './bridge';
import type { Form10PageContext } from './page';
import { type Form10RunOptions, runForm } from './run';
import { installNetworkObserver } from './save-observer';

export { resolveComboPreset } from '../combo-keys';
export { admitRow, normalizeInvoiceNumber, rowKey } from '../rows';
export { assertSafeAction } from '../safe-action';
export { rowsForDocument } from '../source-documents';
export {
  BRIDGE_CHANNEL,
  BRIDGE_REQUEST_EVENT,
  BRIDGE_RESPONSE_EVENT,
  handleBridgeRequest,
  sendBridgeCommand,
} from './bridge';
export { discoverIds } from './discover';
export { enterDraft } from './enter-draft';
export { errorCountHidden } from './error-count';
export { fillDomInput, fillUi5Combo } from './page';
export { saveChecked } from './save-checked';
export { saveDraft, saveDraftAsync } from './save-draft';
export { waitForFormBundleSave } from './save-observer';
export { checkSilentDrops } from './table-check';
export { switchFormTab } from './tabs';
/**
 * Both installers are handed on and not called here. saveDraft installs the observer itself before
 * it presses the button, so an earlier call matters for saves that the page sends before that.
 */
export { installBridge, installNetworkObserver, SAP_MAPPINGS };

type Run = (
  context?: Form10PageContext,
  items?: readonly unknown[],
  options?: Form10RunOptions,
) => ReturnType<typeof runForm>;

/**
 * Arguments left out arrive in runForm as undefined and take its defaults there.
 */
export const runSalesForm: Run = (context, items, options) => runForm('sales', context, items, options);
export const runPurchasesForm: Run = (context, items, options) =>
  runForm('purchases', context, items, options);
/**
 * awaitNetwork stands after the spread and so overrides a false from the caller. It takes effect
 * when saveDraft is set too, as runForm returns before the save otherwise.
 */
export const runSalesFormAsync: Run = (context, items, options) =>
  runForm('sales', context, items, { ...options, awaitNetwork: true });
export const runPurchasesFormAsync: Run = (context, items, options) =>
  runForm('purchases', context, items, { ...options, awaitNetwork: true });

/**
 * Needs no more of the browser's tabs interface than create, and returns whatever that returns.
 */
export function openForm(tabs: { create(tab: { url: string; active: boolean }): unknown }): unknown {
  // An inactive tab opens in the background and leaves the user's current one in front.
  return tabs.create({ url: SAP_MAPPINGS.formUrl, active: false });
}
