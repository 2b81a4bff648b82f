/** The browser's locks, which Node.js 20 lacks: one holder at a time, or several that share. */
type Mode = 'exclusive' | 'shared';
type Holder<T> = (lock: object | null) => T | Promise<T>;

const holders = new Map<string, { mode: Mode; ended: Promise<unknown> }[]>();

async function request<T>(
  name: string,
  ...given: [Holder<T>] | [{ mode?: Mode; ifAvailable?: boolean }, Holder<T>]
): Promise<T> {
  const holder = given.at(-1) as Holder<T>;
  const { mode = 'exclusive', ifAvailable = false } = given.length === 2 ? given[0] : {};
  const present = holders.get(name) ?? [];
  const inTheWay = present.filter((one) => mode === 'exclusive' || one.mode === 'exclusive');
  if (ifAvailable && inTheWay.length > 0) return holder(null);
  const outcome = Promise.all(inTheWay.map(({ ended }) => ended)).then(() => holder({ name, mode }));
  const own = { mode, ended: outcome.catch(() => undefined) };
  holders.set(name, [...present, own]);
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
  const held = [...holders].flatMap(([name, present]) => present.map(({ mode }) => ({ name, mode })));
  return { held };
}

/** As when the page ends that holds them. */
export function loseLocks(): void {
  holders.clear();
}

Object.defineProperty(globalThis, 'navigator', { value: { locks: { request, query } }, configurable: true });
