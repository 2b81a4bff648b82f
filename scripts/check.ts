/*
 * Runs the type and lint checks; exits with 1 if one fails.
 */
import { failedChecks } from './checks';

const failed = await failedChecks();
console.log(failed.length ? `Failed: ${failed.join(', ')}` : 'Types and lint are fine.');
process.exitCode = failed.length ? 1 : 0;
