import { createHash } from 'node:crypto';
import { inflateRawSync } from 'node:zlib';
import type { Answer, WorldRequest } from '../../system';
import type { Route } from './gateway';

export interface SentReceipt {
  header: { uuid: string; previousUUID: string; receiptNumber: string; dateTimeIssued: string };
  buyer: { name?: string };
  seller: { rin: string; deviceSerialNumber: string };
  itemData: Record<string, unknown>[];
  [more: string]: unknown;
}

type Page = 'process' | 'search' | 'recent' | 'details' | 'raw';

/** The e-receipts that the portal took, by upload. */
export class SentReceipts {
  readonly batches: SentReceipt[][] = [];
  /** Whether a text counts for a receipt's digest as it stands in the JSON, with its escapes, or as it reads. */
  hashesEscapes = true;
  /** What is wrong with a receipt, or with all of them. */
  faultOf: (receipt: SentReceipt) => string = () => '';
  /** Whether the portal then refuses the whole batch, or takes the others. */
  refusesWhole: boolean = true;
  /** What the portal makes of a receipt that it took, as it is by now. */
  statusOf: (receipt: SentReceipt) => 'Submitted' | 'Valid' | 'Invalid' | 'Cancelled' = () => 'Submitted';
  /** Many taxpayers find some or all of the pages closed that tell of receipts. */
  openPages: readonly Page[] = ['process', 'search', 'recent', 'details', 'raw'];
  /** How many of them a page holds, whatever is asked for. */
  pageRows = 100;
  /** How long the lists lag behind. */
  lagMs = 0;
  private readonly takenAt = new Map<SentReceipt, number>();
  /** How it refuses a receipt that it has: by name, as one that is known, or as one that its last one doesn't precede. */
  knownAs: 'named' | 'duplicate' | 'out of order' = 'named';
  /** Whether a receipt has to name the last valid one, or the last that was taken. */
  skipsInvalid: boolean = false;
  readonly routes: readonly Route[] = [
    {
      method: 'POST',
      path: /^receiptbulksubmissions$/,
      answer: ({ bytes, headers }) => this.take(fileOf(bytes, String(headers['content-type']))),
    },
    {
      method: 'GET',
      path: /^receipts\/process\/(\w+)\/details$/,
      answer: ({ query }, [id]) => {
        const batch = this.batches[Number(id?.slice(1)) - 1];
        return batch && this.page('process', batch, query);
      },
    },
    {
      method: 'GET',
      path: /^receipts\/(search|recent)$/,
      answer: ({ query }, [page]) => {
        const { DateTimeIssuedFrom: from = '', DateTimeIssuedTo: to = '9' } = query;
        const isWanted = (receipt: SentReceipt) =>
          receipt.header.dateTimeIssued >= from && receipt.header.dateTimeIssued <= to;
        const found = this.listed().filter(isWanted).reverse();
        return this.batches.length ? this.page(page as Page, found, query) : undefined;
      },
    },
    {
      method: 'GET',
      path: /^receipts\/(\w+)\/(details|raw)$/,
      answer: (_request, [uuid, page]) => {
        const found = this.batches.flat().find(({ header }) => header.uuid === uuid);
        if (!found) return undefined;
        if (!this.openPages.includes(page as Page)) return { status: 403 };
        return { body: page === 'raw' ? { uuid, document: JSON.stringify(found) } : { uuid, ...found } };
      },
    },
  ];

  /** What the lists have by now. */
  listed(): SentReceipt[] {
    return this.batches.flat().filter((one) => Date.now() - this.takenAt.get(one)! >= this.lagMs);
  }

