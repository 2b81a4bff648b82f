import type { PartyBalance, PartySide } from '../../tax-engine/books/party-statements';
import { r2 } from '../../tax-engine/cents';
import type { ChosenPeriod } from '../records';
import type { OpenBooks } from '../thread/open-books';

export interface PartyFilter {
  /** The period on show, or everything there ever was. */
  scope: 'period' | 'all';
  side: 'all' | PartySide;
  balance: 'all' | 'open' | 'settled';
  /** Searched in names and tax numbers. */
  q: string;
}

/** More would take longer to paint than anybody reads. */
const MOST_PARTIES = 120;
const MOST_PAYMENTS = 60;

/** What customers owe, what suppliers are owed, and the payments recorded for them. */
export function partyFigures(
  books: OpenBooks,
  { period, scope, side, balance, q }: PartyFilter & { period: ChosenPeriod },
) {
  const { fromYm, toYm, label, isAll } = books.range(period);
  const isCumulative = scope === 'all' || isAll === true;
  const { customers, suppliers, payments } = books.statements(
    isCumulative ? { isAll: true } : { fromYm, toYm },
  );
  const query = q.trim().toLowerCase();
  const finds = (...texts: string[]) => texts.join(' ').toLowerCase().includes(query);
  const passes = (party: PartyBalance) =>
    (balance === 'all' || (balance === 'open') === isOpen(party)) && finds(party.name, party.rin);

  const names = partyNames(books);
  const named = payments.map((payment) => {
    const ofSide = sideOf(payment);
    return { ...payment, side: ofSide, name: names.get(`${ofSide}:${payment.partyKey}`) ?? payment.partyKey };
  });
  const recorded = named
    .filter((payment) => side === 'all' || payment.side === side)
    .filter(({ name, note, partyKey }) => finds(name, note, partyKey));
  return {
    label,
    isCumulative,
    customers: statement(customers.filter(passes)),
    suppliers: statement(suppliers.filter(passes)),
    paymentsFound: recorded.length,
    payments: recorded.slice(0, MOST_PAYMENTS),
  };
}

export type PartyFigures = ReturnType<typeof partyFigures>;
export type Party = PartyFigures['customers']['rows'][number];
export type NamedPayment = PartyFigures['payments'][number];

/** Whom a payment may be recorded for, with all that is still open. */
export function payingParties(books: OpenBooks, side: PartySide) {
  const { customers, suppliers } = books.statements({ isAll: true });
  return (side === 'supplier' ? suppliers : customers).map(({ partyKey, name, rin, balance }) => ({
    ...{ partyKey, name, rin, balance },
  }));
}

export function isOpen({ balance }: Pick<PartyBalance, 'balance'>): boolean {
  return balance > 0.005;
}

function statement(parties: readonly PartyBalance[]) {
  const sum = (amount: (party: PartyBalance) => number) =>
    parties.reduce((total, party) => r2(total + amount(party)), 0);
  return {
    count: parties.length,
    owed: sum(({ balance }) => Math.max(balance, 0)),
    billed: sum(({ totalBilled }) => totalBilled),
    paid: sum(({ totalPaid }) => totalPaid),
    rows: parties.slice(0, MOST_PARTIES),
  };
}

const sideOf = ({ side }: { side: PartySide }): PartySide => (side === 'supplier' ? 'supplier' : 'customer');

/** Of everybody: the party of a payment may have no document in the period on show. */
function partyNames(books: OpenBooks): Map<string, string> {
  const { customers, suppliers } = books.statements({ isAll: true });
  return new Map(
    [...customers, ...suppliers].map((party) => [`${party.side}:${party.partyKey}`, party.name]),
  );
}
