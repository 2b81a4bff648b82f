import { expect, test } from 'vitest';
import { INVOICE_KINDS, type InvoiceKind, invoiceOf } from '../../tests/fakes/invoice-kinds';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { copiedForm, notesOnCopy } from '../accounting/composer/filled-form';
import { draftOf } from '../accounting/composer/manual-form';
import { signingRequest } from '../accounting/composer/signing';
import { startersFor } from '../accounting/composer/starters';
import { prefsOf } from '../accounting/preferences';
import { formatAddr } from '../archive/normalize/address';
import { normalizeDocument } from '../archive/normalize/document';
import { documentFromSpec } from '../documents/document-from-spec';
import type { TaxDocument } from '../documents/tax-document';
import { invoiceProblems } from '../localfirst/document/invoice-problems';
import { quickDocument } from '../localfirst/invoice/quick-document';
import type { QuickInvoice } from '../localfirst/messages';
import { toUiQueueItem } from '../localfirst/queue/row';
import { detailView, type Fact } from '../queue/detail-view';
import { type LedgerDocument, MOST_ONCE_KEPT } from '../tax-engine/ledger-document';
import { normalizeManualDocument } from '../tax-engine/manual-document';
import { composerContext } from './composer-context';
import { copyOf } from './copied-form';
import { copyNotes } from './copy-notes';
import { normalizePrintableDoc } from './printable';
import { messageOf, missingIn } from './quick-message';
import { STARTERS } from './starters';
import { summaryText } from './summary-text';
import { type ComposerTemplate, templateOf, templateToCopy } from './template';
import { totalsOf } from './totals';

/** What the composer has no place for, by the name that the owner reads. */
const LEFT_OUT: Partial<Record<InvoiceKind, string>> = {
  'table tax as a fixed sum': 'ضريبة الجدول',
  'a service charge': 'رسم خدمة',
  'an untaxed fee': 'رسوم أخرى',
  'a discount after tax': 'خصم بعد الضريبة',
};
const CASES = INVOICE_KINDS.flatMap((kind) => [1, 41, 100].map((lines) => [kind, lines] as const));
const PREFS = prefsOf({});
const COMPANY = { rin: '204118736', name: 'النيل' };

const queued = (document: TaxDocument) =>
  toUiQueueItem({ id: '1', internal_id: 'INV-1', status: 'review', doc_kind: 'invoice', document } as never);
/** As the portal's answer holds it: the signed document is a text within. */
const archived = (document: TaxDocument) =>
  normalizeDocument(
    {
      uuid: 'U1',
      issuerId: '310000001',
      receiverId: document.receiver?.id,
      document: JSON.stringify(document),
    },
    '310000001',
  );
/** Of a document that an earlier version read. */
const earlierLines = ({ lines = [] }: LedgerDocument) =>
  lines
    .slice(0, MOST_ONCE_KEPT)
    .map(({ tableRate: _, code, unit, qty, unitPrice, discount, ...line }) => line);

test.each(CASES)('what is shown of an invoice comes to its total: %s, %i lines', (kind, count) => {
  const document = invoiceOf(kind, count);
  const item = queued(document);
  const amount = (text: string) => Number(/-?[\d,]+\.\d\d(?= EGP)/.exec(text)?.[0].replaceAll(',', ''));
  /** Each figure is rounded by itself. */
  const addsUp = (amounts: readonly number[]) => {
    const total = amounts.at(-1)!;
    expect(Math.abs(amounts.slice(0, -1).reduce((sum, part) => sum + part, 0) - total)).toBeLessThan(0.025);
    return total;
  };
  const figures = (facts: readonly Fact[]) =>
    facts.slice(facts.findIndex(({ label }) => label === 'الصافي')).map(({ value }) => amount(value));

  const { lines, totals } = detailView(item);
  expect(addsUp(figures(totals))).toBeCloseTo(document.totalAmount, 1);
  for (const line of lines) addsUp(figures(line.facts));
  for (const invoice of [item, archived(document)]) {
    const printed = normalizePrintableDoc(invoice);
    const vat = printed.lines.reduce((sum, line) => sum + line.vat, 0);
    expect(Math.abs(vat - printed.vat)).toBeLessThan(0.25);
    const text = summaryText(printed)
      .split('\n')
      .filter((line) => line.includes('EGP'));
    expect(addsUp(text.map(amount))).toBeCloseTo(document.totalAmount, 1);
  }
});

const sentAnew = (invoice: QuickInvoice) => quickDocument({ ...invoice }, 'INV-2', '6201', {});
const problemsOf = (invoice: QuickInvoice) => invoiceProblems({ ...sentAnew(invoice) });

