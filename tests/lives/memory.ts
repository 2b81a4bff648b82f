import type { SentDocument } from '../world/tax-portal/gateway/sent-documents';
import type { Invoice } from './computer';
import type { Life } from './life';

/** What the owner keeps in mind of his sales, beyond the row before him. */

/** Nothing more is to be done about these. */
export const GONE: readonly string[] = ['cancelled', 'rejected'];
export const SETTLED: readonly string[] = ['valid', ...GONE];

/** His computers give one number to different sales. */
export function isOf(
  { internalId, document }: SentDocument,
  { item, goods }: Pick<Invoice, 'item' | 'goods'>,
): boolean {
  return internalId === item.internal_id && document.includes(`"${goods}"`);
}

/** That the portal has yet to get: a row may not know yet that its document is there. */
export function isToGo(life: Life): (one: Invoice) => boolean {
  const there = life.standing();
  return (one) => !SETTLED.includes(one.label.key) && !there.some((paper) => isOf(paper, one));
}

/** In pieces, what he has of these at this computer that the portal has yet to get. */
export function toGo(life: Life, isMeant: (one: Invoice) => boolean): number {
  const open = life.computer.invoices().filter(isToGo(life)).filter(isMeant);
  return open.reduce((sum, { pieces }) => sum + pieces, 0);
}

export const notesOn = (goods: string) => (one: Invoice) => one.isNote && one.goods === goods;

/** What he gives back in full before he writes it anew isn't what he wrote anew. */
export function isOnPortal(life: Life, goods: string): boolean {
  const isOwnNote = (one: Invoice) => notesOn(goods)(one) && one.item.source === 'manual';
  return life.declaredPieces(goods) > toGo(life, isOwnNote);
}

/**
 * The sale counts on the portal, or is on its way there. What his shop told his other computer, and he hasn't looked at
 * there, isn't.
 */
export function isReplaced(life: Life, goods: string): boolean {
  const [here = [], ...others] = life.computers.map(({ pages }) => pages.invoices());
  const decided = others.flat().filter(({ item, label }) => item.source === 'manual' || label.key !== 'new');
  const open = [...here, ...decided].filter(isToGo(life));
  return isOnPortal(life, goods) || open.some((one) => one.goods === goods && !one.isNote);
}

/**
 * How many pieces too many will be declared with what he or his shop gives back at his other computer or on the portal's
 * own page, and without what this row offers to give back; undefined where nothing is given back there.
 */
export function leftToGiveBack(life: Life, { goods, item }: Invoice): number | undefined {
  // What his shop gives back of a sale that he wrote anew here he leaves to this computer.
  const isAnewHere = life.computer.invoices().some(isCopyOf(goods));
  const isLeftToCopy = (one: Invoice) =>
    (item.source === 'manual' || (isAnewHere && isOnlyElsewhere(life)(one))) &&
    one.isNote &&
    one.item.source !== 'manual' &&
    one.label.key === 'new';
  const everywhere = life.everywhere().filter((one) => !isLeftToCopy(one));
  // One that he gave up here, or that was refused, may have gone through there.
  const failed = life.computer.invoices().filter(({ label }) => ['rejected', 'problem'].includes(label.key));
  const isElsewhere = (one: Invoice) =>
    notesOn(goods)(one) &&
    (isOnlyElsewhere(life)(one) || (one.label.key === 'valid' && failed.some(isSame(one))));
  if (!everywhere.some(isElsewhere) && !life.typedOnPortal(goods, 'c')) return undefined;
  const open = everywhere
    .filter((one) => one.goods === goods && one.item.id !== item.id)
    // What goes under another number from his other computer doesn't go from here.
    .filter((one) => isToGo(life)(one) && !life.isBegunElsewhere(one.item.id));
  const coming = open.filter((one, index) => open.findIndex(isSame(one)) === index);
  const sum = coming.reduce((pieces, one) => pieces + (one.isNote ? -one.pieces : one.pieces), 0);
  return life.declaredPieces(goods) + sum - life.accountant.piecesOf(goods);
}

/** The row of what he wrote anew at his other computer tells there what becomes of the sale. */
export function isFollowedElsewhere(life: Life, goods: string): boolean {
  return life.everywhere().filter(isOnlyElsewhere(life)).some(isCopyOf(goods));
}

/** Only the row at his other computer knows what he gave back there, and so what is left. */
export function isCreditedElsewhere(life: Life, goods: string): boolean {
  const isOwnNote = (one: Invoice) => notesOn(goods)(one) && one.item.source === 'manual';
  return life.everywhere().filter(isOnlyElsewhere(life)).some(isOwnNote);
}

const isCopyOf = (goods: string) => (one: Invoice) =>
  one.goods === goods && !one.isNote && one.item.source === 'manual';

function isOnlyElsewhere(life: Life): (one: Invoice) => boolean {
  const here = life.computer.invoices();
  const isOpen = ({ label }: Invoice) => !GONE.includes(label.key);
  return (one) => isOpen(one) && !here.some(isSame(one));
}

export const isSame = (one: Invoice) => (other: Invoice) => other.item.id === one.item.id;

/** He has yet to decide about it at his other computer. */
export const isNewElsewhere = (life: Life, invoice: Invoice) =>
  atOthers(life, invoice).some(({ label }) => label.key === 'new');

/** He has approved it there, and the portal has yet to get it. */
export const isLeavingElsewhere = (life: Life, invoice: Invoice) =>
  atOthers(life, invoice)
    .filter(isToGo(life))
    .some(({ label }) => !['new', 'problem'].includes(label.key));

function atOthers(life: Life, invoice: Invoice): Invoice[] {
  const others = life.computers.slice(1).flatMap(({ pages }) => pages.invoices());
  return others.filter(isSame(invoice));
}

/** He has approved it at his other computer, where it may have a number that its shop has changed since. */
export function goesFromElsewhere(
  life: Life,
  { id }: Invoice['item'],
  isNumber: (number?: string) => boolean = () => true,
): boolean {
  const there = life.standing();
  // Its row may not know yet that he has cancelled it on the portal's own page.
  const isGoing = (one: Invoice) =>
    one.label.key === 'valid'
      ? there.some((paper) => isOf(paper, one))
      : !['new', 'problem', ...GONE].includes(one.label.key);
  return life
    .everywhere()
    .some((one) => one.item.id === id && isNumber(one.item.internal_id) && isGoing(one));
}
