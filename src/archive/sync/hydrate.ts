import type { PortalResult } from '../../portal/calls/answers';
import { otherVersion, PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { uuidOf } from '../merge/document-keys';
import { withReceiptDetails } from '../normalize/receipt';
import { extractSchemaKeys } from '../normalize/schema-keys';
import { enrichFromRaw, rawPayload } from './enrich';
import type { SyncProgress } from './options';
import { isForbidden, isUnreachable, politeFetch, politePause } from './polite';
import { countOutcome, type DetailedKind, goesOn, report, type SyncRun } from './run';

/** Portals differ in where a full document is to be had. */
const PATHS: Record<DetailedKind, readonly string[]> = {
  invoice: [PORTAL_PATHS.documentRaw, PORTAL_PATHS.documentDetails, otherVersion(PORTAL_PATHS.documentRaw)],
  receipt: [PORTAL_PATHS.receiptDetails, PORTAL_PATHS.receiptRaw],
};
/** So many answers in a row that complete no document mean that the portal gives none now. */
const MOST_MISSES = 12;
/** A save writes whole months: in a busy one it takes longer than the answers that it keeps. */
const SAVE_EVERY_MS = 5000;
const ONE_OF_MANY = { isOneOfMany: true };
const ANY_PAGE = portalPath(PORTAL_PATHS.recent, { pageSize: 1, pageNo: 1 });

/** Where the pass stands in the whole run's progress, and its name for the owner. */
interface Pass {
  start: number;
  span: number;
  label: string;
}

const kindOf = ({ source }: LedgerDocument): DetailedKind =>
  source === 'eta_receipt' ? 'receipt' : 'invoice';

/**
 * Fetches the full documents of those that pass the test; resolves how many are still not whole. Each kind has a
 * pass of its own, since many taxpayers find the pages of receipts closed.
 */
export async function hydrate(
  run: SyncRun,
  kind: DetailedKind,
  isMeant: (doc: LedgerDocument) => boolean,
  { start, span, label }: Pass,
): Promise<number> {
  const { docs } = run.archive.documents;
  if (run.options.hydrateRaw === false) return 0;
  const lacking = docs.flatMap((doc, position) => (kindOf(doc) === kind && isMeant(doc) ? [position] : []));
  const untold = kind === 'receipt' ? await withoutOwn(run, lacking) : lacking;
  const positions = untold.filter((position) => !run.silent.has(docs[position]!.uuid));
  let given = 0;
  let refused = 0;
  let misses = 0;
  let isProbed = false;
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
    const answers = await fetchGroup(run, kind, group, progress, !isProbed);
    isProbed ||= !isUnreachable(answers[0]!);
    // Pages of documents may stand still for good: whether the network is lost, only another page tells.
    if (answers.every(isUnreachable)) await politeFetch(run, ANY_PAGE, progress);
    for (const [index, answer] of answers.entries()) {
      if (!answer) continue;
      if (isUnreachable(answer)) run.silent.add(docs[group[index]!]!.uuid);
      if (apply(run, group[index]!, answer)) {
        given++;
        [misses, refused] = [0, 0];
        continue;
      }
      misses++;
      if (isForbidden(answer)) refused++;
    }
    if (misses >= MOST_MISSES) break;
    if (Date.now() - savedAt > SAVE_EVERY_MS) {
      // What could not be written is written by the next save; the run's last one tells when it fails.
      await run.archive.save().catch(() => undefined);
      savedAt = Date.now();
    }
    if (first + group.length < positions.length) await politePause(run, run.pace.raw);
  }
  const left = untold.length - given;
  if (kind === 'receipt' && refused > 0 && refused === misses) run.counts.closedReceiptsCount = left;
  return left;
}

/**
 * Completes the receipts that this device has sent itself; gives the others, for which the portal has to be asked. Sales
 * come first: the returns wait for them, and those of other shops may be closed to their buyer.
 */
async function withoutOwn(run: SyncRun, positions: readonly number[]): Promise<number[]> {
  const { documents } = run.archive;
  const receipts = positions.map((position) => documents.docs[position]!);
  const own = receipts.length ? await run.options.sentReceipts?.(receipts).catch(() => undefined) : undefined;
  const others = positions.filter((position, index) => {
    const receipt = receipts[index]!;
    const document = own?.get(uuidOf(receipt));
    const full = document && withReceiptDetails(receipt, { document });
    if (!full?.hydrated || full.totalAmount !== receipt.totalAmount) return true;
    complete(run, position, full);
    return false;
  });
  const isSale = (position: number) => documents.docs[position]!.direction === 'sale';
  return [...others.filter(isSale), ...others.filter((position) => !isSale(position))];
}

/** The first request of a pass goes alone: it finds out where documents are to be had. */
async function fetchGroup(
  run: SyncRun,
  kind: DetailedKind,
  group: readonly number[],
  progress: SyncProgress,
  isProbing: boolean,
): Promise<(PortalResult | null)[]> {
  const docs = group.map((position) => run.archive.documents.docs[position]!);
  const probe = isProbing ? [await fetchWithProbe(run, kind, docs.shift()!, progress)] : [];
  const path = PATHS[kind][run.detailPaths[kind]]!;
  const others = docs.map(({ uuid }) => politeFetch(run, portalPath(path, { uuid }), progress, ONE_OF_MANY));
  return [...probe, ...(await Promise.all(others))];
}

async function fetchWithProbe(
  run: SyncRun,
  kind: DetailedKind,
  doc: LedgerDocument,
  progress: SyncProgress,
): Promise<PortalResult | null> {
  const known = run.detailPaths[kind];
  let best: PortalResult | null = null;
  for (const place of new Set([known, ...PATHS[kind].keys()])) {
    const path = portalPath(PATHS[kind][place]!, { uuid: doc.uuid });
    const answer = await politeFetch(run, path, progress, ONE_OF_MANY);
    if (!answer || isUnreachable(answer)) return answer;
    const full = detailed(run, doc, answer);
    if (full?.hydrated) {
      run.detailPaths[kind] = place;
      return answer;
    }
    if (!best || (full && !rawPayload(best, doc.uuid))) best = answer;
  }
  return best;
}

/** The document with what the answer tells of it; null when it holds none. */
function detailed(run: SyncRun, doc: LedgerDocument, answer: PortalResult): LedgerDocument | null {
  const payload = rawPayload(answer, doc.uuid);
  if (!payload) return null;
  return kindOf(doc) === 'receipt'
    ? withReceiptDetails(doc, payload)
    : enrichFromRaw(doc, payload, run.taxRin);
}

/** False when the answer leaves the document incomplete. */
function apply(run: SyncRun, position: number, answer: PortalResult): boolean {
  const { documents } = run.archive;
  const current = documents.docs[position]!;
  // That receipts are closed is nothing new to anybody.
  if (kindOf(current) === 'invoice') countOutcome(run.diagnostics.rawStatuses, answer);
  const full = detailed(run, current, answer);
  if (!full) return false;
  if (!run.diagnostics.sampleRawKeys.length)
    run.diagnostics.sampleRawKeys = extractSchemaKeys(rawPayload(answer, current.uuid));
  if (full.hydrated) complete(run, position, full);
  else if (full !== current) documents.replace(position, full);
  return full.hydrated;
}

function complete(run: SyncRun, position: number, full: LedgerDocument): void {
  run.archive.documents.replace(position, full);
  run.counts.hydratedCount++;
  run.counts.updatedCount++;
}
