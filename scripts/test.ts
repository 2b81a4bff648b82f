import { readFileSync, rmSync } from 'node:fs';
import { failedChecks, tool } from './checks';
import { installPrograms } from './chromium';

const REPORT = '.artifacts/tests.json';

rmSync(REPORT, { force: true });
const failed = await failedChecks();
// Without the programs that a browser test takes there is still much to test.
const missing = installPrograms();
const projects = missing ? ['--project', 'unit'] : [];
const testsExit = await tool(
  'vitest',
  [
    ...['run', '--reporter=default', '--reporter=json', `--outputFile.json=${REPORT}`],
    ...projects,
    ...process.argv.slice(2),
  ],
  false,
);
const report = JSON.parse(readFileSync(REPORT, 'utf8')) as { numPassedTests: number; numFailedTests: number };
if (missing) console.error(`The browser tests did not run. ${missing}`);
if (failed.length) console.log(`Failed checks: ${failed.join(', ')}`);
// A file that breaks outside its tests fails the run without a failed test.
const failures = report.numFailedTests + failed.length || (testsExit === 0 ? 0 : 1);
console.log(`${report.numPassedTests} passed, ${failures} failed`);
process.exitCode = missing || failures || report.numPassedTests === 0 ? 1 : 0;
