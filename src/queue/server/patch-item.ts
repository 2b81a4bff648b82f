import { cut } from '../../shared/text';
import { changeItems } from '../items-store';
import type { QueueItem, QueueStatus } from '../records';

const ERROR_TEXT_MAX = 300;

export interface PortalFields {
  eta_status?: string;
  uuid?: string;
  long_id?: string;
  errors?: string;
}

/** Shows at once what the next refresh would bring; an empty field leaves the known one. Never rejects. */
export async function patchItem(
  itemId: string,
  status: QueueStatus,
  { eta_status, uuid, long_id, errors }: PortalFields = {},
): Promise<void> {
  await changeItems((items) => {
    const item = items.get(itemId);
    if (!item) return false;
    const patched: QueueItem = { ...item, status };
    if (eta_status) patched.eta_status = eta_status;
    if (uuid) patched.eta_uuid = uuid;
    if (long_id) patched.eta_long_id = long_id;
    if (errors !== undefined) patched.error_text = cut(errors, ERROR_TEXT_MAX);
    items.set(itemId, patched);
    return {};
  }).catch(() => undefined);
}
