import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { EXPORT_TAX } from '../../documents/usual-tax';
import { quickDocument } from '../../localfirst/invoice/quick-document';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizeManualDocument } from '../../tax-engine/manual-document';
import { prefsOf } from '../preferences';
import { copyable } from './examples';
import { copiedForm, editedForm } from './filled-form';
import {
  draftOf,
  emptyForm,
  type KnownParty,
  type ManualForm,
  newLine,
  withCurrency,
  withDirection,
  withDocumentType,
  withKind,
  withParty,
} from './manual-form';
import { missingIn } from './missing';
import { nextNumber, numberAfter } from './next-number';
import { canBeSigned, lacksNumber, missingForSigning, signingRequest } from './signing';

const PREFS = prefsOf({});
const ledgerLine = { desc: 'x', disc: 0, taxType: 'T1', subType: 'V009', rate: 14, total: 11.4 };
const line = (fields: Partial<ManualForm['lines'][number]>) => ({ ...newLine('sale'), ...fields });
const sale = (fields: Partial<ManualForm> = {}): ManualForm => ({
  ...emptyForm('sale', 'INV-7', PREFS),
  counterpartyName: 'Gulf Build',
  ...fields,
});
const party = (name: string, fields: Partial<KnownParty> = {}): KnownParty => ({
  ...{ name, counterpartyRin: '', counterpartyNationalId: '', address: '', country: '' },
  ...{ isConsumer: false, isAbroad: false },
  ...fields,
});
const DOLLARS = sale({
  ...{ currency: 'USD', fxRate: '٤٨.٥', sapDocTyp: '8', counterpartyRin: 'AE-100' },
  lines: [
    line({ qty: '3', unitPrice: '19.99', tax: 'T1:V001:0' }),
    line({ qty: '1.5', unitPrice: '100', disc: '10', whtRate: '3' }),
    line({ unitPrice: '250', tax: 'T2:Tbl01:10' }),
  ],
});
const INCLUSIVE = sale({
  priceMode: 'inclusive',
  counterpartyRin: '204-118-736',
  lines: [line({ qty: '3', unitPrice: '114', disc: '14' }), line({ unitPrice: '57', whtRate: '1' })],
});
/** A price below a piastre, and one between two. */
const SCREWS = sale({
  lines: [line({ qty: '50000', unitPrice: '0.0475' }), line({ qty: '1000', unitPrice: '0.125', disc: '5' })],
});

test.each([
  // 59.97 + 140 + 19.60 − 4.20 + 275 = 490.37 dollars
  ['dollars, three taxes', DOLLARS, 23_782.95],
  // 342 − 14 + 57, less 1 % of 50
  ['prices with tax', INCLUSIVE, 384.5],
])('%s: the signed invoice comes to what the books say', (_what, form, total) => {
  const doc = normalizeManualDocument(draftOf(form));
  expect(doc.totalAmount).toBe(total);
  const request = { ...signingRequest(form, doc, PREFS, { rin: '310000002', name: 'النيل' }) };
  const signed = quickDocument(request, 'INV-7', '', {});
  expect(signed.issuer).toEqual({ type: 'B', id: '310000002' });
  expect(signed.totalAmount).toBeCloseTo(total, 1);
  expect(signed.netAmount).toBeCloseTo(doc.netAmount, 1);
  expect(signed.receiver).toMatchObject(
    form === DOLLARS ? { type: 'F', id: 'AE-100' } : { type: 'B', id: '204118736' },
  );
});

test('a document that is edited and not changed stays as it is', () => {
  for (const form of [
    DOLLARS,
    INCLUSIVE,
    SCREWS,
    { ...SCREWS, priceMode: 'inclusive' as const },
    withKind(sale({ address: '', paymentStatus: 'partial', paidAmount: '5' }), 'customs', PREFS),
  ]) {
    const stored = normalizeManualDocument(draftOf({ ...form, id: 'man-1' }));
    expect(normalizeManualDocument(draftOf(editedForm(stored, PREFS)))).toEqual(stored);
  }
});