/** What an invoice says, without the taxes that a form has no place for. */
function contentOf({ receiver, invoiceLines }: TaxDocument, leftOut: readonly string[]) {
  const { type, id, name, address } = receiver!;
  return {
    buyer: [type, id, name, formatAddr(receiver, ''), address?.country],
    lines: invoiceLines.map(({ unitValue, discount, taxableItems, ...line }) => [
      ...[line.description, line.itemCode, line.unitType, line.quantity, unitValue.amountEGP],
      ...[discount?.amount ?? 0, line.netTotal],
      new Set(
        taxableItems
          .filter(({ taxType }) => !leftOut.includes(taxType))
          .map(({ taxType, subType, rate }) => `${taxType} ${subType} ${rate}`),
      ),
    ]),
  };
}

/** Neither form has a place for these, and the books' has one tax for each line. */
const WITHOUT_PLACE = ['T3', 'T9', 'T20'];

test.each(CASES)(
  'what went out, came back and was copied says the same, line by line: %s, %i lines',
  (kind, count) => {
    const document = invoiceOf(kind, count);
    const back = archived(document);
    const form = copiedForm(back, 'INV-2', PREFS);
    const written = signingRequest(form, normalizeManualDocument(draftOf(form)), PREFS, COMPANY);
    const copies: [QuickInvoice, string[]][] = [
      [messageOf(copyOf(back, 'INV-2', ''), ''), WITHOUT_PLACE],
      [written, kind === 'table tax beside VAT' ? ['T2'] : WITHOUT_PLACE],
    ];
    for (const [copy, leftOut] of copies) {
      const withheldApart = kind === 'two withholding rates' ? ['T4'] : [];
      const without = [...leftOut, ...withheldApart];
      const sent = sentAnew(copy);
      expect(contentOf(sent, without)).toEqual(contentOf(document, without));
      // The address doesn't grow on a second way either.
      expect(archived(sent).receiverAddr).toBe(back.receiverAddr);
    }
  },
);

test.each(CASES)('a copy has the total, or names what it lacks: %s, %i lines', (kind, count) => {
  const document = invoiceOf(kind, count);
  const whole = archived(document);
  const earlier = earlierLines(whole);
  const sources: [string, ComposerTemplate][] = [
    ['queue', templateOf(queued(document))],
    ['archive', whole],
    ['archive of an earlier version', { ...whole, lines: earlier }],
    ['a list without lines', { ...whole, lines: [] }],
  ];
  for (const [source, template] of sources) {
    const form = copyOf(template, 'INV-2', 'EG-204118736-9');
    const isCoded = template.lines?.[0]?.code !== undefined;
    expect(form.lines[0]!.itemCode, source).toBe(isCoded ? 'EG-204118736-1' : 'EG-204118736-9');
    const notes = copyNotes(template, totalsOf(form));
    expect(notes.includes('الكميات'), source).toBe(template.lines === earlier);
    const isWithheldApart = kind === 'two withholding rates' && count > 1;
    const missing = isWithheldApart ? 'خصم تحت حساب الضريبة' : LEFT_OUT[kind];
    if (missing) expect(notes, source).toContain(missing);
    else expect(Math.abs(totalsOf(form).total - document.totalAmount), source).toBeLessThan(0.01);
    // Of a buyer abroad the books don't know the whole number.
    const written = form.buyerType === 'F' ? { ...form, buyerId: 'DE-1', country: 'DE' } : form;
    expect(problemsOf(messageOf(written, '')), source).toEqual([]);
  }
});

test.each(CASES)(
  'a copy in the books has the total, or says what it comes to: %s, %i lines',
  (kind, count) => {
    const template = archived(invoiceOf(kind, count));
    const form = copiedForm(template, 'INV-2', PREFS);
    const doc = normalizeManualDocument(draftOf(form));
    const notes = notesOnCopy(template, form);
    const missing = kind === 'table tax beside VAT' ? 'ضريبة الجدول' : LEFT_OUT[kind];
    if (missing) expect(notes).toContain(missing);
    // The books round each line by itself.
    else expect(Math.abs(doc.totalAmount - template.totalAmount)).toBeLessThan(0.02 + count / 1000);
    if (doc.totalAmount !== template.totalAmount) expect(notes).toContain('الإجمالي في الأصل');
    const request = signingRequest(
      kind === 'an export' ? { ...form, counterpartyRin: 'DE-1', country: 'DE' } : form,
      doc,
      PREFS,
      COMPANY,
    );
    const coded = request.lines.map((line) => ({ ...line, itemCode: 'EG-204118736-1' }));
    if (kind !== 'two withholding rates') expect(problemsOf({ ...request, lines: coded })).toEqual([]);
  },
);

