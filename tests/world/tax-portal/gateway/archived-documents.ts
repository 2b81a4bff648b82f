import type { Answer } from '../../system';
import type { Route } from './gateway';

/** A document of the past, as the portal's own list has it. */
export interface ArchivedDocument {
  uuid: string;
  internalId: string;
  isSent: boolean;
  issuedAt: string;
  /** Where it isn't the time of issue. */
  submittedAt?: string;
  /** In piastres. */
  net: number;
  vat: number;
  /** Of the net, the part that bears no VAT. */
  exempt?: number;
  /** Income tax that the buyer keeps back. */
  withheld?: number;
  /** An invoice unless it is a credit or debit note. */
  type?: 'C' | 'D';
  status: 'Submitted' | 'Valid' | 'Invalid' | 'Rejected' | 'Cancelled';
  /** The list shows no amounts of it; only the document itself does. */
  isBare: boolean;
}

const OWNER = { id: '123456789', name: 'شركة الدلتا للتجارة والتوريدات' };
const PARTNER = { id: '987654321', name: 'شركة النيل للأغذية' };

/** So many documents, spread evenly over the months from the first one on. */
export function pastDocuments(count: number, months: number, firstMonth: string): ArchivedDocument[] {
  const start = Date.parse(`${firstMonth}-01T08:00:00Z`);
  return Array.from({ length: count }, (_, index) => {
    const month = new Date(start);
    month.setUTCMonth(month.getUTCMonth() + Math.floor((index * months) / count));
    month.setUTCDate(1 + (index % 28));
    const net = 10_000 + ((index * 7919) % 5_000_000);
    return {
      uuid: `ARCHIVED${String(index).padStart(10, '0')}`,
      internalId: `INV-${index}`,
      isSent: index % 3 !== 0,
      issuedAt: month.toISOString(),
      net,
      vat: Math.round(net * 0.14),
      status: index % 50 === 7 ? 'Cancelled' : 'Valid',
      isBare: index % 40 === 11 && index % 50 !== 7,
    };
  });
}

/** An e-receipt of the past. */
export interface ArchivedReceipt {
  uuid: string;
  issuedAt: string;
  /** In pounds, with the VAT in it. */
  total: number;
  vat?: number;
  /** Another shop's, which has the owner as its buyer. */
  isReceived?: true;
}

const DAY_MS = 86_400_000;

/** The portal's search of past documents and receipts, page by page. Nobody knows in which of these ways it answers. */
export class ArchivedDocuments {
  all: ArchivedDocument[] = [];
  /** Null where the portal keeps the pages of receipts closed. */
  receipts: ArchivedReceipt[] | null = null;
  /** The pages of a single receipt that are open, and how they tell it. */
  receiptPages: Partial<Record<string, (receipt: object) => object>> = { details: (receipt) => receipt };
  /** What a range gives of the day that ends it: all of it, or nothing after its midnight here or in Egypt. */
  lastDay: 'whole' | 'midnight' | 'midnight in Egypt' = 'whole';
  /** How many days a range may span, both ends included. */
  longestRange = 30;
  /** It gives no more rows at once, whatever it is asked for. */
  mostRows = 100;
  /** Whether it says how many pages and rows there are. */
  isCounting: boolean = true;

  readonly routes: readonly Route[] = [
    {
      method: 'GET',
      path: /^documents\/search$/,
      answer: ({ query }) => {
        const from = query.issueDateFrom ?? query.submissionDateFrom;
        const to = query.issueDateTo ?? query.submissionDateTo;
        const sameSide = this.all.filter(({ isSent }) => isSent === (query.direction === 'Sent'));
        const timeOf = ({ issuedAt, submittedAt }: ArchivedDocument) =>
          (query.submissionDateFrom && submittedAt) || issuedAt;
        return this.search(sameSide, row, { from, to, size: query.pageSize, page: query.pageNo }, timeOf);
      },
    },
    {
      method: 'GET',
      path: /^documents\/(\w+)\/raw$/,
      answer: (_request, [uuid]) => {
        const found = this.all.find((one) => one.uuid === uuid);
        return found && { body: { ...row(found), document: JSON.stringify(fullDocument(found)) } };
      },
    },
    {
      method: 'GET',
      path: /^receipts\/(search|recent)$/,
      answer: ({ query }) => {
        const { DateTimeIssuedFrom: from, DateTimeIssuedTo: to, PageSize: size, PageNo: page } = query;
        return this.receipts
          ? this.search(this.receipts, receiptRow, { from, to, size, page })
          : { status: 403 };
      },
    },
    {
      method: 'GET',
      path: /^receipts\/([^/]+)\/(details|raw)$/,
      answer: (_request, [uuid = '', page = '']) => {
        const found = this.receipts?.find((one) => one.uuid === decodeURIComponent(uuid));
        const told = this.receiptPages[page];
        if (!told) return { status: 403 };
        return found && { body: told(fullReceipt(found)) };
      },
    },
  ];