test('a copy is new in all that belongs to one document, and takes no number for another kind of it', () => {
  const portal = (fields: Partial<LedgerDocument>) =>
    ledgerDocument({ uuid: 'U1', internalId: 'INV-6', netAmount: 300, vatAmount: 42, ...fields });
  const copy = copiedForm(
    { ...portal({ counterpartyRin: '29001011234567' }), lines: [{ qty: 3, sales: 300, tax: 42 }] },
    'INV-7',
    PREFS,
  );
  expect(copy).toMatchObject({
    ...{ internalId: 'INV-7', counterpartyRin: '', counterpartyNationalId: '29001011234567' },
    ...{ address: 'القاهرة - مصر', paymentStatus: 'unpaid', copiedUuid: 'U1' },
    lines: [{ qty: '3', unitPrice: '100', tax: 'T1:V009:14' }],
  });
  const abroad = copiedForm(portal({ counterpartyRin: '123456789', isExport: true }), 'INV-7', PREFS);
  expect(abroad.counterpartyRin).toBe('');
  const item = { ...ledgerLine, net: 10, sales: 10, tax: 1.4 };
  const long = portal({ netAmount: 500, vatAmount: 70, lines: Array(40).fill(item) });
  expect(normalizeManualDocument(draftOf(copiedForm(long, '', PREFS))).totalAmount).toBe(570);
  const table = { taxType: 'T2', subType: 'TBL01', rate: 8, net: 50 };
  expect(copiedForm({ lines: [table] }, '', PREFS).lines).toMatchObject([{ tax: 'T2:Tbl01:8' }]);
});

test('a number goes on from the latest document of its direction, and is free everywhere', () => {
  const docs = [
    ledgerDocument({ internalId: 'INV-2026-105', dateIssued: '2026-05-02' }),
    ledgerDocument({ internalId: 'inv-2026-106', dateIssued: '2026-05-01', direction: 'purchase' }),
    ledgerDocument({ internalId: 'SUP-7', dateIssued: '2026-06-01', direction: 'purchase' }),
  ];
  expect(nextNumber(docs, 'sale', ['INV-2026-107 '])).toBe('INV-2026-108');
  expect(nextNumber(docs, 'purchase')).toBe('SUP-8');
  // A till goes on with its own series.
  const receipt = ledgerDocument({ internalId: 'POS-88', dateIssued: '2026-07-01', source: 'eta_receipt' });
  expect(nextNumber([receipt, ...docs], 'sale')).toBe('INV-2026-107');
  expect(nextNumber([receipt], 'sale')).toBe(nextNumber([], 'sale'));
  expect(numberAfter([], 'sale')).toBe('');
  const first = nextNumber([], 'purchase');
  expect(first).toMatch(/^PUR-\d{8}-001$/);
  expect(nextNumber([], 'purchase', [first])).toBe(first.replace('-001', '-002'));
});

test('examples are as different as the ledger has them, and none comes twice', () => {
  const doc = (uuid: string, fields: Partial<LedgerDocument> = {}) =>
    ledgerDocument({ uuid, counterpartyName: uuid, netAmount: 100, vatAmount: 14, ...fields });
  const { examples, offered } = copyable(
    [
      doc('first', { dateIssued: '2026-09-09' }),
      doc('gone', { status: 'cancelled' }),
      doc('refused', { status: 'invalid' }),
      doc('business', { counterpartyRin: '204118736' }),
      doc('withheld', { counterpartyRin: '204118736', whtAmount: 1 }),
      doc('dollars', { currency: 'USD' }),
      doc('again'),
      doc('again', { uuid: 'again-2' }),
      doc('more'),
    ],
    'sale',
  );
  expect(examples.map(({ doc: { uuid } }) => uuid)).toEqual([
    ...['first', 'business', 'withheld', 'again', 'dollars', 'more'],
  ]);
  expect(examples[4]!.badge).toBe('عملة USD');
  expect(offered).toHaveLength(7);
});

