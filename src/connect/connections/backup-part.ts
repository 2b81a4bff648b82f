import { ownRecords } from '../../company/backup-part';
import { KEY_CONNECT_SOURCES } from './records';

/** An id that stood for another system on the device of the snapshot stands for none from now on. */
export const sourcesPart = ownRecords([KEY_CONNECT_SOURCES], {
  merge(given, stored = {}) {
    const isSame = (id: string) => given[id] === undefined || given[id] === stored[id];
    const here = Object.keys(stored).map((id) => [id, isSame(id) ? stored[id] : '']);
    return { ...given, ...Object.fromEntries(here) };
  },
});
