import { readFileSync, rmSync } from 'node:fs';
import { failedChecks, tool } from './checks';
import { installPrograms } from './chromium';

const args = process.argv.slice(2);

/** The report of a project's tests; their output comes at the end when it is `quiet`, and only of a failure. */
async function runTests(project: string, { quiet = false, workers = '' } = {}) {
  const file = `.artifacts/${project}-tests.json`;
  rmSync(file, { force: true });
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
  const limit = workers ? [`--maxWorkers=${workers}`] : [];
  const options = ['--project', project, '--passWithNoTests', ...reporters, ...limit];
  const exit = await tool('vitest', ['run', ...options, ...args], quiet);
  const report = JSON.parse(readFileSync(file, 'utf8')) as { numPassedTests: number; numFailedTests: number };
  // A file that breaks outside its tests fails the run without a failed test.
  return { passed: report.numPassedTests, failed: report.numFailedTests || (exit === 0 ? 0 : 1) };
}

// The browsers leave cores idle, which is enough for all else meanwhile.
const checks = failedChecks();
const unit = runTests('unit', { quiet: true, workers: '50%' });
// Without the programs that a browser test takes there is still much to test.
const missing = installPrograms();
const runs = [await (missing ? { passed: 0, failed: 0 } : runTests('browser')), await unit];
const failed = await checks;
if (missing) console.error(`The browser tests did not run. ${missing}`);
if (failed.length) console.log(`Failed checks: ${failed.join(', ')}`);
const total = (of: 'passed' | 'failed') => runs.reduce((sum, run) => sum + run[of], 0);
const failures = total('failed') + failed.length;
console.log(`${total('passed')} passed, ${failures} failed`);
process.exitCode = missing || failures || total('passed') === 0 ? 1 : 0;
