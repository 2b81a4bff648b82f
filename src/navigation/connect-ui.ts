import { fieldsOf, textOf } from '../shared/records';
import { type ConnectTab, connectTabOf, type View, viewOf } from './routes';

/** The view that the main page shows, and the choices made in the Connect screens. */
export interface ConnectUi {
  view: View;
  tab: ConnectTab;
  codesFilter: 'unmapped' | 'mapped' | 'all';
  codesQ: string;
  sample: 'http' | 'curl';
}

export const KEY_CONNECT_UI = 'quorvalen_connect_ui';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_CONNECT_UI]: ConnectUi;
  }
}

/** What is stored, as far as it can be used. */
export function connectUiOf(stored: unknown): ConnectUi {
  const { view, tab, codesFilter, codesQ, sample } = fieldsOf(stored);
  return {
    view: viewOf(view),
    tab: connectTabOf(tab) ?? 'systems',
    codesFilter: codesFilter === 'mapped' || codesFilter === 'all' ? codesFilter : 'unmapped',
    codesQ: textOf(codesQ),
    sample: sample === 'curl' ? 'curl' : 'http',
  };
}
