import { belongsTo, type Company, nameFor } from '../company/company';
import { chain } from '../shared/chain';
import { isRecent } from '../shared/recent';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_Q_SKIPPED, type SkipEntry } from './records';

const RETRY_MS = 60 * 60_000;

type Skipped = Readonly<Record<string, SkipEntry>>;

const inTurn = chain();

/** A company's own, by item id: the orders of two may have the same ids. */
export function skippedOf(skipped: Skipped | undefined, company: Company): Skipped {
  const ending = `@${company.id}`;
  const own = Object.entries(skipped ?? {}).filter(([, entry]) => belongsTo(entry, company));
  return Object.fromEntries(
    own.map(([name, entry]) => [name.endsWith(ending) ? name.slice(0, -ending.length) : name, entry]),
  );
}

/** No run takes it up for an hour, or ever. */
export function isPutOff(skipped: Skipped, id: string, now: number = Date.now()): boolean {
  const entry = Object.hasOwn(skipped, id) ? skipped[id] : undefined;
  return entry !== undefined && (entry.code === 'BEFORE_INVOICE_START' || isRecent(entry.at, RETRY_MS, now));
}

/** Remembers, by item id, why approved items can't be entered; the next run after `waitMs` tries them again. */
export async function rememberSkipped(
  codes: ReadonlyMap<string, string>,
  company: Company,
  waitMs: number = RETRY_MS,
): Promise<void> {
  if (codes.size === 0) return;
  const at = Date.now() + waitMs - RETRY_MS;
  await inTurn(async () => {
    const skipped = { ...(await storedRecord(KEY_Q_SKIPPED)) };
    for (const [id, code] of codes)
      skipped[nameFor(skipped, id, company)] = { code, at, company_id: company.id };
    await storageSet(localArea(), { [KEY_Q_SKIPPED]: skipped });
  });
}

/** The owner wants what waits for this tried now. Its row goes on to say why it waits until that has worked. */
export function endWaitFor(code: string, company: Company): Promise<void> {
  return inTurn(async () => {
    const skipped = (await storedRecord(KEY_Q_SKIPPED)) ?? {};
    const waiting = Object.entries(skipped).filter(
      ([, entry]) => entry.code === code && belongsTo(entry, company),
    );
    const ended = Object.fromEntries(waiting.map(([name, entry]) => [name, { ...entry, at: 0 }]));
    if (waiting.length > 0) await storageSet(localArea(), { [KEY_Q_SKIPPED]: { ...skipped, ...ended } });
  });
}

/** These items were approved anew: what kept them back before may be mended. */
export function forgetSkipped(ids: readonly string[], company: Company): Promise<void> {
  return inTurn(async () => {
    const skipped = (await storedRecord(KEY_Q_SKIPPED)) ?? {};
    const names = ids.map((id) => nameFor(skipped, id, company));
    const left = Object.entries(skipped).filter(([name]) => !names.includes(name));
    if (left.length < Object.keys(skipped).length)
      await storageSet(localArea(), { [KEY_Q_SKIPPED]: Object.fromEntries(left) });
  });
}
