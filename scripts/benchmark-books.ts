import { build } from 'esbuild';
import { chromium } from 'playwright-core';
import type { LedgerDocument } from '../src/tax-engine/ledger-document';
import type * as taxEngine from '../src/tax-engine/tax-engine';
import { ensurePrograms, findChromium } from './chromium';

const DOCUMENTS = 50_000;
const RUNS = 15;
const GOAL_MS = 150;

declare const engine: typeof taxEngine;

ensurePrograms();
const bundle = await build({
  entryPoints: ['src/tax-engine/tax-engine.ts'],
  bundle: true,
  write: false,
  format: 'iife',
  globalName: 'engine',
});
const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: false });
try {
  const page = await browser.newPage();
  await page.addScriptTag({ content: bundle.outputFiles[0]!.text });
  const times = await page.evaluate(
    ({ documents, runs }) => {
      const docs = Array.from({ length: documents }, (_, index): Partial<LedgerDocument> => {
        const month = `${2021 + (index % 5)}-${String((index % 12) + 1).padStart(2, '0')}`;
        return {
          uuid: `${index}`,
          direction: index % 3 ? 'sale' : 'purchase',
          kind: index % 10 ? 'invoice' : 'credit',
          status: index % 25 ? 'valid' : 'cancelled',
          dateIssued: `${month}-10T08:00:00Z`,
          monthKey: month,
          year: month.slice(0, 4),
          netAmount: index * 1.01,
          vatAmount: index * 0.14,
          vatDeductible: true,
        };
      }) as LedgerDocument[];
      return Array.from({ length: runs }, () => {
        const started = performance.now();
        engine.computePeriodSummary(docs, [], null, 'all');
        return performance.now() - started;
      });
    },
    { documents: DOCUMENTS, runs: RUNS },
  );
  const first = Math.round(times[0]!);
  const median = Math.round(times.sort((a, b) => a - b)[RUNS >> 1]!);
  console.log(`The summary of ${DOCUMENTS} documents, in ${RUNS} runs:`);
  console.log(`median ${median} ms, first ${first} ms (goal: under ${GOAL_MS} ms)`);
} finally {
  await browser.close();
}
