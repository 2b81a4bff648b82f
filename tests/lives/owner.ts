import type { SentDocument } from '../world/tax-portal/gateway/sent-documents';
import type { Chance } from './chance';
import type { Invoice } from './computer';
import type { Life } from './life';
import {
  GONE,
  goesFromElsewhere,
  isCreditedElsewhere,
  isFollowedElsewhere,
  isLeavingElsewhere,
  isNewElsewhere,
  isOf,
  isOnPortal,
  isReplaced,
  isSame,
  isToGo,
  leftToGiveBack,
  notesOn,
  SETTLED,
  toGo,
} from './memory';

const COPY = 'انسخها كجديدة';
const MEND = 'صلّحها';
const COPY_RENUMBERED = 'انسخها برقم جديد';

/**
 * The owner goes through his invoices and does what each row advises, without asking himself whether that is right.
 * Tells what he did.
 */
export async function goThrough(life: Life, chance: Chance): Promise<string[]> {
  const done: string[] = [];
  for (const { item } of life.computer.invoices()) {
    // The one before may have changed it.
    const invoice = life.computer.invoices().find((one) => one.item.id === item.id);
    const [told, act] = (invoice && remedy(life, invoice, chance)) ?? [];
    if (!act) continue;
    done.push(`${told} ${invoice?.goods} (${item.internal_id})`);
    await act();
    await life.idle.rest();
    life.goOn();
  }
  return done;
}

type Act = [told: string, act: () => unknown];

function remedy(life: Life, invoice: Invoice, chance: Chance): Act | undefined {
  return (
    ownAnswer(life, invoice) ??
    afterChange(life, invoice, chance) ??
    writtenAnew(life, invoice) ??
    advised(life, invoice)
  );
}

/** What nobody but he can tell, and rows leave to him. */
function ownAnswer(life: Life, invoice: Invoice): Act | undefined {
  const { item, label, isLost, control, goods, isNote } = invoice;
  const rejectSent = (): Act | undefined =>
    !isNote &&
    ((isOnPortal(life, goods) && life.wasSentElsewhere(goods, item.internal_id)) ||
      goesFromElsewhere(life, item, (number) => number !== item.internal_id) ||
      (item.source !== 'manual' && isFollowedElsewhere(life, goods)))
      ? ['has sent from his other computer', () => control.reject([item.id])]
      : undefined;
  if (isLost) {
    const sent = invoice.buttons.has('رفض') && rejectSent();
    if (sent) return sent;
    // An attempt that the portal refused may be an older one.
    const copy = life.listed().find((paper) => isOf(paper, invoice) && paper.status !== 'Invalid');
    const told = copy ? 'finds on the portal' : 'misses on the portal';
    return [told, () => control.settle(item.id, copy !== undefined, copy?.uuid)];
  }
  const written = life.sheet.find(({ sale }) => sale.goods === goods)?.sale;
  if (written && !isNote && invoice.buttons.has('تعديل') && written.pieces !== invoice.pieces)
    return ['has corrected in his sheet', () => life.computer.edit(item, written.pieces)];
  const pieces = life.accountant.piecesOf(goods);
  const declared = life.declaredPieces(goods);
  const isOpen = ['new', 'approved'].includes(label.key) && !isNote;
  if (isOpen && pieces !== invoice.pieces && life.wasCorrectedElsewhere(goods))
    return ['has corrected at his other computer', () => life.computer.edit(item, pieces)];
  const ownPaper = !isNote && ofHimself(life, invoice);
  if (ownPaper && label.key === 'problem' && life.isNewsToCome(goods))
    return ['leaves for later', () => undefined];
  if (ownPaper && isWrongOnPortal(life, invoice, ownPaper))
    return [
      'takes back on the portal',
      () => {
        life.toCopy.add(item.id);
        life.takeBackOnPortal(ownPaper, { goods, pieces: declared });
      },
    ];
  if (label.key !== 'new') return undefined;
  // The copy of its invoice may have left out what it gives back: he sees it once all that his shop did is here.
  const isDoubtful = isNote && item.recalled;
  const invoices = life.computer.invoices().filter((one) => one.goods === goods && !one.isNote);
  if (isDoubtful && (life.isNewsToCome(goods) || invoices.some((one) => one.buttons.has(MEND))))
    return ['leaves for later', () => undefined];
  const isEnough = declared + toGo(life, (one) => invoices.some(isSame(one))) <= pieces;
  const mayBeOver = isDoubtful || (isNote && life.typedOnPortal(goods, 'c') !== undefined);
  if (mayBeOver && isEnough) return ['needs no more', () => control.reject([item.id])];
  const isFollowed = isNote && isFollowedElsewhere(life, goods);
  if (isFollowed && isNewElsewhere(life, invoice)) return ['leaves to his other computer', () => undefined];
  if (isFollowed || (isNote && (leftToGiveBack(life, invoice) ?? 1) <= 0))
    return ['gives back at his other computer', () => control.reject([item.id])];
  return rejectSent();
}

