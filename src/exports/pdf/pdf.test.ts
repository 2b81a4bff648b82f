/*
 * Checks the bytes of the summary page and of the archive by reading them as text. The first test
 * follows the PDF's own offsets and length, the second the names and contents in the archive.
 */
import { expect, test } from 'vitest';
import { buildSinglePdfBytes } from './pdf-page';
import { buildPdfZip } from './pdf-zip';

/**
 * Latin-1 turns each byte into one character, so positions in the text are byte offsets.
 */
const text = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1');

test('the page tells the document, and its table finds every part of the file', () => {
  const file = text(
    buildSinglePdfBytes(
      { internalId: 'ف(7)\\', typeName: 'c', netAmount: 1000, taxAmount: 140.5, total: 1140.5 },
      0,
    ),
  );
  expect(file).toContain('(Invoice: ?\\(7\\)\\\\  Type: c  Status: Valid) Tj');
  expect(file).toContain('(Net: 1000  VAT: 140.5  T4: 0  Total: 1140.5) Tj');
  // Matches only entries ending in "n", which leaves out the free entry at the head of the table.
  const offsets = [...file.matchAll(/^(\d{10}) 00000 n $/gm)].map(([, offset]) => Number(offset));
  expect(offsets).toEqual([20, 69, 126, 252, 322]);
  expect(offsets.map((offset) => file.slice(offset, offset + 5))).toEqual(
    [1, 2, 3, 4, 5].map((n) => `${n} 0 o`),
  );
  const [, start] = /startxref\n(\d+)/.exec(file)!;
  expect(file.slice(Number(start), Number(start) + 4)).toBe('xref');
  const [, length, page] = /\/Length (\d+) >>\nstream\n(.*)endstream/s.exec(file)!;
  expect(page).toHaveLength(Number(length));
});

test('no two files of the archive share a name, and only valid documents have one', () => {
  // "inv:7" becomes inv_7, which differs from INV_7 only in capitals, so it gets _1. That takes
  // the name of "INV_7_1", which has to move on to INV_7_1_1.
  const numbered = ['INV/7', 'X', 'inv:7', 'INV_7_1', 'X'].map((internalId) => ({ internalId }));
  const archive = text(
    buildPdfZip([...numbered, { status: 'Cancelled' }, {}, { internalId: 'own', pdfBytes: [37, 80] }]),
  );
  // Each name stands before its file, and again in the directory at the end.
  const names = archive.match(/[\w-]+\.pdf/g)!;
  expect(names.slice(names.length / 2)).toEqual([
    'INV_7.pdf',
    'X.pdf',
    'inv_7_1.pdf',
    'INV_7_1_1.pdf',
    'X_1.pdf',
    'doc-6.pdf',
    'own.pdf',
  ]);
  // The bytes 37 and 80 are "%P", stored as given; the "PK" after them opens the next record of
  // the archive.
  expect(archive).toContain('own.pdf%PPK');
  expect(text(buildPdfZip([]))).toContain('empty.pdf');
});
