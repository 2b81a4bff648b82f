import { loadArchive, openArchive, saveArchive } from '../src/archive/archive';
import type { LedgerDocument } from '../src/tax-engine/ledger-document';
import { ledgerDocument } from '../tests/fakes/ledger-document';

/** Runs inside the extension's worker, on the archive of a company that isn't there. */
const OWNER = '999999999';
const MONTHS = 48;

/** Fills the archive, then adds a month and reads everything; resolves what each took in milliseconds. */
export async function archiveTimes(documents: number) {
  const aMonth = documents / MONTHS;
  const docs = Array.from({ length: documents + aMonth }, (_, index) =>
    document(index, Math.floor(index / aMonth)),
  );
  await saveArchive(OWNER, { docs: docs.slice(0, documents) });
  const archive = await openArchive(OWNER);
  const storing = await taken(async () => {
    await archive.merge(docs.slice(documents));
    await archive.save();
  });
  const opening = await taken(() => openArchive(OWNER));
  const reads: number[] = [];
  while (reads.length < 5) reads.push(await taken(() => loadArchive(OWNER)));
  return { storing, opening, reading: reads.sort((a, b) => a - b)[2]! };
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
