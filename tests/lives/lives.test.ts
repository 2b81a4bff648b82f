/*
 * Lives simulated owners' lives one after another, one for each seed, and fails with the story of
 * the shortest faulty one. The environment decides how many lives there are, or names a single one
 * to live again. Before each life newIdle makes a fresh Idle and leaves it in `worker`, where the
 * mocked `quietly` finds it. Because that slot and the mocked Math.random are shared, lives can't
 * run side by side.
 */
import 'fake-indexeddb/auto';
import { beforeEach, test, vi } from 'vitest';
import { Idle } from './idle';
import { live, type Outcome, shortened } from './live';

/** How many lives, the seed of the first, and how long they are; or one with these moves, as a failure names it. */
const { LIVES = '4', FROM = '1', MOVES = '40', LIFE = '' } = process.env;
const ALL = Array.from({ length: Number(MOVES) }, (_, move) => move);

/**
 * Hoisted because vi.mock factories are moved above the imports, where an ordinary constant
 * wouldn't exist yet.
 */
const worker = vi.hoisted(() => ({ idle: null as Idle | null }));
vi.mock('../../src/shared/pause', () => ({ pause: async () => undefined }));
vi.mock('../../src/shared/quietly', () => ({
  quietly: (step: () => unknown) => worker.idle?.quietly(step),
}));

beforeEach(() => {
  // Only Date is faked: real timers go on, so awaited work can still finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const nothing = () => null;
  vi.stubGlobal('document', {
    ...{ body: {}, activeElement: null, createTreeWalker: nothing },
    ...{ querySelector: nothing, getElementById: nothing },
  });
  return () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  };
});

function newIdle(): Idle {
  worker.idle = new Idle();
  return worker.idle;
}

/**
 * '7:0,3,12' gives seed 7 with the moves 0, 3 and 12; '7' alone gives it ALL.
 */
function lifeNamed(name: string): [seed: number, moves: number[]] {
  const [seed = '', moves = ''] = name.split(':');
  return [Number(seed), moves ? moves.split(',').map(Number) : ALL];
}

/** To be lived again by its first line. */
const told = ({ seed, moves, story, faults }: Outcome) =>
  [`npm run lives ${seed}:${moves}`, ...story, ...faults.map((fault) => `→ ${fault}`)].join('\n');

test("an owner's sales are declared once, and his books are right, whatever his life was like", async () => {
  const lives = LIFE
    ? [lifeNamed(LIFE)]
    : Array.from({ length: Number(LIVES) }, (_, index) => [Number(FROM) + index, ALL] as const);
  let worst: Outcome | undefined;
  for (const [seed, moves] of lives) {
    const outcome = await live(seed, moves, newIdle());
    if (LIFE) console.log(told(outcome));
    if (outcome.faults.length === 0) continue;
    const short = LIFE ? outcome : await shortened(outcome, newIdle);
    // Whoever has thousands lived needn't wait for the last.
    if (!LIFE) console.log(told(short));
    // Of equally short lives the first stays.
    if (!worst || short.moves.length < worst.moves.length) worst = short;
  }
  if (worst) throw new Error(told(worst));
}, 0);
