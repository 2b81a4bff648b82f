import { tool } from './checks';

const HOW = `npm run lives              lives 100 owners' lives, and tells the shortest that ends wrongly
npm run lives 500          as many as you like
npm run lives 500 2000     others: from the 2000th on
npm run lives 7:3,12,20    one again, as a failure names it`;

const [wanted = '100', from = '1', ...rest] = process.argv.slice(2);
const isOne = /^\d+:[\d,]*$/.test(wanted);
if ((!isOne && !/^\d+$/.test(wanted)) || !/^\d+$/.test(from) || rest.length > 0) {
  console.error(HOW);
  process.exit(1);
}
Object.assign(process.env, isOne ? { LIFE: wanted } : { LIVES: wanted, FROM: from });
process.exitCode = await tool('vitest', ['run', '--project', 'unit', 'tests/lives'], false);
