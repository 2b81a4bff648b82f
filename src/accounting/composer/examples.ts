import { isTaxUntold } from '../../archive/document-gaps';
import { isVoid } from '../../quick-invoice/template';
import { digitsOf } from '../../shared/typed-figure';
import { type Direction, type LedgerDocument, tillsLast } from '../../tax-engine/ledger-document';
import { compareText } from '../../tax-engine/reading';

export interface Example {
  badge: string;
  doc: LedgerDocument;
}

const MOST_EXAMPLES = 6;
const MOST_OFFERED = 120;

const hasVat = ({ vatAmount }: LedgerDocument) => vatAmount > 0;
const isWithheld = ({ whtAmount }: LedgerDocument) => whtAmount > 0;
const isForeign = ({ currency = '' }: LedgerDocument) => currency !== '' && currency !== 'EGP';
const rinOf = ({ counterpartyRin }: LedgerDocument) => digitsOf(counterpartyRin);

/** In this order; each takes the newest document that is left and fits. */
const KINDS: readonly [badge: (doc: LedgerDocument) => string, fits: (doc: LedgerDocument) => boolean][] = [
  [() => 'آخر فاتورة', () => true],
  [() => 'شركة B2B · ق.م.ض 14%', (doc) => rinOf(doc).length === 9 && hasVat(doc) && !isWithheld(doc)],
  [() => 'بخصم تحت حساب الضريبة', isWithheld],
  [() => 'مستهلك نهائي B2C', (doc) => !rinOf(doc) && !doc.isExport && !isForeign(doc)],
  [
    (doc) => (isForeign(doc) ? `عملة ${doc.currency}` : 'معفاة / تصدير 0%'),
    (doc) =>
      doc.isExport === true || isForeign(doc) || (!hasVat(doc) && doc.netAmount > 0 && !isTaxUntold(doc)),
  ],
];

/** Earlier documents to copy, the newest first, and of them a few as different as they are. */
export function copyable(
  docs: readonly LedgerDocument[],
  direction: Direction,
): { examples: Example[]; offered: LedgerDocument[] } {
  const pool = docs
    .filter((doc) => (doc.direction || 'sale') === direction && !isVoid(doc.status))
    .sort((a, b) => tillsLast(a, b) || compareText(b.dateIssued, a.dateIssued));
  return { examples: examplesOf(pool), offered: pool.slice(0, MOST_OFFERED) };
}

function examplesOf(pool: readonly LedgerDocument[]): Example[] {
  const taken = new Set<string>();
  const examples: Example[] = [];
  const keyOf = ({ id, uuid, internalId }: LedgerDocument) => id || uuid || internalId;
  const isLeft = (doc: LedgerDocument) => keyOf(doc) !== '' && !taken.has(keyOf(doc));
  const take = (doc: LedgerDocument | undefined, badge: (doc: LedgerDocument) => string) => {
    if (!doc) return;
    taken.add(keyOf(doc));
    examples.push({ badge: badge(doc), doc });
  };
  for (const [badge, fits] of KINDS)
    take(
      pool.find((doc) => isLeft(doc) && fits(doc)),
      badge,
    );

  const nameOf = ({ counterpartyName }: LedgerDocument) => counterpartyName.trim().toLowerCase();
  const names = new Set(examples.map(({ doc }) => nameOf(doc)));
  for (const doc of pool) {
    if (examples.length >= MOST_EXAMPLES) break;
    if (!nameOf(doc) || names.has(nameOf(doc)) || !isLeft(doc)) continue;
    names.add(nameOf(doc));
    take(doc, () => 'عميل متكرر');
  }
  return examples;
}
