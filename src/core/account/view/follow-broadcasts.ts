import { fieldsOf, listOf } from '../../../shared/records';
import { follow } from '../../../shared/view/follow';
import { KEY_DISMISSED, visibleBroadcasts } from '../broadcast-view';
import { type Broadcast, broadcastEnd, KEY_BROADCASTS } from '../broadcasts-record';

/** The longest that a timer can wait. */
const FAR_MS = 2 ** 31 - 1;

/** Calls back with the maker's messages that the owner should see now, also when the time of one is over. */
export function followBroadcasts(paint: (visible: Broadcast[]) => void): void {
  let ending: ReturnType<typeof setTimeout> | undefined;
  follow([KEY_BROADCASTS, KEY_DISMISSED], (stored) => {
    const look = () => {
      clearTimeout(ending);
      const items = listOf(stored[KEY_BROADCASTS]?.items) as readonly Broadcast[];
      const visible = visibleBroadcasts(items, fieldsOf(stored[KEY_DISMISSED]), Date.now());
      const ends = visible.map(broadcastEnd).filter((end) => !Number.isNaN(end));
      if (ends.length) ending = setTimeout(look, Math.min(Math.min(...ends) + 1 - Date.now(), FAR_MS));
      paint(visible);
    };
    look();
  });
}
