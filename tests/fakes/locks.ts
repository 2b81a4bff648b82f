import { type Chain, chain } from '../../src/shared/chain';

/** The browser's locks, which Node.js 20 lacks; a lock is held by one holder at a time. */
const chains = new Map<string, Chain>();

function request<T>(name: string, holder: () => T | Promise<T>): Promise<T> {
  const held = chains.get(name) ?? chain();
  chains.set(name, held);
  return held(holder);
}

Object.defineProperty(globalThis, 'navigator', { value: { locks: { request } }, configurable: true });
