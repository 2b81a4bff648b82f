/** The browser's locks, which Node.js 20 lacks: one holder at a time, or several that share. */
type Mode = 'exclusive' | 'shared';
type Holder<T> = (lock: object | null) => T | Promise<T>;

type Holders = Map<string, { mode: Mode; ended: Promise<unknown> }[]>;
let present: Holders = new Map();

async function request<T>(
  name: string,
  ...given: [Holder<T>] | [{ mode?: Mode; ifAvailable?: boolean }, Holder<T>]
): Promise<T> {
  const holder = given.at(-1) as Holder<T>;
  const { mode = 'exclusive', ifAvailable = false } = given.length === 2 ? given[0] : {};
  const holders = present;
  const before = holders.get(name) ?? [];
  const inTheWay = before.filter((one) => mode === 'exclusive' || one.mode === 'exclusive');
  if (ifAvailable && inTheWay.length > 0) return holder(null);
  const outcome = Promise.all(inTheWay.map(({ ended }) => ended)).then(() => holder({ name, mode }));
  const own = { mode, ended: outcome.catch(() => undefined) };
  holders.set(name, [...before, own]);
  try {
    return await outcome;
  } finally {
    const left = holders.get(name) ?? [];
    holders.set(
      name,
      left.filter((one) => one !== own),
    );
  }
}

async function query() {
  const held = [...present].flatMap(([name, holders]) => holders.map(({ mode }) => ({ name, mode })));
  return { held };
}

/** As when the page ends that holds them. */
export function loseLocks(): void {
  present.clear();
}

/** Another computer has locks of its own, also while this one stands still. */
export async function onOtherComputer<T>(work: () => Promise<T>): Promise<T> {
  const own = present;
  present = new Map();
  try {
    return await work();
  } finally {
    present = own;
  }
}

Object.defineProperty(globalThis, 'navigator', { value: { locks: { request, query } }, configurable: true });
