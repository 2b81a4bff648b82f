import type { ItemMap } from '../item-codes/item-map';
import { entryOf, isUsable } from '../item-codes/line-codes';
import type { ItemCodesState } from '../item-codes/records';
import { currencyOf } from '../queue/amounts';
import type { QueueItem } from '../queue/records';
import { digitsOf } from '../shared/typed-figure';
import { type LedgerDocument, tillsLast } from '../tax-engine/ledger-document';
import { compareText } from '../tax-engine/reading';
import { buyerOf } from './copied-form';
import type { Buyer } from './quick-form';
import { STARTERS, type Starter } from './starters';
import { type ComposerTemplate, isVoid, templateOf, templateToCopy } from './template';

/** What the device knows already, so that the owner writes little. */
export interface ComposerContext {
  codes: readonly KnownCode[];
  /** For a new line. Empty while the owner has no code: the invoice then waits for one. */
  defaultCode: string;
  /** Earlier invoices of different kinds. */
  diverse: readonly Example[];
  /** Earlier invoices, the newest first. */
  allDocs: readonly ComposerTemplate[];
  parties: readonly Buyer[];
  starters: readonly Starter[];
}

interface KnownCode {
  code: string;
  name: string;
}

export interface Example<T = ComposerTemplate> {
  badge: string;
  doc: T;
}

interface Sources {
  ledger: readonly LedgerDocument[];
  items: readonly QueueItem[];
  itemCodes: ItemCodesState | undefined;
  itemMap: ItemMap | undefined;
}

const MOST_DOCS = 100;
const MOST_EXAMPLES = 6;

/** In this order; each takes the newest invoice that is left and fits. */
const EXAMPLES: readonly [badge: string, fits: (doc: ComposerTemplate) => boolean][] = [
  ['آخر فاتورة', () => true],
  ['شركة B2B · 14%', (doc) => buyerOf(doc).buyerType === 'B' && !(Number(doc.whtAmount) > 0)],
  ['بخصم تحت حساب الضريبة', ({ whtAmount, whtRate }) => Number(whtAmount) > 0 || Number(whtRate) > 0],
  ['مستهلك B2C', (doc) => rinOf(doc) === '' && !doc.isExport],
  [
    'تصدير / 0%',
    ({ isExport, currency = 'EGP', vatAmount }) => isExport === true || currency !== 'EGP' || vatAmount === 0,
  ],
];
const OTHER_EXAMPLE = 'فاتورة سابقة';

export function composerContext({ ledger, items, itemCodes, itemMap }: Sources): ComposerContext {
  const codes = knownCodes(itemCodes, itemMap);
  const registered = (itemCodes?.codes ?? []).map(({ code, name_ar, name_en }) => ({
    code,
    name: name_ar || name_en || code,
  }));
  // For one that was credited in full the copy may stand, which only the owner can tell.
  const queued = items
    .filter(isCopyable)
    .map((item) => (item.awaits_copy ? templateToCopy(item) : templateOf(item)));
  const isQueued = queuedAmong(queued);
  const booked = ledger.filter((doc) => isSale(doc) && !isQueued(doc));
  const earlier = [...booked.map((doc) => withCodes(doc, itemMap)), ...queued].sort(newestFirst);
  const unique = firstOfNumbers(earlier);
  return {
    codes: [...firstBy([...codes, ...registered], ({ code }) => code).values()],
    defaultCode: codes[0]?.code ?? '',
    diverse: examples(unique),
    allDocs: unique.slice(0, MOST_DOCS),
    parties: firstOfBuyers(earlier).map(buyerOf),
    starters: STARTERS,
  };
}

/**
 * What a long ledger adds to the context: the sales that may be copied, and of the others the latest to each
 * buyer, whose lines nobody asks for.
 */
export function offeredSales(ledger: readonly LedgerDocument[]) {
  const sales = ledger.filter(isSale).sort(newestFirst);
  const unique = firstOfNumbers(sales);
  const copied = new Set([...unique.slice(0, MOST_DOCS), ...examples(unique).map(({ doc }) => doc)]);
  return { copied: [...copied], others: [...firstOfBuyers(sales)].filter((doc) => !copied.has(doc)) };
}

