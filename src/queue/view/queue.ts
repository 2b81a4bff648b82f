import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import { KEY_CODE_REQUESTS } from '../../item-codes/requests/records';
import { navigate, openCodes } from '../../navigation/view/router';
import { follow, onLocalChange } from '../../shared/view/follow';
import { html, show } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { unmappedCodes } from '../item-codes';
import { savedText } from '../reasons';
import { KEY_LEFT_BEHIND, type QueueItem } from '../records';
import { FILTERS } from '../status';
import { itemsOf, QUEUE_KEYS } from '../table';
import { createEditDialog } from './edit-dialog';
import { itemCodeNote } from './item-code-note';
import { leftBehindNote } from './left-behind-note';
import { createNewCodesBanner } from './new-codes-banner';
import { queueCard } from './queue-card';
import { KEY_Q_FILTER, QueueControl } from './queue-control';
import { keepShown } from './queue-here';
import type { InvoiceActions } from './queue-row';
import { createRunCard } from './run-card';

export * from '../queue-ui';

/** Opens the item-code table with the codes that this invoice waits for on top. */
export function openCodesFor(item: QueueItem): void {
  openCodes(unmappedCodes(item));
}

/** The invoices that wait for the owner or that he sent, and the run that takes them to the portal. */
export function install(page: Document, invoiceActions: InvoiceActions): boolean {
  const runRegion = page.getElementById('run-card');
  const region = page.getElementById('queue-card');
  if (!runRegion || !region) return false;

  const paint = () => {
    const notes = html`${leftBehindNote(queue.records[KEY_LEFT_BEHIND])}${itemCodeNote(queue.records)}${newCodes.template(itemsOf(queue.records), queue.records[KEY_CODE_REQUESTS])}`;
    show(region, html`${queueCard(queue, actions, notes)}${editDialog.template()}`);
  };
  const queue = new QueueControl(paint);
  const runCard = createRunCard(runRegion);
  const newCodes = createNewCodesBanner(paint);
  const editDialog = createEditDialog(paint, (item) => queue.tell(savedText(item)));
  let isLocal = false;
  const actions = {
    ...invoiceActions,
    takesInvoices: () => isLocal,
    edit: editDialog.open,
    mapCodes: openCodesFor,
  };

  let filter: string | undefined;
  follow([...QUEUE_KEYS, KEY_Q_FILTER], (records) => {
    isLocal = isCustomerLocalAccount(records[KEY_ACCOUNT]);
    queue.take(records);
    keepShown(records);
    // Later writes are other pages' choices.
    if (filter === undefined) {
      filter = records[KEY_Q_FILTER] ?? '';
      queue.filter = FILTERS.find(({ key }) => key === filter)?.key ?? 'all';
    }
    paint();
    runCard.paint(records);
  });
  // The owner came from the portal to type the PIN.
  onLocalChange(['quorvalen_focus_pin_at'], () => {
    if (!runCard.asksForPin()) return;
    navigate('queue');
    runCard.focusPin();
  });
  void send('q-sync');
  return true;
}