/** What stands there, and no row tells him of a change: he typed it there, or had written it before he corrected it. */
function ofHimself(life: Life, { goods, label, item }: Invoice): SentDocument | undefined {
  const typed = ['new', 'problem', 'rejected'].includes(label.key) && life.typedOnPortal(goods);
  if (typed) return typed;
  const isWritten = ['excel', 'manual'].includes(item.source ?? '') && !item.source_change && isAsked(item);
  return isWritten ? life.standing().find((paper) => isOf(paper, { item, goods })) : undefined;
}

/** It isn't what was sold, and nothing of his shop's is on the way that makes it right. */
function isWrongOnPortal(life: Life, { goods, label, item }: Invoice, paper: SentDocument): boolean {
  const declared = life.declaredPieces(goods);
  const open = life.everywhere().filter(isToGo(life));
  return (
    // A run finds what has the number of an open invoice there; of all else nobody but he may know.
    (['problem', 'rejected'].includes(label.key) || paper.internalId !== item.internal_id) &&
    declared > 0 &&
    declared !== life.accountant.piecesOf(goods) &&
    !open.some(notesOn(goods)) &&
    !isFollowedElsewhere(life, goods) &&
    !life.isNewsToCome(goods)
  );
}

/** His shop has changed what was sent. */
function afterChange(life: Life, invoice: Invoice, { next }: Chance): Act | undefined {
  const { computer } = life;
  const { item, buttons, control, goods, change } = invoice;
  const cancellable = life.cancellable(invoice);
  // Its row may not know yet that he has cancelled it on the portal's own page, or at his other computer.
  const isGone = invoice.cancellable && !life.standing().some(({ uuid }) => uuid === invoice.cancellable);
  const takesCredit = Boolean(change) && buttons.has('إشعار دائن');
  if (change === null || isGone || !(cancellable || takesCredit)) return undefined;
  const left = leftToGiveBack(life, invoice) ?? -change;
  // He sees to it at his other computer.
  if (
    (change < 0 ? left <= 0 : isCreditedElsewhere(life, goods)) ||
    isFollowedElsewhere(life, goods) ||
    !life.isHisTask(`change of ${goods}`, item.source_change?.total)
  )
    return ['knows of', () => control.seeChange(item.id)];
  // First he sees to the note that the portal refused: its row has an answer for it, too.
  const isRefused = ({ label, ...one }: Invoice) =>
    one.isNote && one.goods === goods && one.item.source === 'manual' && label.key === 'problem';
  if (computer.invoices().some(isRefused)) return ['sees first to the note on', () => undefined];
  const isLess = change < 0;
  if (takesCredit && (!cancellable || (isLess && next() < 0.5))) {
    const credited = isLess
      ? Math.min(-change, left)
      : life.declaredPieces(goods) - toGo(life, notesOn(goods));
    // Where his shop's note is on its way, too, he waits until the row tells what is left to copy.
    const isNoted = toGo(life, (one) => notesOn(goods)(one) && one.item.source !== 'manual') > 0;
    const copiesAtOnce = next() < 0.5 && !isNoted;
    // The row may be told, or see for itself what he has done; what he gave back elsewhere it doesn't see.
    const tellsRow = next() < 0.5 || credited < invoice.pieces;
    const credit = async () => {
      await computer.credit(item, credited);
      // Its row tells by then what is left to copy.
      const now = computer.invoices().find(isSame(invoice));
      if (!isLess && copiesAtOnce) await computer.copy(now?.item.source_change ? now.item : item);
      if (isLess || (copiesAtOnce && tellsRow)) await control.seeChange(item.id);
    };
    return [`credits ${credited} of`, credit];
  }
  life.toCopy.add(item.id);
  return ['cancels', () => control.cancel(item.id, cancellable, '')];
}

