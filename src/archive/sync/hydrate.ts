import type { PortalResult } from '../../portal/calls/answers';
import { otherVersion, PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { extractSchemaKeys } from '../normalize/schema-keys';
import { enrichFromRaw, rawPayload } from './enrich';
import type { SyncProgress } from './options';
import { politeFetch, politePause } from './polite';
import { countOutcome, goesOn, report, type SyncRun } from './run';

/** Portals differ in where a full document is to be had. */
const RAW_PATHS = [
  PORTAL_PATHS.documentRaw,
  PORTAL_PATHS.documentDetails,
  otherVersion(PORTAL_PATHS.documentRaw),
];
/** So many answers in a row without a document mean that the portal gives none now. */
const MOST_MISSES = 12;
/** A save writes whole months: in a busy one it takes longer than the answers that it keeps. */
const SAVE_EVERY_MS = 5000;

/** Where the pass stands in the whole run's progress, and its name for the owner. */
interface Pass {
  start: number;
  span: number;
  label: string;
}

/** Fetches the full documents of those that pass the test; resolves how many are still not whole. */
export async function hydrate(
  run: SyncRun,
  isMeant: (doc: LedgerDocument) => boolean,
  { start, span, label }: Pass,
): Promise<number> {
  const { docs } = run.archive.documents;
  if (run.options.hydrateRaw === false) return 0;
  const positions = docs.flatMap((doc, position) => (isMeant(doc) ? [position] : []));
  let given = 0;
  let misses = 0;
  let savedAt = Date.now();
  for (let first = 0; first < positions.length && goesOn(run); first += run.pace.concurrency) {
    const group = positions.slice(first, first + run.pace.concurrency);
    const progress: SyncProgress = {
      step: 3,
      phase: 'hydrating',
      percent: Math.min(95, Math.round(start + (first / positions.length) * span)),
      detail: `${label}${first + group.length} من ${positions.length}…`,
    };
    report(run, progress);
    for (const [index, answer] of (await fetchGroup(run, group, progress, first === 0)).entries()) {
      if (!answer) continue;
      if (apply(run, group[index]!, answer)) {
        misses = 0;
        if (docs[group[index]!]!.hydrated) given++;
      } else misses++;
    }
    if (misses >= MOST_MISSES) break;
    if (Date.now() - savedAt > SAVE_EVERY_MS) {
      // What could not be written is written by the next save; the run's last one tells when it fails.
      await run.archive.save().catch(() => undefined);
      savedAt = Date.now();
    }
    if (first + group.length < positions.length) await politePause(run, run.pace.raw);
  }
  return positions.length - given;
}

/** The first request of a pass goes alone: it finds out where documents are to be had. */
async function fetchGroup(
  run: SyncRun,
  group: readonly number[],
  progress: SyncProgress,
  isFirst: boolean,
): Promise<(PortalResult | null)[]> {
  const uuids = group.map((position) => run.archive.documents.docs[position]!.uuid);
  const probe = isFirst ? [await fetchOneRawWithProbe(run, uuids.shift()!, progress)] : [];
  const others = uuids.map((uuid) => politeFetch(run, rawPath(run.rawMode, uuid), progress));
  return [...probe, ...(await Promise.all(others))];
}

async function fetchOneRawWithProbe(
  run: SyncRun,
  uuid: string,
  progress: SyncProgress,
): Promise<PortalResult | null> {
  const answer = await politeFetch(run, rawPath(run.rawMode, uuid), progress);
  if (!answer || rawPayload(answer, uuid)) return answer;
  for (const mode of RAW_PATHS.keys()) {
    if (mode === run.rawMode) continue;
    const other = await politeFetch(run, rawPath(mode, uuid), progress);
    if (!other) return null;
    if (!rawPayload(other, uuid)) continue;
    run.rawMode = mode;
    return other;
  }
  return answer;
}

const rawPath = (mode: number, uuid: string) => portalPath(RAW_PATHS[mode]!, { uuid });

/** False when the answer holds no document. */
function apply(run: SyncRun, position: number, answer: PortalResult): boolean {
  const { documents } = run.archive;
  const current = documents.docs[position]!;
  countOutcome(run.diagnostics.rawStatuses, answer);
  const payload = rawPayload(answer, current.uuid);
  if (!payload) return false;
  if (!run.diagnostics.sampleRawKeys.length) run.diagnostics.sampleRawKeys = extractSchemaKeys(payload);
  const full = enrichFromRaw(current, payload, run.taxRin);
  documents.replace(position, full);
  if (full.hydrated) {
    run.counts.hydratedCount++;
    run.counts.updatedCount++;
  }
  return true;
}
