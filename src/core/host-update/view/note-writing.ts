import { quietly } from '../../../shared/quietly';
import { isRecent } from '../../../shared/recent';
import { sessionArea, storageSet } from '../../../shared/storage';
import { KEY_WRITTEN_AT } from '../writing';

const MINUTE_MS = 60_000;
let notedAt = 0;

/** Lets an update of the extension, which closes its pages, wait for who writes on this one. */
export function install(page: Document): void {
  page.addEventListener('input', () => {
    const area = sessionArea();
    if (!area || isRecent(notedAt, MINUTE_MS)) return;
    notedAt = Date.now();
    quietly(() => storageSet(area, { [KEY_WRITTEN_AT]: notedAt }));
  });
}
