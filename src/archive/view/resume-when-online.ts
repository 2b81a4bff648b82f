import { send } from '../../shared/view/send';

/** Lets a sync that lost its connection go on as soon as the browser has one again. */
export function install(page: Document): void {
  page.defaultView?.addEventListener('online', () => void send('archive-resume-if-needed'));
}
