/*
 * Runs a small document workflow over a store that the caller supplies: ready or waiting documents
 * are approved, approved ones get a labelled digest as their signature, and a new item code can
 * send a document back to waiting. The controller that bind returns looks documents up through one
 * helper, which first fills an empty store with the seed. Rows are changed in place, while list
 * and get hand out copies. Refusals come back as failure values, but a wrong store throws at once
 * in bind.
 */
import { sha256Hex } from '../shared/bytes';
import type { Failure } from '../shared/messages';
import { fieldsOf } from '../shared/records';

/**
 * A made-up company with six documents, to try reviewing, approving and signing on. It reaches no
 * token, portal or server, and what it calls a signature could not pass for one anywhere.
 */
export const companyName = 'Sample Trading Co.';
export const SAMPLE_RIN = 'SAMPLE-0001';

export type SampleStatus = 'ready' | 'waiting' | 'approved' | 'submitted' | 'invalid';

export interface SampleItem {
  id: string;
  /** What the document is an example of. */
  kind: 'valid' | 'invalid' | 'missing_code' | 'waiting' | 'credit_note' | 'receipt';
  doc: 'invoice' | 'credit_note' | 'receipt';
  status: SampleStatus;
  /**
   * Empty while no code is assigned; a blank code is refused, so assignItemCode cannot empty it
   * again.
   */
  item_code: string;
  reason: string;
  buyer: string;
  company: string;
  rin: string;
  amount: string;
  simulated: boolean;
  /**
   * Empty until the first signing, then kept even when a new item code sends the document back to
   * waiting.
   */
  signature: string;
}

export interface SampleSummary {
  total: number;
  waiting: number;
  approved: number;
  submitted: number;
  ready: number;
  /** Documents that stand as examples of a missing item code, and still have none. */
  nocode: number;
}

/** Where the documents are kept, by id; a map will do. */
export interface SampleStore {
  get(id: string): SampleItem | undefined;
  set(id: string, item: SampleItem): unknown;
  readonly size: number;
  forEach(visit: (item: SampleItem) => void): void;
  clear?(): void;
}

type Signed = { ok: true; simulated: true; signature: string; id: string };
type Coded = { ok: true; id: string; item_code: string; status: SampleStatus };

export interface SampleController {
  readonly companyName: string;
  /** Copies: changing one changes nothing in the store. */
  list(): SampleItem[];
  get(id: unknown): SampleItem | null;
  approve(id: unknown): { ok: true; id: string; status: 'approved' } | Failure;
  pin(id: unknown, pin: unknown): Promise<Signed | Failure>;
  assignItemCode(id: unknown, code: unknown): Coded | Failure;
  summary(): SampleSummary;
  reset(): { ok: true; total: number };
}

/**
 * Anchored at both ends and limited to ASCII letters and digits: '1234' passes, while '123', 17
 * characters or Arabic digits fail.
 */
const PIN = /^[A-Za-z0-9]{4,16}$/;
const SIGNATURE_DIGITS = 16;

const SEED: readonly (Pick<SampleItem, 'id' | 'kind'> & Partial<SampleItem>)[] = [
  { id: 'sample-valid', kind: 'valid' },
  {
    id: 'sample-invalid',
    kind: 'invalid',
    status: 'invalid',
    reason: 'Sample rejection: the fictional total does not match',
  },
  { id: 'sample-nocode', kind: 'missing_code', item_code: '', reason: 'item code missing' },
  { id: 'sample-wait', kind: 'waiting', status: 'waiting' },
  { id: 'sample-credit', kind: 'credit_note', doc: 'credit_note' },
  { id: 'sample-receipt', kind: 'receipt', doc: 'receipt' },
];

function seedRows(): SampleItem[] {
  // The row's own fields are spread last so that they win over the defaults: sample-nocode keeps
  // its empty item_code instead of 'SAMPLE-ITEM'. New objects on each call keep earlier edits out
  // of a reset.
  return SEED.map(({ id, kind, ...own }) => ({
    id,
    kind,
    doc: 'invoice',
    status: 'ready',
    item_code: 'SAMPLE-ITEM',
    reason: '',
    buyer: 'Sample Buyer',
    company: companyName,
    rin: SAMPLE_RIN,
    amount: '10.00',
    simulated: false,
    signature: '',
    ...own,
  }));
}