/** Its row asks him whether what the portal has is this sale. */
function isSameSale(life: Life, { item, label, goods, isNote }: Invoice): boolean {
  const isTyped = label.key === 'problem' && !isNote && life.typedOnPortal(goods) !== undefined;
  if (!(isAsked(item) || isTyped) || !(isNote || isOnPortal(life, goods))) return false;
  return life.standing().some(({ document, typeName, internalId }) => {
    // Several notes may give back from one sale.
    const isMeant = isNote ? typeName === 'c' && item.error_text?.endsWith(` ${internalId}`) : true;
    return isMeant && document.includes(`"${goods}"`);
  });
}

const isAsked = ({ error_text = '' }: Invoice['item']) => /^(NUMBER_TAKEN|SENT_RENUMBERED)/.test(error_text);

function isCopyOffered(life: Life, goods: string): boolean {
  return life.computer.invoices().some((one) => one.goods === goods && one.buttons.has(COPY));
}

/** Nothing of the sale counts any more, or its number is taken: what no button of its row does for him. */
function writtenAnew(life: Life, invoice: Invoice): Act | undefined {
  const { item, label, buttons, goods, control } = invoice;
  const pieces = life.accountant.piecesOf(goods);
  if (pieces === 0 || buttons.has(COPY) || buttons.has(COPY_RENUMBERED)) return undefined;
  // As he was told when he cancelled it, unless another one has taken its place.
  const isLeft = life.toCopy.has(item.id) && !isReplaced(life, goods) && !isCopyOffered(life, goods);
  if (GONE.includes(label.key) && isLeft && !isNewElsewhere(life, invoice)) {
    // His shop may change it back unheard: then nobody could tell what it says from what he has corrected himself.
    if (pieces !== invoice.pieces && life.isNewsToCome(goods)) return ['leaves for later', () => undefined];
    const copy = () => {
      life.toCopy.delete(item.id);
      life.takeUp(`copy of ${item.internal_id}`);
      return life.computer.copy(item, pieces);
    };
    return [`copies ${pieces} of`, copy];
  }
  const row = life.sheet.find(({ sale }) => sale.goods === goods);
  if (!row || label.key !== 'problem' || !isAsked(item) || isSameSale(life, invoice)) return undefined;
  if (isFollowedElsewhere(life, goods))
    return ['has written anew at his other computer', () => control.reject([item.id])];
  const renumber = async () => {
    row.number += '-2';
    await life.uploadSheet();
    await control.reject([item.id]);
  };
  return ['gives another number in his sheet to', renumber];
}

