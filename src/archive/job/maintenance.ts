import { broadcastEnd, KEY_BROADCASTS } from '../../core/account/broadcasts-record';
import { textOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';

/** What the maker says while nothing may be read from the portal; null when nothing is in the way. */
export async function maintenanceNotice(): Promise<string | null> {
  const broadcasts = await storedRecord(KEY_BROADCASTS).catch(() => undefined);
  const now = Date.now();
  const blocking = broadcasts?.items.find((item) => item.block_actions && !(now > broadcastEnd(item)));
  if (!blocking) return null;
  return [blocking.title_ar || 'النظام في وضع الصيانة المؤقتة', textOf(blocking.body_ar)]
    .filter(Boolean)
    .join(' — ');
}
