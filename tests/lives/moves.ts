/*
 * Holds the table of moves from which a seeded life is put together. A move looks for something it
 * can happen to in the present state of the life, draws its details from the chance it is given,
 * and acts on the simulated shop, portal or computer. Where a sale, a purchase or a payment really
 * comes about, the accountant hears of it too, so that the books can be held against his figures
 * at the end. What play returns becomes a line of the story, and undefined makes the caller drop
 * the move. The name of the goods ties a sale to its orders, rows and notes.
 */
import type { Chance } from './chance';
import type { Invoice } from './computer';
import { CODE, PIECE, VAT } from './goods';
import type { Life } from './life';
import { isFollowedElsewhere } from './memory';
import { goThrough } from './owner';

interface Move {
  /**
   * How many times the move is put into the list that lives draw from: 8 gives it eight entries.
   * Changing this number, or the order of the moves in the table, shifts that list, and a seed
   * noted earlier then lives another life.
   */
  often: number;
  /** Tells of what it was; nothing where it couldn't happen. */
  play(life: Life, chance: Chance): string | undefined | Promise<string | undefined>;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/**
 * 5 is missing, as it is kept for the invoice that the owner types on the portal itself: no
 * quantity drawn from here equals that one. A refund can still bring a 6 down to 5.
 */
const PIECES = [1, 2, 3, 4, 6];
const NILE = { party: 'Nile', taxNumber: '987654321' };

/** All that may happen in an owner's life. */
export const MOVES: Readonly<Record<string, Move>> = {
  'the shop sells': {
    often: 3,
    play({ accountant, shop, orders, now }, { of }) {
      const sale = accountant.sells(of(PIECES));
      // The id is worked out before the push and the length is read after it, so both name the
      // same order: with two orders there, the new one gets id 3, and the length is then 3. Later
      // moves change the pieces on this very sale object, without another call to the accountant.
      orders.push({ id: orders.length + 1, sale, isRefunded: false });
      shop.sell(orders.length, now, contentOf(sale));
      return `${sale.pieces} of ${sale.goods}`;
    },
  },
  'the shop corrects an order': {
    often: 4,
    play({ shop, orders, now }, { of }) {
      // Cancelled orders have 0 pieces and drop out. After a refund `pieces` is what is left,
      // while contentOf would send it as the quantity ordered, so refunded orders aren't corrected
      // any more.
      const order = of(orders.filter(({ sale, isRefunded }) => sale.pieces && !isRefunded));
      if (!order) return;
      order.sale.pieces = of(PIECES);
      shop.change(order.id, now, contentOf(order.sale));
      return `${order.sale.pieces} of ${order.sale.goods}`;
    },
  },
  'the shop takes something back': {
    often: 2,
    play({ shop, orders, now }, { of }) {
      const order = of(orders.filter(({ sale }) => sale.pieces));
      if (!order) return;
      // One piece goes back at a time, and an order may come up again: one of 3 pieces can be
      // refunded three times. At 0 the filters of the shop's moves no longer find it.
      order.sale.pieces--;
      order.isRefunded = true;
      shop.refund(order.id, 1, now);
      return `1 of ${order.sale.goods}`;
    },
  },
  'the shop cancels an order': {
    often: 1,
    play({ shop, orders, now }, { of }) {
      const order = of(orders.filter(({ sale }) => sale.pieces));
      if (!order) return;
      // Zero pieces is the mark of a cancelled order here. The shop gets only the new status, not
      // an order with a quantity of 0.
      order.sale.pieces = 0;
      shop.change(order.id, now, { status: 'cancelled' });
      return order.sale.goods;
    },
  },
  'the shop renumbers an order': {
    often: 1,
    play({ shop, orders, now }, { of }) {
      const order = of(orders.filter(({ sale }) => sale.pieces));
      if (!order) return;
      // The number follows from the id, so renumbering order 3 a second time gives W-3 again.
      const number = `W-${order.id}`;
      shop.change(order.id, now, { number });
      return `${order.sale.goods} are ${number} now`;
    },
  },

  'the owner writes an invoice': {
    often: 2,
    async play({ accountant, computer }, { of }) {
      const sale = accountant.sells(of(PIECES));
      const isApproved = of([true, true, false]);
      await computer.writeInvoice(sale, isApproved);
      return `${sale.pieces} of ${sale.goods}${isApproved ? '' : ', to be approved later'}`;
    },
  },
  'the owner corrects a written invoice that waits': {
    often: 1,
    async play(life, { of }) {
      const { accountant, computer } = life;
      // What his shop sold he corrects there.
      const isOrder = ({ goods }: Invoice) => life.orders.some(({ sale }) => sale.goods === goods);
      const isOpen = (one: Invoice) =>
        isWritten(one) && !isOrder(one) && life.declaredPieces(one.goods) === 0;
      // With nothing to choose from, the empty object leaves `item` and `goods` undefined, and the
      // move comes to nothing before anything has changed.
      const { item, goods } = of(computer.invoices().filter(isOpen)) ?? {};
      const sale = accountant.sales.find((one) => one.goods === goods);
      if (!item || !sale) return;
      sale.pieces = of(PIECES);
      life.correctedHere(sale.goods);
      await computer.edit(item, sale.pieces);
      return `${sale.pieces} of ${sale.goods}`;
    },
  },
  'the owner cancels an invoice on the portal, to copy it': {
    often: 2,
    async play(life, { of }) {
      const invoice = of(standing(life));
      if (!invoice) return;
      const { control, item, goods } = invoice;
      const cancellable = life.cancellable(invoice);
      if (!cancellable) return;
      life.toCopy.add(item.id);
      const document = life.portal.sent.all.find(({ uuid }) => uuid === cancellable)!;
      // Both ways cancel the same document, whose uuid is in `cancellable`. The second changes
      // only its status at the portal and tells no row of it, so that a row can lag behind what
      // the portal has.
      const way = of(['from his table', "on the portal's own page"]);
      if (way === 'from his table') await control.cancel(item.id, cancellable, '');
      else document.status = 'Cancelled';
      return `${goods}, ${way}`;
    },
  },
  'the owner credits an invoice in full, and writes it anew': {
    often: 2,
    async play(life, { of }) {
      const invoice = of(standing(life).filter(({ change }) => change === null));
      if (!invoice) return;
      const { item, pieces, goods } = invoice;
      // The accountant isn't told, since nothing changes in what was sold: of 4 pieces, 4 are
      // given back and 4 written anew, which leaves 4.
      await life.computer.credit(item, pieces);
      await life.computer.copy(item, pieces);
      return `${pieces} of ${goods} (${item.internal_id})`;
    },
  },
  'the owner copies an invoice for another customer': {
    often: 2,
    async play({ accountant, computer }, { of }) {
      // Any invoice will do as a pattern, whatever its state, because the copy stands for a new
      // sale with goods of its own.
      const invoice = of(computer.invoices().filter(({ isNote }) => !isNote));
      if (!invoice) return;
      const sale = accountant.sells(of(PIECES));
      await computer.copyFor(invoice.item, `Buyer of ${sale.goods}`, sale);
      return `${sale.pieces} of ${sale.goods}, from ${invoice.goods} (${invoice.label.key})`;
    },
  },
  'the owner types on the portal itself what waits here': {
    often: 2,
    play(life, { of }) {
      // The portal takes no number twice, also after a cancellation.
      const used = new Set(life.portal.sent.all.map(({ internalId }) => internalId));
      // His other computer may give its number to an equal sale: nobody could tell there that this one isn't that.
      const isNumberedTwice = ({ source }: Invoice['item']) =>
        source === 'manual' && life.computers.length > 1;
      // What he types must be right by itself: the row has to show as many pieces as the
      // accountant counts. A row that still says 3 after the sale went to 4 is passed over, as is
      // one whose goods are already declared in part.
      const isOpen = ({ item, label, goods, pieces, isNote }: Invoice) =>
        ['new', 'approved'].includes(label.key) &&
        !isNote &&
        !isNumberedTwice(item) &&
        !used.has(item.internal_id!) &&
        life.declaredPieces(goods) === 0 &&
        life.accountant.piecesOf(goods) === pieces;
      const { item, goods, pieces } = of(life.computer.invoices().filter(isOpen)) ?? {};
      if (!item || !goods || !pieces) return;
      life.typeOnPortal({ goods, pieces }, item.internal_id!, item.document!.receiver!.name!);
      return `${pieces} of ${goods} (${item.internal_id})`;
    },
  },
  'the owner types an invoice on the portal itself': {
    often: 1,
    async play(life) {
      // Of an equal one under the number of the next that he writes here nobody could tell that it is another.
      const sale = life.accountant.sells(5);
      const number = await life.computer.nextNumber();
      life.typeOnPortal(sale, number, 'Mona');
      return `${sale.pieces} of ${sale.goods} (${number})`;
    },
  },
  'the owner uploads his sheet of sales': {
    often: 2,
    async play(life, { of }) {
      const { accountant, sheet, now } = life;
      // None may be new, and then the old rows are simply uploaded once more. The sheet can be
      // empty below only if nothing was sold here either, so no sale is counted without being
      // uploaded.
      const fresh = Array.from({ length: of([0, 1, 2]) }, () => accountant.sells(of(PIECES)));
      // Rows of one upload share `now`, and their index keeps their numbers apart.
      for (const [row, sale] of fresh.entries())
        sheet.push({ number: `F-${now}-${row}`, day: now.slice(0, 10), sale });
      if (sheet.length === 0) return;
      await life.uploadSheet();
      return `${sheet.length} rows, new are ${fresh.map(({ goods, pieces }) => `${pieces} of ${goods}`)}`;
    },
  },
  'the owner corrects a row of his sheet, and uploads it': {
    often: 1,
    async play(life, { of }) {
      // What he wrote anew at his other computer may leave as it is at any time.
      const isOpen = ({ sale: { goods } }: Life['sheet'][number]) =>
        life.declaredPieces(goods) === 0 && !isFollowedElsewhere(life, goods);
      const { sale } = of(life.sheet.filter(isOpen)) ?? {};
      if (!sale) return;
      // The row in the sheet holds this sale object, so it goes up again under its old number with
      // the new pieces.
      sale.pieces = of(PIECES);
      await life.uploadSheet();
      return `${sale.pieces} of ${sale.goods}`;
    },
  },
  'the owner lets new invoices be approved by themselves': {
    often: 1,
    async play({ computer }, { of }) {
      const mode = of(['auto', 'review']);
      await computer.send('set-mode', { mode });
      return mode === 'auto' ? 'from now on' : 'no more';
    },
  },
  "the owner's token": {
    often: 1,
    play(life, { of }) {
      const isThere = of([true, false]);
      if (isThere) life.insertToken();
      else life.takeTokenOut();
      return isThere ? 'is in its place' : 'is taken out';
    },
  },
  'the owner goes through his invoices': {
    often: 8,
    // A round in which he did nothing joins to an empty text, which becomes undefined, and so
    // takes no time in the life.
    play: async (life, chance) => (await goThrough(life, chance)).join(', ') || undefined,
  },
  'the owner sells on paper, and types it in his books': {
    often: 1,
    async play({ accountant, computer, typed, now, month }, { of }) {
      const pieces = of(PIECES);
      accountant.sellsElsewhere(month, pieces);
      const number = of([undefined, `P-${now}`]);
      const sale = { direction: 'sale' as const, ...(number && { number }), party: 'Mona', taxNumber: '' };
      // `typed` leads from an entry in the books to the uuid of the portal's document for the same
      // deal. A sale on paper has no such document.
      typed.set(await computer.enter({ ...sale, pieces }), '');
      return `${pieces} pieces under ${number ?? 'the proposed number'}`;
    },
  },
  'the till sells': {
    often: 3,
    play({ accountant, portal, now, month }, { of }) {
      const [count, pieces] = [of([1, 1, 4]), of([1, 1, 2])];
      const receipts = portal.past.receipts!;
      const vat = pieces * PIECE * VAT;
      // Each receipt is counted by itself: 4 times 2 pieces are four receipts and 8 pieces with
      // the accountant. The uuid comes from the growing length of the list, so it has to be read
      // inside the loop.
      for (let sold = 0; sold < count; sold++) {
        accountant.sellsElsewhere(month, pieces);
        const uuid = `T-${receipts.length + 1}`;
        receipts.push({ uuid, issuedAt: `${now}Z`, total: pieces * PIECE + vat, vat });
      }
      return `${count} times ${pieces} pieces`;
    },
  },
  'the owner looks at his books': {
    often: 1,
    play: async (life) => `and answers ${await life.lookAtBooks()} questions`,
  },

  'a supplier delivers with an invoice on paper, which the owner types in his books': {
    often: 1,
    async play({ accountant, computer, typed, now, month }, { of }) {
      const pieces = of(PIECES);
      accountant.buys(month, pieces);
      typed.set(await computer.enter({ direction: 'purchase', number: `S-${now}`, ...NILE, pieces }), '');
      return `${pieces} pieces`;
    },
  },
  'a supplier delivers with an invoice on the portal': {
    often: 1,
    play({ accountant, portal, now, month }, { of }) {
      const pieces = of(PIECES);
      accountant.buys(month, pieces);
      const { all } = portal.past;
      const name = { uuid: `BOUGHT${all.length}`, internalId: `N-${all.length}` };
      // Past documents carry their amounts in piastres, a hundred to the pound. The moves that
      // type them in divide by 100 and PIECE again, so 3 pieces come back as 3.
      const piastres = pieces * PIECE * 100;
      const amounts = { net: piastres, vat: piastres * VAT, isBare: false };
      all.push({ ...name, ...amounts, isSent: false, issuedAt: `${now}Z`, status: 'Valid' });
      return `${pieces} pieces`;
    },
  },
  'the owner types what the portal has, too': {
    often: 1,
    async play({ computer, portal, typed }, { of }) {
      // These are the uuids of what has been typed before, here or in the move for late entries,
      // so neither types a document that the other has already entered. The accountant isn't told
      // in either, because the deal itself was counted when it was made.
      const known = [...typed.values()];
      const bought = portal.past.all.map(({ uuid, internalId, net, issuedAt }) => ({
        ...{ uuid, direction: 'purchase' as const, number: internalId, pieces: net / 100 / PIECE },
        ...{ ...NILE, day: issuedAt.slice(0, 10) },
      }));
      // Only valid documents of type i count, in either case of the letter. Their total is in
      // pounds and includes the tax, so it is divided by 1 + VAT before PIECE; rounding removes
      // what the division of fractions leaves over.
      const sold = portal.sent.all.flatMap(
        ({ uuid, internalId, status, typeName, buyer, total, dateTimeIssued }) =>
          status === 'Valid' && /^i$/i.test(typeName)
            ? {
                ...{ uuid, direction: 'sale' as const, number: internalId, party: buyer, taxNumber: '' },
                ...{ pieces: Math.round(total / (1 + VAT) / PIECE), day: dateTimeIssued.slice(0, 10) },
              }
            : [],
      );
      const { uuid, ...document } = of([...bought, ...sold].filter((one) => !known.includes(one.uuid))) ?? {};
      if (!uuid || !document.direction) return;
      typed.set(await computer.enter(document), uuid);
      return `the ${document.direction} ${document.number}`;
    },
  },
  'the owner types late what his supplier has on the portal': {
    often: 2,
    async play({ computer, portal, typed }, { of }) {
      // Date.now is the faked clock, so the 20 days are days of this life. Number and day aren't
      // handed to the form, which leaves the supplier and the amount to tie the entry to its
      // document.
      const isOpen = ({ uuid, issuedAt }: (typeof portal.past.all)[number]) =>
        ![...typed.values()].includes(uuid) && Date.now() - Date.parse(issuedAt) < 20 * DAY;
      const { uuid, net } = of(portal.past.all.filter(isOpen)) ?? {};
      if (!uuid || !net) return;
      typed.set(await computer.enter({ direction: 'purchase', ...NILE, pieces: net / 100 / PIECE }), uuid);
      return `${uuid}, under the number and day that the form proposes`;
    },
  },
  'the owner hires somebody': {
    often: 1,
    async play({ accountant, computer, month, now }, { of }) {
      const pay = of([4000, 5000]);
      // The moment of hiring serves as the name of the employee, by which a later raise finds the
      // pay again.
      accountant.paysMonthly(now, month, pay);
      await computer.hire(now, pay, month);
      return `for ${pay}`;
    },
  },
  'the owner raises the pay': {
    often: 2,
    async play({ accountant, computer, month }, { of }) {
      const from = of([month, monthAfter(month)]);
      // Months are compared as text, which puts them in order because the year comes first and the
      // month has two digits. Somebody hired this month can get a raise only from the next one on,
      // and an employee without a first month counts as hired earlier.
      const employee = of((await computer.staff()).filter(({ firstMonth = '' }) => firstMonth < from));
      if (!employee) return;
      // At his other computer he enters the same raise once more.
      const pay = accountant.payFrom(employee.name, from) ?? of([6000, 7000, 8000]);
      accountant.paysMonthly(employee.name, from, pay);
      await computer.raise(employee, pay, from);
      return `of ${employee.name} to ${pay} from ${from} on`;
    },
  },
  'the owner pays for something without an invoice': {
    often: 1,
    async play({ accountant, computer, month }, { of }) {
      const amount = of([100, 250]);
      accountant.pays(month, amount);
      await computer.spend(amount);
      return `${amount} pounds`;
    },
  },

  "the portal's lists are late": {
    often: 1,
    play({ portal }, { of }) {
      const minutes = of([0, 15, 45, 100]);
      // The lag is kept in milliseconds: 45 minutes are 45 * 60,000 = 2,700,000. A draw of 0 ends
      // the delay.
      portal.sent.lagMs = minutes * MINUTE;
      return `by ${minutes} minutes`;
    },
  },
  'what is submitted from now on': {
    often: 1,
    play({ portal }, { of }) {
      const verdict = of(['Valid', 'Invalid', 'Submitted']);
      portal.sent.verdict = verdict;
      return { Valid: 'is valid', Invalid: 'is invalid', Submitted: 'waits to be judged' }[verdict];
    },
  },
  'the answer to the next submission': {
    often: 2,
    play(life) {
      life.losesAnswer = true;
      return 'will be lost';
    },
  },
  "the portal's page": {
    often: 1,
    play({ world }) {
      // One more character makes the page differ from each one before it, however often this
      // happens.
      world.page += '+';
      return 'is loaded anew';
    },
  },
  'all troubles with the portal': {
    often: 1,
    play(life) {
      life.endTroubles();
      return 'are over';
    },
  },

  'time passes': {
    often: 9,
    async play(life, { of }) {
      // In minutes, up to four days: 96 * 60 = 5760. The 6 stands twice in the list, which favours
      // short waits.
      const minutes = of([6, 6, 31, 180, 24 * 60, 48 * 60, 96 * 60]);
      await life.pass(minutes);
      return `${minutes} minutes`;
    },
  },
  'the browser': {
    often: 1,
    async play(life) {
      await life.start();
      return 'starts anew';
    },
  },
  'the computer': {
    often: 1,
    async play(life) {
      await life.loseComputer();
      return 'is lost, and the owner goes on with a new one';
    },
  },
  'the owner sits down at his other computer': {
    often: 2,
    async play(life) {
      // Has to be read before the seat changes: with the second computer added, the length would
      // no longer tell that it was new.
      const isNew = life.computers.length === 1;
      await (isNew ? life.addComputer() : life.changeSeat());
      return isNew ? 'it is new' : 'he has been there before';
    },
  },
};

/**
 * Written by hand and not yet approved. The moves above may use this constant, because they run
 * only once the whole module has been loaded.
 */
const isWritten = ({ item, label, isNote }: Invoice) =>
  item.source === 'manual' && !isNote && label.key === 'new';

/** Valid, and without a note on it at any of his computers. Its row may not know yet that it was cancelled on the portal's own page. */
function standing(life: Life): Invoice[] {
  const all = life.computer.invoices();
  // Notes are matched by goods, not by id, since a note is a row of its own. They are gathered
  // from all his computers, so that a credit written at the other one also rules the invoice out
  // here.
  const noted = new Set(
    life
      .everywhere()
      .filter(({ isNote }) => isNote)
      .map(({ goods }) => goods),
  );
  // The portal's own list decides, not the label of the row. A row without a uuid in `cancellable`
  // isn't found in it and drops out.
  const onPortal = new Set(life.standing().map(({ uuid }) => uuid));
  return all.filter(
    ({ cancellable, isNote, goods }) => onPortal.has(cancellable) && !isNote && !noted.has(goods),
  );
}

function monthAfter(month: string): string {
  // A day without a time is read as UTC, so the month must be moved in UTC too; local time west of
  // Greenwich would still be in the month before. Starting from the first keeps a short month from
  // being skipped, and December rolls over into January of the next year.
  const day = new Date(`${month}-01`);
  day.setUTCMonth(day.getUTCMonth() + 1);
  return day.toISOString().slice(0, 7);
}

/** An order as the shop keeps it. */
function contentOf({ goods: name, pieces: quantity }: { goods: string; pieces: number }) {
  // Prices are without tax: for 3 pieces the line says 3 * PIECE, the tax is that times VAT, and
  // only the total of the order has both. The goods become the name of the line, by which the sale
  // is known again later.
  const net = quantity * PIECE;
  const tax = net * VAT;
  const amounts = { subtotal: net, total: net, subtotal_tax: tax, total_tax: tax };
  const taxes = [{ id: 1, total: String(tax) }];
  return { total: net + tax, line_items: [{ name, eta_item_code: CODE, quantity, ...amounts, taxes }] };
}
