/*
 * Reads from the arguments which lives to run and hands them to vitest through environment
 * variables, in up to three processes at once or a single one for a named life. The highest exit
 * code becomes its own.
 */
import { tool } from './checks';

const HOW = `npm run lives              lives 100 owners' lives, and tells those that end wrongly, shortened
npm run lives 500          as many as you like
npm run lives 500 2000     others: from the 2000th on
npm run lives 500 1 120    long ones: each of 120 moves in place of 40
npm run lives 7:3,12,20    one again, as a failure names it`;
/** At once; each has a core to itself. */
const MOST = 3;

const [wanted = '100', from = '1', moves = '40', ...rest] = process.argv.slice(2);
const isOne = /^\d+:[\d,]*$/.test(wanted);
const areFigures = [...(isOne ? [] : [wanted]), from, moves].every((figure) => /^\d+$/.test(figure));
if (!areFigures || rest.length > 0) {
  console.error(HOW);
  process.exit(1);
}

const run = (settings: object) => {
  // Each child gets a copy of the environment when it is spawned, so the next share can overwrite
  // the variables.
  Object.assign(process.env, settings, { MOVES: moves });
  return tool('vitest', ['run', '--project', 'unit', 'tests/lives'], false);
};
/** Each process lives its share of them. */
function inShares(): Promise<number>[] {
  const shares = Math.min(MOST, Number(wanted));
  // 100 lives from 1 in three shares: they start at 1, 34 and 67 and take 33, 33 and 34.
  const first = (share: number) => Number(from) + Math.floor((Number(wanted) * share) / shares);
  return Array.from({ length: shares }, (_, share) =>
    run({ FROM: first(share), LIVES: first(share + 1) - first(share) }),
  );
}
const codes = await Promise.all(isOne ? [run({ LIFE: wanted })] : inShares());
process.exitCode = Math.max(...codes);
