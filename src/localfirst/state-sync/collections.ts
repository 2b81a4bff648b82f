/** What the devices of a company keep in common, each collection with the way in which two values become one. */

export type Kind =
  | 'submitted'
  | 'maxts'
  | 'version'
  | 'skip'
  | 'sticky'
  | 'hist'
  | 'halt'
  | 'register'
  | 'upload'
  | 'or'
  | 'lww'
  | 'maxcursor'
  | 'chain';

export interface Collection {
  /** "c": of the company; "m": of one of its members. */
  scope: 'c' | 'm';
  kind: Kind;
  /** How many entries it may hold; 0 for no bound. */
  cap: number;
  /** Whether an entry may be deleted. */
  del: boolean;
}

const TABLE: Readonly<Record<string, Collection>> = {
  submitted: { scope: 'c', kind: 'submitted', cap: 5000, del: false },
  auto_approved: { scope: 'c', kind: 'maxts', cap: 3000, del: true },
  auto_retried: { scope: 'c', kind: 'version', cap: 3000, del: true },
  skipped: { scope: 'c', kind: 'skip', cap: 3000, del: true },
  sign_broken: { scope: 'c', kind: 'sticky', cap: 10, del: false },
  submitted_history: { scope: 'c', kind: 'hist', cap: 30, del: true },
  halts: { scope: 'm', kind: 'halt', cap: 0, del: false },
  mode: { scope: 'm', kind: 'register', cap: 0, del: false },
  q_filter: { scope: 'm', kind: 'register', cap: 0, del: false },
  connect_ui: { scope: 'm', kind: 'register', cap: 0, del: false },
  uploads: { scope: 'm', kind: 'upload', cap: 5, del: true },
  feedback_hint: { scope: 'm', kind: 'or', cap: 0, del: false },
  queue: { scope: 'c', kind: 'version', cap: 5000, del: true },
  decisions: { scope: 'c', kind: 'version', cap: 5000, del: true },
  item_map: { scope: 'c', kind: 'lww', cap: 3000, del: true },
  col_map: { scope: 'c', kind: 'lww', cap: 500, del: true },
  conn: { scope: 'c', kind: 'lww', cap: 50, del: true },
  cursors: { scope: 'c', kind: 'maxcursor', cap: 50, del: false },
  receipt_settings: { scope: 'c', kind: 'register', cap: 0, del: false },
  receipt_chain: { scope: 'c', kind: 'chain', cap: 50, del: false },
};

export function collections(): Record<string, Collection> {
  return structuredClone(TABLE);
}

export function kindOf(collection: string): Kind | null {
  return Object.hasOwn(TABLE, collection) ? TABLE[collection]!.kind : null;
}

/** How far an entry on the portal has come. */
export const rank: Readonly<Record<string, number>> = { posting: 1, unknown: 2, submitted: 3, final: 4 };
export const QUEUE_STATUS_RANK = ranked(
  'review ready_for_sign approved signing posting submitted duplicate invalid rejected valid cancelled',
);
export const DECISION_RANK = ranked('review approved rejected');

function ranked(names: string): ReadonlyMap<unknown, number> {
  return new Map(names.split(' ').map((name, index) => [name, index + 1]));
}