  /** Takes an archive whose receipts carry their own digest and name the one before them. */
  take(archive: Buffer): Answer {
    const { receipts } = JSON.parse(unzipped(archive)) as { receipts: SentReceipt[] };
    const counting = this.batches
      .flat()
      .filter((receipt) => !this.skipsInvalid || this.statusOf(receipt) !== 'Invalid');
    const last = new Map(counting.map((receipt) => [deviceOf(receipt), receipt.header.uuid]));
    const taken: SentReceipt[] = [];
    const rejectedDocuments: object[] = [];
    for (const receipt of receipts) {
      const { uuid, previousUUID, receiptNumber } = receipt.header;
      const fault = this.faultOf(receipt);
      if (fault && this.refusesWhole) return { status: 400, body: { error: { message: fault } } };
      if (fault) {
        rejectedDocuments.push({ uuid, receiptNumber, error: { message: fault } });
        continue;
      }
      if (uuid !== this.digestOf(receipt))
        return { status: 400, body: { error: `The uuid ${uuid} is wrong.` } };
      const isKnown = this.batches.flat().some(({ header }) => header.uuid === uuid);
      if (isKnown && this.knownAs === 'named')
        return { status: 400, body: { error: `The portal has the receipt ${uuid} already.` } };
      if (isKnown && this.knownAs === 'duplicate')
        return { status: 422, body: { error: { code: 'DuplicateSubmission' } } };
      if (previousUUID !== (last.get(deviceOf(receipt)) ?? ''))
        return { status: 400, body: { error: `previousUUID of ${uuid} is not the last receipt.` } };
      last.set(deviceOf(receipt), uuid);
      taken.push(receipt);
    }
    this.batches.push(taken);
    for (const receipt of taken) this.takenAt.set(receipt, Date.now());
    return { status: 202, body: { submissionId: `S${this.batches.length}`, rejectedDocuments } };
  }

  private page(name: Page, receipts: readonly SentReceipt[], query: WorldRequest['query']): Answer {
    if (!this.openPages.includes(name)) return { status: name === 'process' ? 404 : 403 };
    const start = (Number(query.PageNo) - 1) * this.pageRows;
    const result = receipts.slice(start, start + this.pageRows).map((receipt) => this.shown(receipt));
    return { body: { result } };
  }

  private shown(receipt: SentReceipt) {
    const { header, totalAmount } = receipt;
    const status = this.statusOf(receipt);
    const errors = status === 'Invalid' ? [{ message: 'Item code is not active' }] : [];
    return { ...header, totalAmount, status, errors };
  }

  private digestOf(receipt: SentReceipt): string {
    const text = this.flat({ ...receipt, header: { ...receipt.header, uuid: '' } });
    return createHash('sha256').update(text).digest('hex');
  }

  private flat(value: unknown): string {
    if (typeof value === 'string' && this.hashesEscapes) return JSON.stringify(value);
    if (value === null || typeof value !== 'object') return `"${value}"`;
    let text = '';
    for (const [key, member] of Object.entries(value)) {
      const name = `"${key.toUpperCase()}"`;
      text += name;
      if (Array.isArray(member)) for (const element of member) text += name + this.flat(element);
      else text += this.flat(member);
    }
    return text;
  }
}

const deviceOf = ({ seller }: SentReceipt) => `${seller.rin}:${seller.deviceSerialNumber}`;

/** The one file of a form. */
function fileOf(form: Buffer, contentType: string): Buffer {
  const boundary = `\r\n--${/boundary=(.+)$/.exec(contentType)?.[1]}`;
  const start = form.indexOf('\r\n\r\n') + 4;
  return form.subarray(start, form.indexOf(boundary, start));
}

/** The one file of an archive, as the archive's directory tells it. Another program's start would take its time. */
function unzipped(archive: Buffer): string {
  const entry = archive.readUInt32LE(archive.lastIndexOf('PK\x05\x06') + 16);
  const [method, size] = [archive.readUInt16LE(entry + 10), archive.readUInt32LE(entry + 20)];
  const local = archive.readUInt32LE(entry + 42);
  const start = local + 30 + archive.readUInt16LE(local + 26) + archive.readUInt16LE(local + 28);
  const data = archive.subarray(start, start + size);
  return (method === 0 ? data : inflateRawSync(data)).toString();
}