function firstOfNumbers<T extends ComposerTemplate>(docs: readonly T[]): T[] {
  return [...firstBy(docs, ({ internalId, uuid, id }) => internalId || uuid || id || '').values()];
}

function firstOfBuyers<T extends ComposerTemplate>(docs: readonly T[]): T[] {
  return [...firstBy(docs, ({ counterpartyName = '' }) => counterpartyName.trim().toLowerCase()).values()];
}

/** The owner's own codes, the chosen one first. A code that the tax authority still has to approve is none. */
function knownCodes({ picked, choices = [] }: ItemCodesState = {}, map: ItemMap = {}): KnownCode[] {
  const registered = [picked, ...choices].map((choice) => ({
    code: choice?.code?.trim() ?? '',
    name: choice?.name_ar || choice?.name_en,
  }));
  const mapped = Object.values(map)
    .filter(isUsable)
    .map(({ egs_code, description, external_code }) => ({
      code: egs_code.trim(),
      name: description || external_code,
    }));
  return [...firstBy([...registered, ...mapped], ({ code }) => code).values()].map(({ code, name }) => ({
    code,
    name: name || code,
  }));
}

/** Tells whether an invoice of the books is one of these, of which the queue has the whole document. */
function queuedAmong(queued: readonly ComposerTemplate[]): (doc: LedgerDocument) => boolean {
  const numberOf = ({ kind, internalId }: ComposerTemplate) => `${kind}\n${internalId}`;
  const uuids = new Set(queued.map(({ uuid }) => uuid));
  const numbers = new Map(queued.map((template) => [numberOf(template), template]));
  return (doc) => {
    const sameNumber = doc.internalId ? numbers.get(numberOf(doc)) : undefined;
    // Two ids of the portal are two invoices; one written by hand has none.
    const isSame = sameNumber !== undefined && (!sameNumber.uuid || !doc.uuid || doc.isManual === true);
    return isSame || (doc.uuid !== '' && uuids.has(doc.uuid));
  };
}

/** An older archive has no codes, but the owner may have tied one to the product's name. */
function withCodes(doc: LedgerDocument, map: ItemMap = {}): LedgerDocument {
  const lines = doc.lines?.map((line) => {
    const entry = line.code ? undefined : entryOf(map, line.desc.trim());
    return entry && isUsable(entry) ? { ...line, code: entry.egs_code } : line;
  });
  return lines ? { ...doc, lines } : doc;
}

function isSale({ direction, status }: LedgerDocument): boolean {
  return direction === 'sale' && !isVoid(status);
}

function isCopyable(item: QueueItem): boolean {
  return Boolean(item.document) && currencyOf(item) === 'EGP' && !isVoid(item.status, item.eta_status);
}

function newestFirst(one: ComposerTemplate, other: ComposerTemplate): number {
  return tillsLast(one, other) || compareText(other.dateIssued ?? '', one.dateIssued ?? '');
}

function examples<T extends ComposerTemplate>(docs: readonly T[]): Example<T>[] {
  const left = new Set(docs);
  const picked: Example<T>[] = [];
  const pick = (badge: string, doc: T | undefined) => {
    if (doc && left.delete(doc)) picked.push({ badge, doc });
  };
  for (const [badge, fits] of EXAMPLES) pick(badge, [...left].find(fits));
  for (const doc of [...left].slice(0, MOST_EXAMPLES - picked.length)) pick(OTHER_EXAMPLE, doc);
  return picked;
}

function rinOf({ counterpartyRin = '' }: ComposerTemplate): string {
  return digitsOf(counterpartyRin);
}

/** The first of each key; what has none is left out. */
function firstBy<T>(entries: readonly T[], keyOf: (entry: T) => string): Map<string, T> {
  const first = new Map<string, T>();
  for (const entry of entries) {
    const key = keyOf(entry);
    if (key && !first.has(key)) first.set(key, entry);
  }
  return first;
}
