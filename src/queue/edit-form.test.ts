import { expect, test } from 'vitest';
import type { DocumentLine } from '../documents/tax-document';
import { editForm, editPatch, mistakeIn } from './edit-form';
import type { QueueItem } from './records';

const line = {
  description: 'زيت زيتون',
  itemCode: 'EG-123456789-1001',
  unitType: 'KGM',
  quantity: 2.5,
  unitValue: { currencySold: 'EGP', amountEGP: 99.99999 },
  discount: { rate: 0, amount: 12.5 },
  taxableItems: [
    { taxType: 'T4', subType: 'W010', rate: 2, amount: 4.75 },
    { taxType: 'T1', subType: 'V009', rate: 10, amount: 23.75 },
  ],
} as DocumentLine;

const invoice = (...invoiceLines: DocumentLine[]): QueueItem => ({
  id: '1',
  doc_kind: 'invoice',
  document: { receiver: { type: 'B', id: '123456789', name: 'دلتا' }, invoiceLines },
});

/** What the browser sends of the form: a choice that is not offered would be left out. */
function filledIn(item: QueueItem, changes: Record<string, string> = {}): FormData {
  const { docKind, withholding, lines, references, ...fields } = editForm(item);
  const data = new FormData();
  const choose = (name: string, { chosen, choices }: typeof withholding) => {
    if (choices.some(({ value }) => value === chosen)) data.append(name, chosen);
  };
  for (const [name, value] of Object.entries(fields)) data.append(name, value);
  for (const reference of references) data.append('reference', reference);
  choose('docKind', docKind);
  choose('withholding', withholding);
  for (const [place, { tax, tableTax, ...columns }] of lines.entries()) {
    data.append('line', String(place));
    for (const [name, value] of Object.entries(columns)) data.append(name, String(value));
    choose('tax', tax);
    choose('tableTax', tableTax);
  }
  for (const [name, value] of Object.entries(changes)) data.set(name, value);
  return data;
}

test('a new buyer name changes nothing else: discount, unit, unusual tax and withholding go back as they were', () => {
  const item = invoice(line, { ...line, taxableItems: [] });
  const patch = editPatch(item, filledIn(item, { buyerName: 'الدلتا للتجارة' }));
  const kept = {
    description: 'زيت زيتون',
    itemCode: 'EG-123456789-1001',
    quantity: 2.5,
    unitPrice: 99.99999,
    unitType: 'KGM',
    discount: { rate: 0, amount: 12.5 },
    tableRate: 0,
  };
  expect(patch).toEqual({
    doc_kind: 'invoice',
    buyer_type: 'B',
    buyer_id: '123456789',
    buyer_name: 'الدلتا للتجارة',
    wht_rate: 2,
    lines: [
      { ...kept, line: 0, taxType: 'T1', subType: 'V009', taxRate: 10 },
      { ...kept, line: 1, taxType: '', subType: '', taxRate: 0 },
    ],
    kept_total: null,
  });
});

test("a note's invoice is named by the portal's id, also out of the address of its page", () => {
  const item = invoice(line);
  Object.assign(item.document!, { documentType: 'c', references: ['105'] });
  const uuid = '42S512YACQBRSRHYKBXBTGQG22';
  expect(editPatch(item, filledIn(item))).toMatchObject({ references: ['105'] });
  expect(editPatch(item, filledIn(item, { reference: ' ' }))).toMatchObject({ references: [] });
  const typed = { reference: `https://portal.example/documents/${uuid}/share` };
  expect(editPatch(item, filledIn(item, typed))).toMatchObject({ references: [uuid] });
});

test('figures and the tax number typed in Arabic digits are saved as such', () => {
  const item = invoice(line);
  const typed = { buyerId: '٢٠٤٨١٥٧٣٣', quantity: '٣', unitPrice: '١٢٫٧٥' };
  expect(editPatch(item, filledIn(item, typed))).toMatchObject({
    buyer_id: '204815733',
    lines: [{ quantity: 3, unitPrice: 12.75 }],
  });
});

test.each([
  ['', { rate: 0, amount: 0 }],
  ['٥٠', { rate: 0, amount: 50 }],
  ['10%', { rate: 10, amount: 25 }],
])('a discount that is typed as "%s"', (discount, meant) => {
  const item = invoice(line);
  const typed = { discount, quantity: '5', unitPrice: '50' };
  expect(editPatch(item, filledIn(item, typed)).lines[0]?.discount).toEqual(meant);
});

test.each([
  [{ buyerType: 'P', buyerId: '٠٠٢٠١٠١٢٣٤٥٦٧٨' }, 'inv-edit-bid'],
  [{ buyerType: 'P', buyerId: '' }, undefined],
  [{ buyerType: 'B', buyerId: 'DE123456789' }, 'inv-edit-bid'],
  [{ buyerType: 'F' }, 'inv-edit-bcountry'],
  [{ buyerType: 'F', buyerCountry: 'DE' }, undefined],
])('a mistake in %j is told at %s', (typed, field) => {
  const item = invoice(line);
  expect(mistakeIn(editPatch(item, filledIn(item, typed)))?.field).toBe(field);
});

test('what takes back a sale is offered no other kind', () => {
  const note = invoice(line);
  const { docKind } = editForm({
    ...note,
    doc_kind: 'receipt',
    document: { ...note.document, documentType: 'c' },
  });
  expect([docKind.chosen, docKind.choices.length]).toEqual(['invoice', 1]);
});