/** The sample's operations over a store; an empty store gets the six documents at first use. */
export function bind(options: { store: SampleStore }): SampleController {
  // Must run before the destructuring below, which would fail on undefined with another message
  // than the 'store' that callers get here.
  if (!isStore(fieldsOf(options).store)) throw new TypeError('store');
  const { store } = options;

  const seed = () => {
    for (const row of seedRows()) store.set(row.id, row);
  };
  const rows = () => {
    // Checked on each access and not in bind, so a caller can bind first and load saved rows
    // afterwards; the six are added only if the store is still empty at the first call.
    if (!(store.size > 0)) seed();
    const all: SampleItem[] = [];
    store.forEach((row) => void all.push(row));
    return all;
  };
  // Gives the stored row itself, because approve, pin and assignItemCode write to it. The
  // comparison is strict, so an id that is not a string finds no seeded document.
  const row = (id: unknown) => rows().find((candidate) => candidate.id === id);

  return {
    companyName,
    list: () => rows().map((item) => ({ ...item })),
    get(id) {
      const item = row(id);
      return item ? { ...item } : null;
    },
    approve(id) {
      const item = row(id);
      if (!item) return failure('NOT_FOUND');
      // This refuses a second approval too, since the document is then approved or submitted.
      if (item.status !== 'ready' && item.status !== 'waiting') return failure('NOT_WAITING');
      item.status = 'approved';
      return { ok: true, id: item.id, status: item.status };
    },
    async pin(id, pin) {
      // Comes before the lookup, so a bad PIN answers PIN_INVALID even when the id is unknown.
      if (typeof pin !== 'string' || !PIN.test(pin)) return failure('PIN_INVALID');
      const item = row(id);
      if (!item) return failure('NOT_FOUND');
      // Submitted is accepted as well, so a document can be signed again and its signature
      // replaced.
      if (item.status !== 'approved' && item.status !== 'submitted') return failure('NOT_APPROVED');
      const signature = await sampleSignature(item.id, pin);
      // Written only once the digest is there, so a failing hash leaves status and signature as
      // they were.
      Object.assign(item, { status: 'submitted', simulated: true, signature });
      return { ok: true, simulated: true, signature, id: item.id };
    },
    assignItemCode(id, given) {
      const item = row(id);
      if (!item) return failure('NOT_FOUND');
      // Anything that is not a string becomes empty and meets the same refusal as a blank code.
      const code = typeof given === 'string' ? given.trim() : '';
      if (!code) return failure('INVALID_ITEM_CODE');
      item.item_code = code;
      // A missing_code document returns to waiting from whatever status it has, so even a signed
      // one needs a new approval. Others move only from ready: an approved sample-valid takes the
      // new code and stays approved.
      if (item.status === 'ready' || item.kind === 'missing_code') item.status = 'waiting';
      return { ok: true, id: item.id, item_code: code, status: item.status };
    },
    // Invalid documents count only in total, and nocode overlaps the statuses. A new sample has 4
    // ready, 1 waiting and 1 invalid, which makes 6, and its one nocode document is among the
    // ready ones.
    summary() {
      const all = rows();
      const count = (status: SampleStatus) => all.filter((item) => item.status === status).length;
      return {
        total: all.length,
        waiting: count('waiting'),
        approved: count('approved'),
        submitted: count('submitted'),
        ready: count('ready'),
        nocode: all.filter((item) => item.kind === 'missing_code' && !item.item_code).length,
      };
    },
    reset() {
      // Clearing comes first so that rows with other ids go too. A store without clear only has
      // the six seeded ids overwritten.
      store.clear?.();
      seed();
      return { ok: true, total: SEED.length };
    },
  };
}

function isStore(value: unknown): boolean {
  const { get, set } = fieldsOf(value);
  return typeof get === 'function' && typeof set === 'function';
}

const failure = (error: string): Failure => ({ ok: false, error });

/** Tells documents and PINs apart, and says of itself that it signs nothing. */
async function sampleSignature(id: string, pin: string): Promise<string> {
  // The PIN's pattern allows no '|', so the last separator marks where the id ends and the PIN
  // begins.
  const digest = await sha256Hex(new TextEncoder().encode(`sample-sign|${id}|${pin}`));
  return `SAMPLE-NOT-A-SIGNATURE-${digest.slice(0, SIGNATURE_DIGITS)}`;
}