test('what would sign a wrong document is held', () => {
  const reason = (fields: Partial<ManualForm>) => {
    const form = sale({ lines: [line({ unitPrice: '5' })], ...fields });
    const doc = normalizeManualDocument(draftOf(form));
    return (missingIn(form, doc) ?? missingForSigning(form))?.field;
  };
  expect(reason({})).toBeUndefined();
  expect(reason({ counterpartyRin: '3101' })).toBe('acc-man-party-rin');
  expect(reason({ lines: [line({ unitPrice: '5' }), line({ whtRate: '2' })] })).toBe('acc-man-wht-1');
  expect(reason({ kind: 'credit' })).toBe('acc-man-prev');
  expect(reason({ counterpartyRin: '', counterpartyNationalId: 'A123' })).toBe('acc-man-party-nid');
  expect(reason({ sapDocTyp: '7' })).toBe('acc-man-party-country');
  expect(reason({ dateIssued: '2026-01-31' })).toBe('acc-man-date');
  expect(canBeSigned(withKind(sale(), 'customs', PREFS))).toBe(false);
});

test('what nobody edited follows the direction', () => {
  const line = { ...newLine('sale'), desc: 'دقيق' };
  const form = sale({ lines: [newLine('sale'), line] });
  const purchase = emptyForm('purchase', 'INV-7', PREFS);
  for (const bought of [withDirection(form, 'purchase', PREFS), withKind(form, 'customs', PREFS)]) {
    expect(bought).toMatchObject({ address: purchase.address, lines: [purchase.lines[0], line] });
    expect(withDirection(bought, 'sale', PREFS)).toEqual(form);
  }
  expect(withDirection(sale({ address: 'Tanta' }), 'purchase', PREFS).address).toBe('Tanta');
  expect(copiedForm({ direction: 'purchase' }, '', PREFS).address).toBe('');
  expect(withKind(withKind(form, 'customs', PREFS), 'receipt', PREFS).sapDocTyp).toBe('');
});

test('a purchase gives its VAT back once its supplier has a number, unless the owner says otherwise', () => {
  const saved = (form: ManualForm) => normalizeManualDocument(draftOf({ ...form, id: 'man-1' }));
  const bought = withDirection(sale({ lines: [line({ unitPrice: '1000' })] }), 'purchase', PREFS);
  const registered = { ...bought, counterpartyRin: '204-118-736' };
  expect(saved(bought).vatDeductible).toBe(false);
  expect(saved(registered).vatDeductible).toBe(true);
  expect(saved(withKind(bought, 'customs', PREFS)).vatDeductible).toBe(true);
  const refused = { ...registered, vatDeductible: false };
  expect(saved(refused).vatDeductible).toBe(false);
  // The number is often found later.
  const found = { ...editedForm(saved(bought), PREFS), counterpartyRin: '204118736' };
  expect(saved(found).vatDeductible).toBe(true);
  expect(saved(editedForm(saved(refused), PREFS)).vatDeductible).toBe(false);
  expect(saved(copiedForm({ ...saved(bought), vatDeductible: true }, '', PREFS)).vatDeductible).toBe(false);
});

