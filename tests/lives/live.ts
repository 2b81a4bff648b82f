import { vi } from 'vitest';
import { chanceOf } from './chance';
import type { Idle } from './idle';
import { Life } from './life';
import { MOVES } from './moves';
import { settle } from './owner';

export interface Outcome {
  seed: number;
  /** The moves that came to something, by their numbers. */
  moves: readonly number[];
  story: readonly string[];
  /** What is wrong at its end. */
  faults: readonly string[];
}

const DRAWN = Object.entries(MOVES).flatMap((move) => Array<typeof move>(move[1].often).fill(move));

/**
 * Lives the life of a seed until its owner has done all that is left to do, and has the accountant look at it. Each
 * move has chances of its own: leaving others out changes nothing of it.
 */
export async function live(seed: number, moves: readonly number[], idle: Idle): Promise<Outcome> {
  vi.spyOn(Math, 'random').mockImplementation(chanceOf(seed, -2).next);
  const life = new Life(idle);
  const [played, story]: [number[], string[]] = [[], []];
  const tell = (line: string) => void story.push(`${life.now.slice(5, 16).replace('T', ' ')}  ${line}`);
  const isBegunEarlier = chanceOf(seed, -3).next() < 0.25;
  if (isBegunEarlier) {
    await life.goOnFromEarlier();
    tell('the owner has had version 0.1.15 until now');
  } else await life.begin();
  for (const move of moves) {
    const chance = chanceOf(seed, move);
    const [name, { play }] = chance.of(DRAWN);
    const told = await play(life, chance);
    await idle.rest();
    // What comes to nothing takes no time, so that the life is the same without it.
    if (!told) continue;
    tell(`${name}: ${told}`);
    played.push(move);
    life.goOn();
  }
  const waiting = await settle(life, chanceOf(seed, -1), (line) => tell(`at last ${line}`));
  return { seed, moves: played, story, faults: [...waiting, ...(await life.audit())] };
}

/** The same with as few of its moves as still lead to a fault. */
export async function shortened(failing: Outcome, idle: () => Idle): Promise<Outcome> {
  let shortest = failing;
  for (let size = failing.moves.length >> 1; size > 0; size >>= 1)
    for (let start = 0; start < shortest.moves.length; ) {
      const other = await live(failing.seed, shortest.moves.toSpliced(start, size), idle());
      if (other.faults.length > 0) shortest = other;
      else start += size;
    }
  return shortest;
}
