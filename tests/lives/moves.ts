import type { Chance } from './chance';
import type { Invoice } from './computer';
import { CODE, PIECE, VAT } from './goods';
import type { Life } from './life';
import { goThrough } from './owner';

interface Move {
  often: number;
  /** Tells of what it was; nothing where it couldn't happen. */
  play(life: Life, chance: Chance): string | undefined | Promise<string | undefined>;
}

const MINUTE = 60_000;
const PIECES = [1, 2, 3, 4, 6];

/** All that may happen in an owner's life. */
export const MOVES: Readonly<Record<string, Move>> = {
  'the shop sells': {
    often: 3,
    play({ accountant, shop, orders, now }, { of }) {
      const sale = accountant.sells(of(PIECES));
      orders.push({ id: orders.length + 1, sale, isRefunded: false });
      shop.sell(orders.length, now, contentOf(sale));
      return `${sale.pieces} of ${sale.goods}`;
    },
  },
  'the shop corrects an order': {
    often: 4,
    play({ shop, orders, now }, { of }) {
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
    async play({ accountant, computer }, { of }) {
      const { item, goods } = of(computer.invoices().filter(isWritten)) ?? {};
      const sale = accountant.sales.find((one) => one.goods === goods);
      if (!item || !sale) return;
      sale.pieces = of(PIECES);
      await computer.edit(item, sale.pieces);
      return `${sale.pieces} of ${sale.goods}`;
    },
  },
  'the owner cancels an invoice on the portal, to copy it': {
    often: 2,
    async play(life, { of }) {
      const invoice = of(standing(life));
      if (!invoice) return;
      const { control, item, cancellable, goods } = invoice;
      life.toCopy.add(item.id);
      const document = life.portal.sent.all.find(({ uuid }) => uuid === cancellable)!;
      const way = of(['from his table', "on the portal's own page"]);
      if (way === 'from his table') await control.cancel(item.id, cancellable, '');
      else document.status = 'Cancelled';
      return `${goods}, ${way}`;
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
    play: async (life, chance) => (await goThrough(life, chance)).join(', ') || undefined,
  },
  'the owner sells on paper, and types it in his books': {
    often: 1,
    async play({ accountant, computer, now, month }, { of }) {
      const pieces = of(PIECES);
      accountant.sellsOnPaper(month, pieces);
      await computer.enter({ direction: 'sale', number: `P-${now}`, party: 'Mona', taxNumber: '', pieces });
      return `${pieces} pieces`;
    },
  },

  'a supplier delivers with an invoice on paper, which the owner types in his books': {
    often: 1,
    async play({ accountant, computer, now, month }, { of }) {
      const pieces = of(PIECES);
      accountant.buys(month, pieces);
      const supplier = { party: 'Nile', taxNumber: '987654321' };
      await computer.enter({ direction: 'purchase', number: `S-${now}`, ...supplier, pieces });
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
      const piastres = pieces * PIECE * 100;
      const amounts = { net: piastres, vat: piastres * VAT, isBare: false };
      all.push({ ...name, ...amounts, isSent: false, issuedAt: `${now}Z`, status: 'Valid' });
      return `${pieces} pieces`;
    },
  },
  'the owner types what the portal has, too': {
    often: 1,
    async play({ computer, portal }, { of }) {
      const bought = portal.past.all.map(({ internalId, net, issuedAt }) => ({
        ...{ direction: 'purchase' as const, number: internalId, pieces: net / 100 / PIECE },
        ...{ party: 'Nile', taxNumber: '987654321', day: issuedAt.slice(0, 10) },
      }));
      const sold = portal.sent.all.flatMap(
        ({ internalId, status, typeName, buyer, total, dateTimeIssued }) =>
          status === 'Valid' && typeName === 'i'
            ? {
                ...{ direction: 'sale' as const, number: internalId, party: buyer, taxNumber: '' },
                ...{ pieces: Math.round(total / (1 + VAT) / PIECE), day: dateTimeIssued.slice(0, 10) },
              }
            : [],
      );
      const document = of([...bought, ...sold]);
      if (!document) return;
      await computer.enter(document);
      return `the ${document.direction} ${document.number}`;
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
      const minutes = of([6, 6, 31, 180, 24 * 60, 48 * 60]);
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
      const isNew = life.computers.length === 1;
      await (isNew ? life.addComputer() : life.changeSeat());
      return isNew ? 'it is new' : 'he has been there before';
    },
  },
};

const isWritten = ({ item, label, isNote }: Invoice) =>
  item.source === 'manual' && !isNote && label.key === 'new';

/** Valid, and without a note on it. */
function standing({ computer }: Life): Invoice[] {
  const all = computer.invoices();
  const noted = new Set(all.filter(({ isNote }) => isNote).map(({ goods }) => goods));
  return all.filter(({ cancellable, isNote, goods }) => cancellable && !isNote && !noted.has(goods));
}

/** An order as the shop keeps it. */
function contentOf({ goods: name, pieces: quantity }: { goods: string; pieces: number }) {
  const net = quantity * PIECE;
  const tax = net * VAT;
  const amounts = { subtotal: net, total: net, subtotal_tax: tax, total_tax: tax };
  const taxes = [{ id: 1, total: String(tax) }];
  return { total: net + tax, line_items: [{ name, eta_item_code: CODE, quantity, ...amounts, taxes }] };
}