const CANCELLED = { status: 'cancelled', netAmount: 100.01, hydrated: false };

test.each<[string, Partial<LedgerDocument>, RegExp, RegExp]>([
  ['only its total', { netAmount: 100.01, needsHydrate: true, hydrated: false }, /^T1:V009:14$/, /من جواه/],
  ['that it has no VAT', { netAmount: 100.01 }, /^T1:V003:0$/, /^$/],
  ['nothing of its tax, and it was cancelled', CANCELLED, /^T1:V003:0$/, /راجعها/],
  ['net and VAT of goods with and without it', { netAmount: 93.01, vatAmount: 7 }, /^T1:V00[39]:/, /راجعها/],
])('of a receipt without lines is known %s', (_what, figures, tax, notes) => {
  const receipt = ledgerDocument({ source: 'eta_receipt', kind: 'receipt', totalAmount: 100.01, ...figures });
  const form = copyOf(receipt, 'R-2', '');
  expect(totalsOf(form).total).toBeCloseTo(100.01, 2);
  for (const line of form.lines) expect(line.tax).toMatch(tax);
  expect(copyNotes(receipt, totalsOf(form))).toMatch(notes);
  const booked = copiedForm(receipt, 'R-2', PREFS);
  expect(normalizeManualDocument(draftOf(booked)).totalAmount).toBe(100.01);
  for (const line of booked.lines) expect(line.tax).toMatch(tax);
});

test.each([
  ['as much as its lines', 114, 'EGP', undefined],
  ['less, after a refund', 57, 'EGP', '57.00'],
  ['as much in dollars', 2.28, 'USD', undefined],
  ['fewer dollars', 1.14, 'USD', '57.00'],
])(
  'a cancelled sale that comes to %s at its source now is copied with what to check',
  (_what, total, currency, told) => {
    const sold = currency === 'USD' ? { currency, sold: 2, fx: 50 } : {};
    const invoice = (name: string) =>
      documentFromSpec({
        receiver: { type: 'P', name },
        lines: [
          { quantity: 1, unitPriceEgp: 100, ...sold, taxes: [{ taxType: 'T1', subType: 'V009', rate: 14 }] },
        ],
      });
    const source_change = { before: 114, total, currency, document: invoice('هدى') };
    const template = templateToCopy({ ...queued(invoice('منى')), source_change });
    const form = copyOf(template, 'INV-2', '');
    expect([form.buyerName, totalsOf(form).total]).toEqual(['هدى', 114]);
    const notes = copyNotes(template, totalsOf(form));
    expect(/الإجمالي في الأصل \D*([\d.]+)/.exec(notes)?.[1]).toBe(told);
  },
);

test('a copy of an invoice that can’t go itself stands for its sale if the owner says so', () => {
  const item = { ...queued(invoiceOf(INVOICE_KINDS[0]!, 1)), id: 'woo:1', awaits_copy: true as const };
  const form = copyOf(templateToCopy(item), 'INV-2', 'EG-1');
  const none = { ledger: [], itemCodes: undefined, itemMap: undefined };
  const { allDocs } = composerContext({ ...none, items: [{ ...item, status: 'valid' }] });
  for (const copy of [form, copyOf(allDocs[0]!, 'INV-2', 'EG-1')])
    expect(missingIn(copy)?.field).toBe('qvn-qi-same');
  const copied = ['yes', 'no'].map((sameSale) => messageOf({ ...form, sameSale }, 'EG-1').copy_of);
  expect(copied).toEqual(['woo:1', undefined]);
  const held = { ...item, awaits_copy: undefined, source: 'manual' as const };
  const problems = [[], ['INVOICE_NUMBER_IN_USE' as const]];
  expect(problems.map((codes) => templateToCopy({ ...held, problems: codes }).sameSale)).toEqual([
    undefined,
    '',
  ]);
});

test('a credit note under a new number gives back from the same invoice', () => {
  const document = { ...invoiceOf(INVOICE_KINDS[0]!, 1), documentType: 'c', references: ['INV-0'] };
  const note = { ...queued(document), referred: { 'INV-0': { uuid: 'U0' } } };
  expect(copyOf(templateToCopy(note), 'INV-2', '')).toMatchObject({ kind: 'credit', reference: 'U0' });
});

