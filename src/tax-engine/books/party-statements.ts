/*
 * Works out who owes what, party by party. Valid documents of the range are first gathered into a
 * map keyed by side and party, then payments are added to the parties found there, and the
 * balances are drawn last. Customers and suppliers share that map, and the side in the key keeps a
 * company that is both from being netted against itself.
 */
import { digitsOf } from '../../shared/typed-figure';
import { numeric, r2 } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import { recordsOf, trimmed } from '../reading';

export type PartySide = 'customer' | 'supplier';

/** Money collected from a customer or paid to a supplier. */
export interface PartyPayment {
  id: string;
  side: PartySide;
  /**
   * Must equal the key that partyIn gives for the party's documents, or the payment reaches no
   * balance.
   */
  partyKey: string;
  amount: number;
  date: string;
  note: string;
}

export interface PartyBalance {
  /** The tax id's digits, else the name in lower case. */
  partyKey: string;
  side: PartySide;
  rin: string;
  name: string;
  count: number;
  totalNet: number;
  totalVat: number;
  totalWht: number;
  totalBilled: number;
  /**
   * Holds both the amounts paid on the documents themselves and the separate payments.
   */
  totalPaid: number;
  /** What the customer owes, or what the company owes the supplier. */
  balance: number;
  lastDate: string;
}

export interface PartyStatements {
  customers: PartyBalance[];
  suppliers: PartyBalance[];
  totalReceivables: number;
  totalPayables: number;
  payments: PartyPayment[];
  /** Empty when the statement covers everything. */
  fromYm: string;
  toYm: string;
}

export interface StatementOptions {
  fromYm?: string;
  toYm?: string;
  isAll?: boolean;
}

export function computePartyStatements(
  docs: readonly LedgerDocument[],
  payments: readonly PartyPayment[],
  { fromYm = '', toYm = '', isAll = false }: StatementOptions = {},
): PartyStatements {
  // Both ends are needed: with one missing, everything is covered and the returned range is empty.
  const ranged = !isAll && fromYm !== '' && toYm !== '';
  // Months compare as text, which works because "2025-09" sorts before "2025-10". An undated
  // document is left out of a range.
  const within = (month: string) => !ranged || (month !== '' && month >= fromYm && month <= toYm);
  const parties = new Map<string, PartyBalance>();
  for (const doc of recordsOf(docs))
    if (doc.status === 'valid' && within(doc.monthKey || trimmed(doc.dateIssued).slice(0, 7)))
      addDocument(parties, doc);

  const counted = recordsOf(payments).filter(({ amount, date }) => {
    const month = trimmed(date).slice(0, 7);
    // Unlike a document, a payment without a date counts in every range.
    return numeric(amount) > 0 && (month === '' || within(month));
  });
  for (const { side, partyKey, amount } of counted) {
    // A payment whose party has no document in the range changes no balance, yet it stays in the
    // returned payments.
    const party = parties.get(`${side === 'supplier' ? 'supplier' : 'customer'}:${partyKey}`);
    if (party) party.totalPaid = r2(party.totalPaid + numeric(amount));
  }
  // Has to follow both loops, since each of them still changes what was paid.
  for (const party of parties.values()) party.balance = r2(party.totalBilled - party.totalPaid);

  // Sorted by size without the sign, so a party with large credit notes also ranks high.
  const largestFirst = (side: PartySide) =>
    [...parties.values()]
      .filter((party) => party.side === side)
      .sort((a, b) => Math.abs(b.totalBilled) - Math.abs(a.totalBilled));
  const [customers, suppliers] = [largestFirst('customer'), largestFirst('supplier')];
  return {
    customers,
    suppliers,
    totalReceivables: sumOwed(customers),
    totalPayables: sumOwed(suppliers),
    payments: counted,
    fromYm: ranged ? fromYm : '',
    toYm: ranged ? toYm : '',
  };
}

function sumOwed(parties: readonly PartyBalance[]): number {
  // An overpaid party counts as 0 instead of lowering what the others owe: balances of 316 and -50
  // give 316.
  return parties.reduce((total, { balance }) => r2(total + Math.max(balance, 0)), 0);
}

function addDocument(parties: Map<string, PartyBalance>, doc: LedgerDocument): void {
  const party = partyOf(parties, doc);
  // A credit note takes its amounts off, including any paid amount, but still raises the count by
  // one.
  const sign = doc.kind === 'credit' ? -1 : 1;
  const paid = Math.max(numeric(doc.paidAmount), 0);
  party.count += 1;
  party.totalNet = r2(party.totalNet + sign * numeric(doc.netAmount));
  party.totalVat = r2(party.totalVat + sign * numeric(doc.vatAmount));
  party.totalWht = r2(party.totalWht + sign * numeric(doc.whtAmount));
  party.totalBilled = r2(party.totalBilled + sign * numeric(doc.totalAmount));
  party.totalPaid = r2(party.totalPaid + sign * paid);
  const date = trimmed(doc.dateIssued).slice(0, 10);
  // ISO dates compare as text, and an empty one is smaller than any other, so an undated document
  // leaves the last date alone.
  if (date > party.lastDate) party.lastDate = date;
}

/** Who a document's other party is, as payments name it. */
export function partyIn(doc: LedgerDocument): Pick<PartyBalance, 'side' | 'partyKey' | 'rin' | 'name'> {
  const side = doc.direction === 'sale' ? 'customer' : 'supplier';
  const rin = digitsOf(doc.counterpartyRin);
  const name = trimmed(doc.counterpartyName) || (side === 'customer' ? 'عميل نقدي' : 'مورد');
  // The tax id comes first because names are spelt in several ways. Without one, parties of the
  // same name merge, and so do all the nameless ones of a side.
  return { side, partyKey: rin || name.toLowerCase(), rin, name };
}

function partyOf(parties: Map<string, PartyBalance>, doc: LedgerDocument): PartyBalance {
  const { side, partyKey, rin, name } = partyIn(doc);
  // The first document met gives the party its name; a later spelling under the same tax id is not
  // taken over.
  const known = parties.get(`${side}:${partyKey}`);
  if (known) return known;
  const party: PartyBalance = {
    partyKey,
    side,
    rin,
    name,
    count: 0,
    totalNet: 0,
    totalVat: 0,
    totalWht: 0,
    totalBilled: 0,
    totalPaid: 0,
    balance: 0,
    lastDate: '',
  };
  parties.set(`${side}:${partyKey}`, party);
  return party;
}
