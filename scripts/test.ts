import { readFileSync, rmSync } from 'node:fs';
import { failedChecks, tool } from './checks';
import { ensurePrograms } from './chromium';

const REPORT = '.artifacts/tests.json';

ensurePrograms();
rmSync(REPORT, { force: true });
const failed = await failedChecks();
const testsExit = await tool(
  'vitest',
  ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${REPORT}`, ...process.argv.slice(2)],
  false,
);
const report = JSON.parse(readFileSync(REPORT, 'utf8')) as { numPassedTests: number; numFailedTests: number };
if (failed.length) console.log(`Failed checks: ${failed.join(', ')}`);
// A file that breaks outside its tests fails the run without a failed test.
const failures = report.numFailedTests + failed.length || (testsExit === 0 ? 0 : 1);
console.log(`${report.numPassedTests} passed, ${failures} failed`);
process.exitCode = failures || report.numPassedTests === 0 ? 1 : 0;