  private search<R extends { issuedAt: string }>(
    all: readonly R[],
    rowOf: (one: R) => object,
    { from, to, size, page }: Partial<Record<'from' | 'to' | 'size' | 'page', string>>,
    timeOf = ({ issuedAt }: R) => issuedAt,
  ): Answer {
    const midnight = (date: string) =>
      Date.parse(date.slice(0, 10)) - (this.lastDay === 'midnight in Egypt' ? DAY_MS / 12 : 0);
    const start = from ? midnight(from) : 0;
    const end = to ? midnight(to) + (this.lastDay === 'whole' ? DAY_MS - 1 : 0) : Number.POSITIVE_INFINITY;
    if (from && to && midnight(to) - midnight(from) >= this.longestRange * DAY_MS)
      return { status: 400, body: { error: { message: 'The date range is too long.' } } };
    const found = all.filter((one) => {
      const time = Date.parse(timeOf(one));
      return time >= start && time <= end;
    });
    const rows = Math.min(Number(size), this.mostRows);
    const first = (Number(page) - 1) * rows;
    const metadata = { totalPages: Math.ceil(found.length / rows), totalCount: found.length };
    const result = found.slice(first, first + rows).map(rowOf);
    return { body: { result, ...(this.isCounting && { metadata }) } };
  }
}

/** A list tells no more of a receipt's amounts than what it comes to. */
const receiptRow = ({ uuid, issuedAt, total, isReceived }: ArchivedReceipt) => ({
  ...{ uuid, receiptNumber: uuid, dateTimeIssued: issuedAt, totalAmount: total, status: 'Valid' },
  ...(isReceived && { direction: 'Received', buyerId: OWNER.id }),
});

const fullReceipt = ({ uuid, total, vat = 0 }: ArchivedReceipt) => ({
  ...{ uuid, netAmount: total - vat, totalAmount: total, taxTotals: [{ taxType: 'T1', amount: vat }] },
});

const pounds = (piastres: number) => piastres / 100;

const totalOf = ({ net, vat, withheld = 0 }: ArchivedDocument) => net + vat - withheld;

function row(document: ArchivedDocument) {
  const { uuid, internalId, isSent, issuedAt, net, status, isBare, type = 'I' } = document;
  const [issuer, receiver] = isSent ? [OWNER, PARTNER] : [PARTNER, OWNER];
  return {
    ...{ uuid, internalId, status, dateTimeIssued: issuedAt, typeName: type },
    ...{ issuerId: issuer.id, issuerName: issuer.name, receiverId: receiver.id, receiverName: receiver.name },
    ...(isBare ? { total: 0 } : { total: pounds(totalOf(document)), netAmount: pounds(net) }),
  };
}

function fullDocument(document: ArchivedDocument) {
  const { internalId, net, vat, exempt = 0, withheld = 0 } = document;
  const tax = (taxType: string, subType: string, rate: number, amount: number) => ({
    ...{ taxType, subType, rate, amount: pounds(amount) },
  });
  const withholding = withheld ? [tax('T4', 'W002', 1, withheld)] : [];
  const line = (netTotal: number, vatItem: ReturnType<typeof tax>, others: typeof withholding) => ({
    ...{ description: 'صنف', netTotal: pounds(netTotal), salesTotal: pounds(netTotal) },
    ...{ quantity: 4, unitType: 'KGM', unitValue: { currencySold: 'EGP', amountEGP: pounds(netTotal) / 4 } },
    total: pounds(netTotal) + vatItem.amount - pounds(others.length ? withheld : 0),
    taxableItems: [vatItem, ...others],
  });
  return {
    ...{ internalID: internalId, netAmount: pounds(net), totalAmount: pounds(totalOf(document)) },
    taxTotals: [{ taxType: 'T1', amount: pounds(vat) }, ...withholding],
    invoiceLines: [
      line(net - exempt, tax('T1', 'V009', 14, vat), withholding),
      ...(exempt ? [line(exempt, tax('T1', 'V003', 0, 0), [])] : []),
    ],
  };
}
