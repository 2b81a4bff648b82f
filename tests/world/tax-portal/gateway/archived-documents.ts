import type { Answer, WorldRequest } from '../../system';
import type { Route } from './gateway';

/** A document of the past, as the portal's own list has it. */
export interface ArchivedDocument {
  uuid: string;
  internalId: string;
  isSent: boolean;
  issuedAt: string;
  /** In piastres. */
  net: number;
  vat: number;
  status: 'Valid' | 'Cancelled' | 'Invalid';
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

/** The portal's search of past documents and receipts, page by page. */
export class ArchivedDocuments {
  all: ArchivedDocument[] = [];

  readonly routes: readonly Route[] = [
    { method: 'GET', path: /^documents\/search$/, answer: (request) => this.search(request) },
    {
      method: 'GET',
      path: /^documents\/(\w+)\/raw$/,
      answer: (_request, [uuid]) => {
        const found = this.all.find((one) => one.uuid === uuid);
        return found && { body: { ...row(found), document: JSON.stringify(fullDocument(found)) } };
      },
    },
    { method: 'GET', path: /^receipts\/(search|recent)$/, answer: () => ({ status: 403 }) },
  ];

  private search({ query }: WorldRequest): Answer {
    const from = query.issueDateFrom ?? query.submissionDateFrom ?? '';
    const to = query.issueDateTo ?? query.submissionDateTo ?? '9';
    const found = this.all.filter(({ isSent, issuedAt }) => {
      const day = issuedAt.slice(0, 10);
      return isSent === (query.direction === 'Sent') && day >= from.slice(0, 10) && day <= to.slice(0, 10);
    });
    const size = Number(query.pageSize);
    const first = (Number(query.pageNo) - 1) * size;
    const metadata = { totalPages: Math.ceil(found.length / size), totalCount: found.length };
    return { body: { result: found.slice(first, first + size).map(row), metadata } };
  }
}

const pounds = (piastres: number) => piastres / 100;

function row(document: ArchivedDocument) {
  const { uuid, internalId, isSent, issuedAt, net, vat, status, isBare } = document;
  const [issuer, receiver] = isSent ? [OWNER, PARTNER] : [PARTNER, OWNER];
  return {
    ...{ uuid, internalId, status, dateTimeIssued: issuedAt, typeName: 'I' },
    ...{ issuerId: issuer.id, issuerName: issuer.name, receiverId: receiver.id, receiverName: receiver.name },
    ...(isBare ? { total: 0 } : { total: pounds(net + vat), netAmount: pounds(net) }),
  };
}

function fullDocument({ internalId, net, vat }: ArchivedDocument) {
  const [netTotal, tax, total] = [net, vat, net + vat].map(pounds);
  const taxTotals = [{ taxType: 'T1', amount: tax }];
  const taxableItems = [{ taxType: 'T1', subType: 'V009', rate: 14, amount: tax }];
  const invoiceLines = [{ description: 'صنف', netTotal, total, taxableItems }];
  return { internalID: internalId, netAmount: netTotal, totalAmount: total, taxTotals, invoiceLines };
}
