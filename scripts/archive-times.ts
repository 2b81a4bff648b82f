/*
 * Measures an archive of `documents` generated documents spread over 48 months. Filling it is not
 * timed; what counts is opening it, merging one further month and saving, and then reading all
 * back. `archiveTimes` makes its data with `document` and clocks each task with `taken`, which
 * waits for the task's promise and rounds to whole milliseconds.
 */
import { openArchive, saveArchive } from '../src/archive/archive';
import { STATUS_SCHEMA_VERSION } from '../src/archive/archive-records';
import { archiveReader } from '../src/archive/reader';
import type { LedgerDocument } from '../src/tax-engine/ledger-document';
import { ledgerDocument } from '../tests/fakes/ledger-document';

const MONTHS = 48;

/** Fills a company's archive, adds a month and reads all; resolves what that took in milliseconds. */
export async function archiveTimes(owner: string, documents: number) {
  const aMonth = documents / MONTHS;
  // With 50,000 documents a month has about 1041.67, and `Array.from` cuts the length to 51,041.
  // Index 51,040 falls into month 48, which `document` dates 2025-01, just after the months from
  // 2021-01 to 2024-12.
  const docs = Array.from({ length: documents + aMonth }, (_, index) =>
    document(index, Math.floor(index / aMonth)),
  );
  await saveArchive(owner, { docs: docs.slice(0, documents), statusSchemaVersion: STATUS_SCHEMA_VERSION });
  const storing = await taken(async () => {
    const archive = await openArchive(owner);
    await archive.merge(docs.slice(documents));
    await archive.save();
  });
  const reads: number[] = [];
  while (reads.length < 5) reads.push(await taken(() => archiveReader(owner).documents()));
  // The middle of five sorted reads, so that one slow read doesn't decide the figure.
  return { storing, reading: reads.sort((a, b) => a - b)[2]! };
}

async function taken(task: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await task();
  return Math.round(performance.now() - started);
}

/** As long as a real one with its lines. */
function document(index: number, month: number): LedgerDocument {
  const line = { desc: `صنف رقم ${index}`, sales: 100, disc: 0, net: 100, total: 114 };
  return ledgerDocument({
    uuid: `BENCHMARK${index}`,
    internalId: `INV-${index}`,
    dateIssued: `${2021 + Math.floor(month / 12)}-${String((month % 12) + 1).padStart(2, '0')}-10T08:00:00Z`,
    counterpartyName: 'شركة النيل للأغذية والتوريدات العمومية',
    counterpartyRin: '987654321',
    receiverAddr: 'شارع النيل، الجيزة',
    netAmount: 300,
    vatAmount: 42,
    lines: Array.from({ length: 3 }, () => ({ ...line, taxType: 'T1', subType: 'V009', rate: 14, tax: 14 })),
  });
}