function advised(life: Life, invoice: Invoice): Act | undefined {
  const { computer, accountant } = life;
  const { item, label, buttons, goods, isNote } = invoice;
  const pieces = accountant.piecesOf(goods);
  if (label.key === 'new') return ['approves', () => computer.send('q-approve', { ids: [item.id] })];
  // First he writes its invoice anew: the refund is for that one, too.
  if (isNote && item.source !== 'manual' && isCopyOffered(life, goods)) return undefined;
  // The portal may yet refuse what his shop gives back: then something is left that no copy is for.
  const isLeaving = (one: Invoice) =>
    notesOn(goods)(one) && one.item.source !== 'manual' && ['entering', 'sent'].includes(one.label.key);
  if (buttons.has(COPY) && label.key === 'valid' && computer.invoices().some(isLeaving))
    return ['copies later', () => undefined];
  // That one may be lost before it has sent it.
  if (buttons.has(COPY_RENUMBERED) && isLeavingElsewhere(life, invoice)) return undefined;
  if (buttons.has(MEND) && pieces && !isNote)
    return [`mends to ${pieces}`, () => computer.edit(item, pieces)];
  const tries = life.tries.get(item.id) ?? 0;
  life.tries.set(item.id, tries + Number(buttons.has('جرّب تاني')));
  // The sale doesn't stand twice without it, now or once what he wrote anew is through.
  const isInvoice = (one: Invoice) => one.goods === goods && !one.isNote;
  const coming = toGo(life, isInvoice);
  const isTwice = life.invoicesLeft(goods) + Math.sign(coming) > 1;
  const isUnneeded = isNote && !isTwice && life.declaredPieces(goods) + coming <= pieces;
  const givesUp = isNote ? isUnneeded && (tries > 2 || item.source === 'manual') : pieces === 0;
  const isSame = isSameSale(life, invoice);
  const isHis = () =>
    buttons.has(COPY)
      ? !isReplaced(life, goods) && life.isHisTask(`copy of ${item.internal_id}`)
      : // Under a number that the portal has taken it doesn't go from there, either.
        !goesFromElsewhere(life, item, (number) => !isAsked(item) || number !== item.internal_id) &&
        !isFollowedElsewhere(life, goods) &&
        life.isHisTask(item.id);
  const isToCopy = buttons.has(COPY) || buttons.has(COPY_RENUMBERED) || life.isBegunElsewhere(item.id);
  const isDone = isSame || (isToCopy && !isHis());
  const offered: [text: string, told: string, isMeant?: boolean][] = [
    [COPY, 'copies', pieces > 0 && (isSame || !isDone)],
    ['رفض', 'rejects what was sent before,', isDone],
    [COPY_RENUMBERED, 'copies under a new number', !givesUp],
    ['ارفضها', 'rejects'],
    ['جرّب تاني', 'tries again', !givesUp && !isDone],
    ['رفض', 'rejects', buttons.has(MEND) || givesUp],
    ['تمام، شفتها', 'has seen', SETTLED.includes(label.key)],
  ];
  const [text, told] = offered.find(([name, , isMeant = true]) => isMeant && buttons.has(name)) ?? [];
  if (!text || !told) return undefined;
  const act = () => {
    if (text === COPY || text === COPY_RENUMBERED) life.toCopy.delete(item.id);
    if (text === COPY) life.takeUp(`change of ${goods}`, item.source_change?.total);
    return buttons.get(text)!();
  };
  return [told, act];
}

/** The troubles are over, and he does all that is left to do. Tells what waits all the same. */
export async function settle(life: Life, chance: Chance, tell: (line: string) => void): Promise<string[]> {
  life.endTroubles();
  for (let round = 0; round < 9; round++) {
    await life.pass(round % 4 === 3 ? 25 * 60 : 31);
    const done: string[] = [];
    for (const _ of life.computers) {
      done.push(...(await goThrough(life, chance)));
      if (life.computers.length > 1) await life.changeSeat();
    }
    if (done.length > 0) tell(`the owner ${done.join(', ')}`);
    else if (round > 4) break;
  }
  return life.everywhere().flatMap(waiting);
}

function waiting({ label, change, goods, item, reasons, buttons }: Invoice): string[] {
  if (SETTLED.includes(label.key) && change === null) return [];
  const why = [label.text, ...reasons.map(({ text }) => text)].join(' · ');
  return [`${goods} (${item.internal_id}) waits: ${why} [${[...buttons.keys()].join()}]`];
}
