import { ownRecord } from '../../company/own-records';
import { notifyOnce } from '../../shared/notify-once';
import { changeRecord } from '../../shared/storage';
import { changeItemMap, KEY_LOCAL_ITEM_MAP } from '../item-map';
import { codeKey } from '../portal-code';
import { readPortalCodes } from '../read-portal-codes';
import { scanItemCodes } from '../scan/scan-codes';
import { mergePortalCodeRequests } from './merge-requests';
import { fetchPortalCodeRequests } from './read-requests';
import {
  type CodeEvent,
  type CodeRequest,
  KEY_CODE_EVENTS,
  KEY_CODE_REQUESTS,
  keptRequests,
  MAX_KEPT,
  type PortalCodesState,
  stateOf,
} from './records';

const MAX_EVENTS = 30;

/** What one look at the portal found; the lists are whole, while the stored ones are cut. */
export interface CodesRead extends PortalCodesState {
  ok: true;
  /** Requests that were decided since the last look. */
  decisions: readonly CodeEvent[];
  events: readonly CodeEvent[];
}

/**
 * Reads the taxpayer's codes and requests on a logged-in tab, and tells the owner of what the authority
 * decided. What the portal does not say stays as it was stored.
 */
export async function syncPortalCodeRequestStatuses(
  tabId: number,
  { taxRin = '', activities }: { taxRin?: string; activities?: readonly string[] } = {},
): Promise<CodesRead> {
  const read = await readPortalCodes(tabId);
  const live = await fetchPortalCodeRequests(tabId);
  let whole = stateOf(undefined);
  let decisions: CodeEvent[] = [];
  let events: readonly CodeEvent[] = [];

  await changeRecord(KEY_CODE_REQUESTS, async (held) => {
    const stored = stateOf(held, taxRin);
    const codes = read.ok ? read.codes : stored.codes;
    const requests = mergePortalCodeRequests(stored.requests, live, codes);
    whole = {
      taxRin: taxRin || stored.taxRin,
      activities: activities ?? stored.activities,
      codes,
      requests,
      at: Date.now(),
    };
    decisions = decisionsOn(await awaitedCodes(stored.requests), requests);
    // Told first: once the requests are stored as decided, nobody would tell of them any more.
    events = await keepEvents(decisions);
    await markInMap(decisions);
    return { ...whole, codes: codes.slice(0, MAX_KEPT), requests: keptRequests(requests) };
  });
  for (const decision of decisions) await notify(decision);
  // A new code may be the one that invoices without a code wait for.
  if (decisions.some(({ status }) => status === 'Approved'))
    await scanItemCodes(tabId, 'approved').catch(() => undefined);
  return { ok: true, ...whole, decisions, events };
}

/**
 * The codes that wait for the authority's decision. Linked products tell of them too: the stored requests
 * are those of one company, and give way when the portal shows another.
 */
export async function awaitedCodes(requests: readonly CodeRequest[]): Promise<ReadonlySet<string>> {
  const links = Object.values((await ownRecord(KEY_LOCAL_ITEM_MAP)) ?? {});
  return new Set([
    ...requests.filter(({ status }) => status === 'Submitted').map(({ itemCode }) => codeKey(itemCode)),
    ...links
      .flatMap((link) => [link, ...(link.requested ? [link.requested] : [])])
      .filter((link) => link.portal_status === 'submitted')
      .map((link) => codeKey(link.egs_code)),
  ]);
}

function decisionsOn(awaited: ReadonlySet<string>, requests: readonly CodeRequest[]): CodeEvent[] {
  return requests.flatMap(({ itemCode, codeNameAr, codeName, status, rejectReason }) =>
    status === 'Submitted' || !awaited.has(codeKey(itemCode))
      ? []
      : {
          id: `${itemCode}:${status}`,
          itemCode,
          name_ar: codeNameAr || codeName || itemCode,
          status,
          reason: status === 'Rejected' ? rejectReason : '',
          at: Date.now(),
        },
  );
}

async function keepEvents(decisions: readonly CodeEvent[]): Promise<readonly CodeEvent[]> {
  const kept = await changeRecord(KEY_CODE_EVENTS, (events = []) => {
    const known = new Set(events.map(({ id }) => id));
    const fresh = decisions.filter(({ id }) => !known.has(id)).reverse();
    return fresh.length ? [...fresh, ...events].slice(0, MAX_EVENTS) : undefined;
  });
  return kept ?? [];
}

function notify({ itemCode, name_ar, status, reason }: CodeEvent): Promise<unknown> {
  const named = `${name_ar} (${itemCode})`;
  return status === 'Approved'
    ? notifyOnce(
        `qv-code-ok-${itemCode}`,
        'الضرائب وافقت على كود الصنف ✓',
        `${named} — جاهز للاستخدام في الفواتير تلقائياً.`,
      )
    : notifyOnce(
        `qv-code-rej-${itemCode}`,
        'الضرائب رفضت طلب كود الصنف',
        reason ? `${named} — السبب: ${reason}` : named,
      );
}

async function markInMap(decisions: readonly CodeEvent[]): Promise<void> {
  if (!decisions.length) return;
  const byCode = new Map(decisions.map((decision) => [codeKey(decision.itemCode), decision]));
  const updated_at = new Date().toISOString();
  await changeItemMap((map) =>
    Object.values(map).flatMap((held) => {
      const { requested, ...former } = held;
      const onRequest = requested && byCode.get(codeKey(requested.egs_code));
      if (onRequest?.status === 'Rejected') return [former];
      const entry = onRequest ? requested : held;
      const decision = byCode.get(codeKey(entry.egs_code));
      if (!decision) return [];
      return decision.status === 'Approved'
        ? { ...entry, portal_status: 'approved' as const, updated_at }
        : { ...entry, portal_status: 'rejected' as const, reject_reason: decision.reason, updated_at };
    }),
  );
}
