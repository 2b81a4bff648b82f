import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { filterArchiveDocs } from './archive-filter';
import { computePartyStatements } from './books/party-statements';
import { computeTrialBalance } from './books/trial-balance';
import type { LedgerDocument } from './ledger-document';
import { normalizeManualDocument } from './manual-document';
import { mergedLedger, mergeLedgerDocs } from './merge-ledger';

const portal = (fields: Partial<LedgerDocument>) =>
  ({
    source: 'eta_portal',
    direction: 'sale',
    kind: 'invoice',
    status: 'valid',
    uuid: '',
    ...fields,
  }) as LedgerDocument;
const NUMBER = 'SALE-2025-0000000000000042';
const signed = {
  ...normalizeManualDocument({ id: 'man-1', internalId: ` ${NUMBER} `, dateIssued: '2025-03-10' }),
  signingRequestedAt: Date.UTC(2025, 2, 14, 1),
};

describe('the ledger', () => {
  it('asks about a sale that came back under another number, once it had the time to come under its own', () => {
    const dayAgo = (days: number) => new Date(Date.now() - days * 24 * 60 * 60 * 1000);
    const isAsked = (days: number) => {
      const dateIssued = dayAgo(days).toISOString().slice(0, 10);
      const sent = {
        ...normalizeManualDocument({ id: 'man-1', internalId: '7', dateIssued, unitPrice: 100 }),
        signingRequestedAt: dayAgo(days).getTime(),
      };
      const read = ledgerDocument({ uuid: 'A1', internalId: '8', dateIssued, netAmount: 100, vatAmount: 14 });
      return mergedLedger([read], [sent]).twins.some(({ isOpen }) => isOpen);
    };
    expect([1, 5].map(isAsked)).toEqual([false, true]);
  });

  it.each([
    ['the portal holds it', {}, 1],
    ['the portal rejected it', { status: 'rejected' }, 1],
    ['the authority cut its number', { internalId: NUMBER.slice(0, 25) }, 1],
    ['its day began later in the west', { dateIssued: '2025-03-13' }, 1],
    ['the number was used before', { dateIssued: '2025-03-12T23:59:00Z' }, 2],
    ['only a credit note has the number', { kind: 'credit' as const }, 2],
    ['only a purchase has the number', { direction: 'purchase' as const }, 2],
  ])('counts a document sent to signing once %s: %j', (_, fields, count) => {
    const twin = portal({ uuid: 'A1', internalId: NUMBER, dateIssued: '2025-03-14T01:00:05Z', ...fields });
    expect(mergeLedgerDocs([twin], [signed])).toHaveLength(count);
  });

  it.each<[string, Partial<LedgerDocument>, { found: number; isAsked?: boolean }]>([
    ['all of it', {}, { found: 1 }],
    ['all but the day', { dateIssued: '2025-03-12T22:30:00Z' }, { found: 1 }],
    ['all but a piastre', { totalAmount: 1140.01 }, { found: 1 }],
    ['all but a month', { dateIssued: '2025-04-02' }, { found: 2, isAsked: true }],
    ['all of it, written down weeks late', { dateIssued: '2025-01-20' }, { found: 2, isAsked: true }],
    ['all of it, but of the year before', { dateIssued: '2024-03-10' }, { found: 2 }],
    ['all but the number', { internalId: 'S/77' }, { found: 2, isAsked: true }],
    ['all but number and day', { internalId: 'S/77', dateIssued: '2025-02-20' }, { found: 2, isAsked: true }],
    ['all but the total', { totalAmount: 1410 }, { found: 2, isAsked: true }],
    ['all but the supplier', { counterpartyRin: '204118736' }, { found: 2, isAsked: true }],
    ['nothing but the total', { counterpartyRin: '204118736', internalId: '78' }, { found: 2 }],
    ['nothing but the supplier', { internalId: '78', totalAmount: 57 }, { found: 2 }],
    ['all of a credit note', { kind: 'credit' }, { found: 2 }],
  ])('counts a purchase that the owner wrote down first once if the portal has %s', (_, fields, expected) => {
    const written = normalizeManualDocument({
      ...{ id: 'man-1', direction: 'purchase', internalId: '77', dateIssued: '2025-03-10' },
      ...{ counterpartyRin: '123456789', unitPrice: 1000, paymentStatus: 'paid' },
    });
    const read = ledgerDocument({
      ...{ uuid: 'A1', direction: 'purchase', internalId: '77', dateIssued: '2025-03-10T10:00:00Z' },
      ...{ counterpartyRin: '123456789', netAmount: 1000, vatAmount: 140, ...fields },
    });
    const ledgerWith = (answer: Partial<LedgerDocument>) => mergedLedger([read], [{ ...written, ...answer }]);
    const { docs, twins } = ledgerWith({});
    expect(docs).toHaveLength(expected.found);
    const paid = docs.find(({ uuid }) => uuid === 'A1')?.paidAmount;
    expect(paid).toBe(expected.found === 1 ? read.totalAmount : undefined);
    expect(twins.some(({ isOpen }) => isOpen)).toBe(expected.isAsked === true);

    const two = ledgerWith({ otherUuids: ['A1'] });
    expect(two.docs).toHaveLength(2);
    // Whatever was one, or might have been, can become so again.
    const isKnown = expected.found === 1 || expected.isAsked;
    expect(two.twins).toMatchObject(isKnown ? [{ isOne: false, isOpen: false }] : []);
    const one = ledgerWith({ portalUuid: 'A1' });
    expect(one.docs.map(({ uuid }) => uuid)).toEqual(['A1']);
    expect(one.twins).toMatchObject([{ isOne: true, isOpen: false }]);
  });

  it.each<[string, Partial<LedgerDocument>, { count: number; isAsked: boolean }]>([
    ['on an invoice to the same company', {}, { count: 1, isAsked: false }],
    ['on one of another month', { dateIssued: '2025-04-01' }, { count: 2, isAsked: true }],
    ['on one that the authority refused', { status: 'invalid' }, { count: 1, isAsked: false }],
    ['on one that was cancelled', { status: 'cancelled' }, { count: 0, isAsked: false }],
    // The till may have given the number to an equal sale: the form proposes the one that comes next there.
    ['on a receipt', { counterpartyRin: '' }, { count: 2, isAsked: true }],
    ['on a cancelled receipt', { counterpartyRin: '', status: 'cancelled' }, { count: 1, isAsked: true }],
  ])('counts a written sale rightly whose number is %s', (_, read, { count, isAsked }) => {
    const counterpartyRin = read.counterpartyRin ?? '204118736';
    const sale = { internalId: '1044', dateIssued: '2025-03-31', counterpartyRin };
    const written = normalizeManualDocument({ ...sale, id: 'man-1', unitPrice: 100 });
    const sold = { uuid: 'A1', netAmount: 100, vatAmount: 14 };
    const { docs, twins } = mergedLedger([ledgerDocument({ ...sale, ...sold, ...read })], [written]);
    expect(docs.filter(({ status }) => status === 'valid')).toHaveLength(count);
    expect(twins.some(({ isOpen }) => isOpen)).toBe(isAsked);
    // It needs its owner's eye until the authority takes it.
    expect(docs.some(({ isRepaired }) => isRepaired)).toBe(false);
  });

  it('keeps what the owner withheld from an invoice that says nothing of it', () => {
    const bought = { direction: 'purchase', internalId: '77', dateIssued: '2025-03-10' } as const;
    const supplier = { counterpartyRin: '123456789' };
    const written = normalizeManualDocument({
      ...{ ...bought, ...supplier, id: 'man-1', paymentStatus: 'paid' },
      lines: [{ unitPrice: 1000, whtRate: 1 }],
    });
    const read = ledgerDocument({ ...bought, ...supplier, uuid: 'A1', netAmount: 1000, vatAmount: 140 });
    const noted = { uuid: 'A1', whtAmount: 10, whtRate: 1, totalAmount: 1130, paidAmount: 1130 };
    expect(mergeLedgerDocs([read], [written])).toMatchObject([noted]);
    // Written down at another rate of exchange.
    const dearer = { ...read, netAmount: 1100, vatAmount: 154, totalAmount: 1254 };
    const share = { whtAmount: 11, whtRate: 1, totalAmount: 1243 };
    expect(mergeLedgerDocs([dearer], [{ ...written, portalUuid: 'A1' }])).toMatchObject([share]);
  });

  it('takes a party without a tax number by its name, and asks where that says too little', () => {
    const written = (counterpartyName: string) =>
      normalizeManualDocument({
        ...{ id: 'man-1', internalId: '7', dateIssued: '2025-03-14', unitPrice: 100, counterpartyName },
      });
    const read = ledgerDocument({
      ...{ uuid: 'A1', internalId: '7', dateIssued: '2025-03-14', netAmount: 100, vatAmount: 14 },
      ...{ counterpartyRin: '204118736', counterpartyName: 'شركة الدلتا للأجهزة' },
    });
    const isOne = (name: string) => mergedLedger([read], [written(name)]).twins.map((twin) => twin.isOne);
    expect(['الدلتا للاجهزه', 'محمد', ''].map(isOne)).toEqual([[true], [false], [false]]);
  });

  it('asks of two equal sales to consumers about each by itself', () => {
    const cash = { dateIssued: '2025-03-14', unitPrice: 100 };
    const written = ['man-1', 'man-2'].map((id) => normalizeManualDocument({ ...cash, id, internalId: id }));
    const read = ['A1', 'A2'].map((uuid) =>
      ledgerDocument({
        ...{ uuid, internalId: uuid, dateIssued: '2025-03-14', kind: 'receipt' },
        ...{ netAmount: 100, vatAmount: 14 },
      }),
    );
    const { docs, twins } = mergedLedger(read, written);
    expect(docs).toHaveLength(4);
    expect(twins.map(({ own, portal }) => [own.uuid, portal.uuid])).toEqual([
      ['man-1', 'A1'],
      ['man-2', 'A2'],
    ]);
    const answered = written.map((doc, index) => ({ ...doc, portalUuid: read[index]!.uuid }));
    expect(mergedLedger(read, answered).docs).toHaveLength(2);
    expect(mergedLedger(read.slice(1), written).twins.filter(({ isOpen }) => isOpen)).toHaveLength(1);
  });

  it.each<[asked: string, Partial<LedgerDocument>, isAsked: boolean, answer?: Partial<LedgerDocument>]>([
    ['nothing of another like it', {}, false],
    ['about one with its number', { internalId: '48' }, true],
    ['about one of its own day', { dateIssued: '2025-03-14' }, true],
    // An older version marked so what a copy was made of.
    ['about any where the first was only copied', {}, true, { portalUuid: undefined }],
  ])("asks %s once a consumer's sale was told from the first", (_, later, isAsked, answer) => {
    const sold = { internalId: '46', dateIssued: '2025-03-15', netAmount: 100, vatAmount: 14 };
    const read = [{ uuid: 'A1' }, { uuid: 'A2', ...later }].map((one) => ledgerDocument({ ...sold, ...one }));
    const sale = { id: 'man-1', internalId: '48', dateIssued: '2025-03-14', unitPrice: 100 };
    const written = { ...normalizeManualDocument(sale), portalUuid: '', otherUuids: ['A1'], ...answer };
    const { twins } = mergedLedger(read, [written]);
    expect(twins.flatMap(({ portal, isOpen }) => (isOpen ? portal.uuid : []))).toEqual(isAsked ? ['A2'] : []);
  });

  it('asks again about a purchase once its supplier has sent another invoice, but not about the next rent', () => {
    const rent = { direction: 'purchase', counterpartyRin: '123456789' } as const;
    const written = normalizeManualDocument({
      ...rent,
      id: 'man-1',
      dateIssued: '2025-03-01',
      unitPrice: 1000,
    });
    const isAsked = (days: string[], otherUuids: string[] = []) => {
      const read = days.map((dateIssued) =>
        ledgerDocument({ ...rent, uuid: dateIssued, dateIssued, netAmount: 1000, vatAmount: 140 }),
      );
      return mergedLedger(read, [{ ...written, otherUuids }]).twins.some(({ isOpen }) => isOpen);
    };
    expect(isAsked(['2025-02-01', '2025-04-01'])).toBe(false);
    expect(isAsked(['2025-02-10'])).toBe(true);
    expect(isAsked(['2025-02-10'], ['2025-02-10'])).toBe(false);
    expect(isAsked(['2025-02-10', '2025-03-03'], ['2025-02-10'])).toBe(true);
  });

  it.each([
    ['under its number', '4', { count: 2, isAsked: false }],
    ['under another one', '9', { count: 3, isAsked: true }],
  ])(
    "finds a company's sale that comes %s after it was told from the one before",
    (_, internalId, expected) => {
      const buyer = { counterpartyRin: '204118736' };
      const read = (uuid: string, number: string, dateIssued: string) =>
        ledgerDocument({
          ...{ ...buyer, uuid, internalId: number, dateIssued },
          ...{ netAmount: 1000, vatAmount: 140 },
        });
      const sale = { ...buyer, id: 'man-1', internalId: '4', dateIssued: '2025-03-03', unitPrice: 1000 };
      const written = { ...normalizeManualDocument(sale), otherUuids: ['before'] };
      const { docs, twins } = mergedLedger(
        [read('before', '3', '2025-02-27'), read('own', internalId, '2025-03-03')],
        [written],
      );
      expect({ count: docs.length, isAsked: twins.some(({ isOpen }) => isOpen) }).toEqual(expected);
    },
  );

  it.each<[string, Partial<LedgerDocument>, Partial<LedgerDocument>]>([
    ['of the same supplier', { totalAmount: 1138.86 }, { counterpartyRin: '204118736' }],
    ['of the same total', { internalId: '76', dateIssued: '2025-03-08' }, { totalAmount: 57 }],
  ])('asks about the document %s before another with its number', (_, asked, other) => {
    const bought = { direction: 'purchase', internalId: '77', dateIssued: '2025-03-10' } as const;
    const supplier = { counterpartyRin: '123456789' };
    const written = normalizeManualDocument({ ...bought, ...supplier, id: 'man-1', unitPrice: 1000 });
    const read = [other, asked].map((fields, index) => ({
      ...ledgerDocument({ ...bought, ...supplier, uuid: `A${index}`, netAmount: 1000, vatAmount: 140 }),
      ...fields,
    }));
    expect(mergedLedger(read, [written]).twins).toMatchObject([{ portal: { uuid: 'A1' }, isOpen: true }]);
  });

  it('leaves the VAT of a purchase as an earlier version stored it: its return may be filed', () => {
    const bought = { direction: 'purchase', vatDeductible: true } as const;
    const [doc] = mergeLedgerDocs([], [ledgerDocument({ ...bought, id: 'man-1', isManual: true })]);
    expect(doc!.vatDeductible).toBe(true);
  });

  it('counts a sale once that became an e-receipt on its way to signing, and not for another receipt', () => {
    const sent = {
      ...normalizeManualDocument({ internalId: '7', dateIssued: '2025-03-14', unitPrice: 100 }),
      signingRequestedAt: Date.UTC(2025, 2, 14),
    };
    const receipt = (netAmount: number) =>
      ledgerDocument({ kind: 'receipt', internalId: '7', dateIssued: '2025-03-14T10:00:00Z', netAmount });
    expect(mergeLedgerDocs([receipt(114)], [sent])).toHaveLength(1);
    expect(mergeLedgerDocs([receipt(57)], [sent])).toHaveLength(2);
  });

  it.each([
    ['partial', 500, 640],
    ['paid', 1140, 0],
  ])('keeps what a customer %s of a document that came back signed', (paymentStatus, paid, owed) => {
    const own = {
      ...normalizeManualDocument({
        ...{ internalId: '7', dateIssued: '2025-03-14', counterpartyRin: '123456789' },
        ...{ unitPrice: 1000, paymentStatus, paidAmount: 500 },
      }),
      signingRequestedAt: Date.UTC(2025, 2, 14),
    };
    const attempt = { internalId: '7', dateIssued: '2025-03-14T10:00:00Z', counterpartyRin: '123456789' };
    const portalDocs = [
      ledgerDocument({ ...attempt, uuid: 'B', dateIssued: '2025-03-15', status: 'invalid' }),
      ledgerDocument({ ...attempt, uuid: 'A', netAmount: 1000, vatAmount: 140 }),
    ];
    for (const docs of [mergeLedgerDocs([], [own]), mergeLedgerDocs(portalDocs, [own])]) {
      const [customer] = computePartyStatements(docs, []).customers;
      expect(customer).toMatchObject({ count: 1, totalPaid: paid, balance: owed });
      const { accounts } = computeTrialBalance(docs, [], null, [], [], { year: 2025 });
      expect(accounts[0]).toMatchObject({ code: '1101', debit: paid });
    }
  });

  it('leaves what was paid with its sale when the numbers begin anew', () => {
    const own = {
      ...normalizeManualDocument({
        internalId: '7',
        dateIssued: '2025-03-14',
        unitPrice: 100,
        paymentStatus: 'paid',
      }),
      signingRequestedAt: Date.UTC(2025, 2, 14),
    };
    const read = ['2025-03-14', '2026-01-20'].map((dateIssued) =>
      ledgerDocument({ uuid: dateIssued, internalId: '7', dateIssued, netAmount: 100, vatAmount: 14 }),
    );
    expect(mergeLedgerDocs(read, [own]).map(({ paidAmount }) => paidAmount)).toEqual([undefined, 114]);
    // Refused in the queue and kept in the books, it is no sale of the next year.
    expect(mergeLedgerDocs(read.slice(1), [own])).toHaveLength(2);
  });

  it.each<[string, Partial<LedgerDocument>, number]>([
    ['its buyer’s number was corrected', { counterpartyRin: '204118736' }, 0],
    ['a price was corrected', { totalAmount: 120 }, 0],
    ['it is refused again', { status: 'invalid' }, 2],
    ['the number is another invoice’s', { counterpartyRin: '204118736', totalAmount: 120 }, 1],
    ['the number is a supplier’s', { direction: 'purchase' }, 1],
    ['the number was used before', { dateIssued: '2025-02-10' }, 1],
    ['the number comes again a year later', { dateIssued: '2026-03-10' }, 1],
  ])('leaves an invalid invoice in question or not when %s', (_name, changes, count) => {
    const sent = {
      internalId: '7',
      dateIssued: '2025-03-10',
      counterpartyRin: '123456789',
      totalAmount: 114,
    };
    const refused = ledgerDocument({ ...sent, uuid: 'A', status: 'invalid' });
    const again = ledgerDocument({ ...sent, uuid: 'B', dateIssued: '2025-04-02', ...changes });
    const inQuestion = filterArchiveDocs(mergeLedgerDocs([refused, again], []), { status: 'in_question' });
    expect(inQuestion).toHaveLength(count);
  });

  it('holds each document once, the latest first', () => {
    const number = { internalId: '7', dateIssued: '2025-03-13' };
    const docs = mergeLedgerDocs(
      [
        portal(number),
        portal({ ...number, vatAmount: 1 }),
        portal({ uuid: 'B', dateIssued: '2025-03-14T10:00:00Z' }),
      ],
      [
        normalizeManualDocument({ id: 'B', dateIssued: '2025-01-01' }),
        normalizeManualDocument({ id: 'C', dateIssued: '2025-03-14' }),
        { id: 'D', dateIssued: '2025-03-15T09:00', unitPrice: 10 } as unknown as LedgerDocument,
        null as unknown as LedgerDocument,
      ],
    );
    expect(docs.map((doc) => [doc.uuid, doc.dateIssued])).toEqual([
      ['D', '2025-03-15'],
      ['B', '2025-03-14T10:00:00Z'],
      ['C', '2025-03-14'],
      ['', '2025-03-13'],
    ]);
    expect(docs[0]!.totalAmount).toBe(11.4);
  });
});
