import type { PortalDocument } from '../documents';
import type { SentDocument } from '../gateway/sent-documents';

/** What the page shows besides its address; `change` repaints after every change. */
export const portal = {
  documents: [] as PortalDocument[],
  /** What was entered through the portal's interface. */
  sent: [] as SentDocument[],
  chosen: new Set<string>(),
  /** The documents whose signatures the page waits for. */
  pressed: [] as string[],
  notice: '',
};

let repaint = (): void => undefined;

export function onChange(listener: () => void): void {
  repaint = listener;
}

export function change(changes: Partial<typeof portal>): void {
  Object.assign(portal, changes);
  repaint();
}

export function go(address: string): void {
  history.pushState(null, '', address);
  change({ notice: '' });
}

export const openedDocument = (): PortalDocument | undefined =>
  portal.documents.find(({ id }) => location.pathname === `/documents/${id}`);

/** The opened document, else the chosen ones. */
export function toSign(): PortalDocument[] {
  const opened = openedDocument();
  const picked = opened ? [opened] : portal.documents.filter(({ id }) => portal.chosen.has(id));
  return picked.filter(({ status }) => status === 'waiting');
}