test.each<[who: string, changes: Partial<ManualForm>, text: string | undefined, copied?: string]>([
  ['a known company whose name was completed', { counterpartyName: 'Delta Trading' }, '204118736'],
  ['a known company whose number was wiped', { counterpartyName: 'Delta' }, '204118736'],
  ['anybody new', { counterpartyName: 'Nile' }, 'Nile'],
  ['a company with its number', { counterpartyName: 'Nile', counterpartyRin: '310000001' }, undefined],
  ['a known consumer', { counterpartyName: 'Mona' }, undefined],
  ['who stands in the books alone', { counterpartyName: 'Sara' }, 'Sara'],
  ['whoever is said to be one', { counterpartyName: 'Nile', sapDocTyp: '5' }, undefined],
  ['nobody in particular', { counterpartyName: 'مستهلك نهائى' }, undefined],
  ['a company with a short name', { counterpartyName: 'WE' }, 'WE'],
  ['the buyer on a receipt', { counterpartyName: 'Nile', kind: 'receipt' }, undefined],
  ["whoever gets a consumer's invoice", { counterpartyName: 'Nile' }, undefined, 'Mona'],
  ["whoever gets a company's", { counterpartyName: 'Nile' }, 'Nile', 'Delta'],
  ["a known company that gets a consumer's", { counterpartyName: 'Delta Trading' }, '204118736', 'Mona'],
])('who is asked for a number before signing: %s', (_who, changes, text, copied = '') => {
  const parties = [
    party('Delta', { counterpartyRin: '204118736' }),
    party('Mona', { isConsumer: true }),
    party('Sara'),
  ];
  const question = lacksNumber(sale(changes), parties, copied)?.text;
  if (text) expect(question).toContain(text);
  else expect(question).toBeUndefined();
});

test('the usual tax follows the buyer abroad and back, by his name or the type of document', () => {
  const parties = [party('Delta', { counterpartyRin: '204118736' }), party('Gulf Build', { isAbroad: true })];
  const taxes = ({ lines }: ManualForm) => lines.map(({ tax }) => tax);
  const exempt = line({ tax: 'T1:V003:0' });
  const form = sale({ counterpartyName: 'Gulf Build', lines: [line({}), exempt] });
  const abroad = withParty(form, parties, PREFS);
  expect(taxes(abroad)).toEqual([EXPORT_TAX, exempt.tax]);
  expect(taxes(withDocumentType(form, '8'))).toEqual(taxes(abroad));
  // A copied export tells it by its lines alone.
  for (const exported of [abroad, { ...abroad, sapDocTyp: '' }]) {
    const back = withParty({ ...exported, counterpartyName: 'Delta' }, parties, PREFS);
    expect(back.sapDocTyp).toBe('');
    expect([back, withDocumentType(exported, '1')].map(taxes)).toEqual([taxes(form), taxes(form)]);
  }
  expect(taxes(withDocumentType({ ...abroad, sapDocTyp: '' }, '3'))).toEqual(taxes(abroad));
  const bought = withDirection(form, 'purchase', PREFS);
  expect(taxes(withParty(bought, parties, PREFS))).toEqual(taxes(form));
});

test('a known party brings its number and address; those of the party before go', () => {
  const parties = [
    party('Delta', { counterpartyRin: '204118736', address: 'Tanta' }),
    party('Gulf Build', {
      counterpartyNationalId: 'AE 100-2',
      address: 'Dubai',
      isAbroad: true,
      country: 'AE',
    }),
  ];
  const delta = withParty(sale({ counterpartyName: ' delta ' }), parties, PREFS);
  expect(delta).toMatchObject({ counterpartyRin: '204118736', address: 'Tanta' });
  const gulf = withParty({ ...delta, counterpartyName: 'Gulf Build' }, parties, PREFS);
  expect(gulf).toMatchObject({ counterpartyRin: '', counterpartyNationalId: 'AE 100-2', address: 'Dubai' });
  const other = withParty({ ...gulf, counterpartyName: 'Oman Build' }, parties, PREFS);
  expect(other).toMatchObject({ counterpartyNationalId: '', country: '' });
  const stranger = { ...delta, counterpartyName: 'Nile' };
  const { address } = emptyForm('sale', '', PREFS);
  expect(withParty(stranger, parties, PREFS)).toMatchObject({ counterpartyRin: '', address });
  const renamed = { ...stranger, id: 'man-1' };
  expect(withParty(renamed, parties, PREFS)).toEqual(renamed);
  const own = withParty(sale({ counterpartyName: 'Delta', address: 'Giza' }), parties, PREFS);
  expect(own.address).toBe('Giza');
  expect(withCurrency(own, 'USD', { ...PREFS, fxRates: { USD: 51.2 } }).fxRate).toBe('51.2');
});