test('a template to begin with lacks nothing', () => {
  for (const { doc } of STARTERS) expect(copyNotes(doc, totalsOf(copyOf(doc, '1', '')))).toBe('');
  for (const { doc } of startersFor('sale', PREFS))
    expect(notesOnCopy(doc, copiedForm(doc, '1', PREFS))).toBe('');
});

test('of an invoice in dollars the copy says that it is in pounds, and the books copy it in dollars', () => {
  const sold = normalizeManualDocument({
    ...{ currency: 'USD', fxRate: 50, sapDocTyp: '8', counterpartyName: 'Berlin GmbH' },
    lines: [{ desc: 'تمور', qty: 2, unitPrice: 10, subType: 'V001', rate: 0 }],
  });
  const form = copyOf(sold, 'INV-2', '');
  expect(totalsOf(form).total).toBe(1000);
  expect(copyNotes(sold, totalsOf(form))).toMatch(/USD.*والنسخة بالجنيه/);
  expect(notesOnCopy(sold, copiedForm(sold, 'INV-2', PREFS))).toBe('');
  const back = archived(invoiceOf('an export in dollars', 1));
  expect(copyNotes(back, totalsOf(copyOf(back, 'INV-2', '')))).toMatch(/USD.*والنسخة بالجنيه/);
  const booked = copiedForm(back, 'INV-2', PREFS);
  expect(booked).toMatchObject({ currency: 'USD', fxRate: '50.1234', lines: [{ unitPrice: '12.5' }] });
  expect(notesOnCopy(back, booked)).toBe('');
});

test('a document written in the books can be sent once copied, under the codes of its own products', () => {
  const written = normalizeManualDocument({
    internalId: 'INV-9',
    counterpartyName: 'دلتا',
    counterpartyRin: '204118736',
    lines: [
      { desc: 'مياه غازية', unit: 'وحدة', qty: 3, unitPrice: 10, taxType: 'T2', subType: 'Tbl01', rate: 8 },
      { desc: 'شاي', unit: 'وحدة', qty: 2, unitPrice: 50, rate: 14, whtRate: 0 },
    ],
  });
  const { allDocs, defaultCode } = composerContext({
    ledger: [written],
    items: [],
    itemCodes: { picked: { code: 'EG-204118736-1' } },
    itemMap: { 'مياه غازية': { external_code: 'مياه غازية', egs_code: 'EG-204118736-2' } },
  });
  const form = copyOf(allDocs[0]!, 'INV-10', defaultCode);
  expect(form.lines.map(({ itemCode }) => itemCode)).toEqual(['EG-204118736-2', 'EG-204118736-1']);
  expect(totalsOf(form)).toMatchObject({ tableTax: 2.4, vat: 14, total: written.totalAmount });
  expect(problemsOf(messageOf(form, ''))).toEqual([]);
});

test('the paper of an invoice from the portal tells its quantities, and of an older archive none', () => {
  const whole = archived(invoiceOf('VAT alone', 3));
  const earlier = { ...whole, lines: whole.lines!.map(({ qty: _, ...line }) => line) };
  const quantities = (doc: LedgerDocument) => normalizePrintableDoc(doc).lines.map(({ qty }) => qty);
  expect([quantities(whole), quantities(earlier)]).toEqual([
    [12.5, 0.333, 1],
    [null, null, null],
  ]);
});

test('what was sold at a price below a piastre is copied at it', () => {
  const line = { unitType: 'EA', quantity: 50_000, unitPriceEgp: 0.0475, taxes: [] };
  const screws = archived(documentFromSpec({ receiver: { type: 'P' }, lines: [line] }));
  expect(copyOf(screws, 'INV-2', '').lines[0]).toMatchObject({ quantity: '50000', unitPrice: '0.0475' });
  expect(copiedForm(screws, 'INV-2', PREFS).lines[0]).toMatchObject({ qty: '50000', unitPrice: '0.0475' });
});

test("of one invoice the queue's whole document is offered, whatever the two times say", () => {
  const document = invoiceOf('exempt goods', 3);
  const row = { ...queued(document), eta_uuid: 'U1' };
  const listed = { ...archived(document), lines: [], dateIssued: '2026-12-20T11:00:00Z' };
  const offered = (ledger: LedgerDocument) =>
    composerContext({ ledger: [ledger], items: [row], itemCodes: undefined, itemMap: undefined }).allDocs;
  expect(offered(listed)).toMatchObject([{ lines: { length: 3 } }]);
  expect(offered({ ...listed, isManual: true, uuid: 'man-1' })).toMatchObject([{ lines: { length: 3 } }]);
  // The same number, used again.
  expect(offered({ ...listed, uuid: 'U2' })).toMatchObject([{ uuid: 'U2' }]);
});
