import type { Company } from '../company/company';
import { toBase64 } from '../shared/bytes';
import { chain } from '../shared/chain';
import { companyRecord } from '../shared/storage';
import { utf8 } from './crypto/ciphers';
import type { CompanySession } from './crypto/session';
import { postStateOp, type StateChange } from './state-client';

/**
 * The encrypted copies of this device's records at the account server. It takes one only over the very
 * version that it holds, so a version counts once the server took it, and what it missed is sent again.
 */

/** One record as it is to be copied. */
export interface ServerCopy {
  /** Tells it from the company's other records. */
  name: string;
  /** Tells one state of the record from the next. */
  state: string;
  change: Omit<StateChange, 'base_ver'>;
}

/** By the record's name, which version the server holds, and of which state. */
type Held = Readonly<Record<string, { ver: number; state: string }>>;

/** `key` names the company's key: under another one the server knows none of these. */
interface Copies {
  key: string;
  held: Held;
}

const KEY_SERVER_COPIES = 'quorvalen_server_copies_';

declare module '../shared/storage' {
  interface CompanyRecords {
    /** The account server knows the company by its own id, not by its tax number. */
    [KEY_SERVER_COPIES]: Copies;
  }
}

const recordOf = ({ id }: Company) => companyRecord(KEY_SERVER_COPIES, id);

/** Several in a row are noted together; the worker may end before the last. */
const NOTED_AT_ONCE = 50;
/** More than a queue holds: of the rest nothing is sent any more. */
const KEPT = 20_000;
/** How far the server's version may be from the one that was noted, by lost answers and other devices. */
const REACH = 10;
const FURTHEST = 200;
/** So many records for which no version fits end a round. */
const REFUSALS = 3;

/** One after another, beside all other work: a server that hangs holds up no invoice. */
const inTurn = chain();

export async function sealedCopy(
  session: CompanySession,
  epoch: number,
  entry: { coll: string; name: string; state: string; ad: string },
  content: object,
): Promise<ServerCopy> {
  const { coll, name, state, ad } = entry;
  const blob = toBase64(await session.seal(utf8(JSON.stringify(content)), utf8(ad)));
  const change = { scope: 'c' as const, coll, key_h: await session.keyH(coll, name), blob, cdk_ver: epoch };
  return { name: copyName(coll, name), state, change };
}

export const copyName = (coll: string, name: string) => `${coll}|${name}`;

/** Whether the server holds a record's present state, as far as this device knows. */
export async function heldCopies(company: Company, session: CompanySession) {
  const held = await heldUnder(company, await keyName(session));
  return (name: string, state: string) => Object.hasOwn(held, name) && held[name]!.state === state;
}

/** Never rejects; what the server didn't take is told to it with the next refresh. */
export function sendCopies(
  company: Company,
  session: CompanySession,
  copies: readonly ServerCopy[],
): Promise<void> {
  return inTurn(async () => {
    const key = await keyName(session);
    for (let at = 0; at < copies.length; at += NOTED_AT_ONCE)
      if (!(await sendSome(company, key, copies.slice(at, at + NOTED_AT_ONCE)))) return;
  }).catch(() => undefined);
}

/** False: there is no server now. */
async function sendSome(company: Company, key: string, copies: readonly ServerCopy[]): Promise<boolean> {
  const held = await heldUnder(company, key);
  const taken: Record<string, { ver: number; state: string }> = {};
  let isThere = true;
  let refused = 0;
  for (const { name, state, change } of copies) {
    const known = taken[name] ?? (Object.hasOwn(held, name) ? held[name] : undefined);
    if (known?.state === state) continue;
    const ver = known?.ver ?? 0;
    const next = await put(company, change, ver);
    isThere = next !== 'away' && refused < REFUSALS;
    if (!isThere) break;
    // The next refresh looks further on; the others don't wait for it.
    if (next === 'refused') refused++;
    taken[name] =
      typeof next === 'number' ? { ver: next, state } : { ver: (ver + REACH) % FURTHEST, state: '' };
  }
  if (Object.keys(taken).length > 0) {
    const others = Object.entries(held).filter(([name]) => !Object.hasOwn(taken, name));
    const kept = Object.fromEntries([...others, ...Object.entries(taken)].slice(-KEPT));
    await recordOf(company).change(() => ({ key, held: kept }));
  }
  return isThere;
}

/** The version that the server then holds, or why it took none. */
async function put(
  company: Company,
  change: ServerCopy['change'],
  known: number,
): Promise<number | 'refused' | 'away'> {
  for (const base_ver of versionsAround(known)) {
    const answer = await postStateOp('sync', { since: 0, changes: [{ ...change, base_ver }] }, company);
    if (answer.ok === true) return base_ver + 1;
    // Another version is there. What another device wrote can't be read, so the later state replaces it.
    if (answer.http !== 409) return 'away';
  }
  return 'refused';
}

function versionsAround(known: number): number[] {
  const steps = Array.from({ length: REACH }, (_, index) => index + 1);
  const near = steps.flatMap((step) => [known + step, known - step]);
  // None at all, where the owner has deleted them.
  return [...new Set([known, ...near.filter((version) => version > 0), 0])];
}

async function heldUnder(company: Company, key: string): Promise<Held> {
  const stored = await recordOf(company).read();
  return stored?.key === key ? stored.held : {};
}

const keyName = async (session: CompanySession) => (await session.keyH('copies', '')).slice(0, 16);
