/*
 * Builds the last progress record of a reading from its outcome. The counts and the reason for
 * stopping decide between paused and done; a reading that is done may still be marked incomplete,
 * with a detail that names what is lacking. The callers give only the two sentences that differ
 * between them.
 */
import { doubtAbout } from '../position/doubts';
import { isUnread } from '../position/form-summaries';
import type { SapSnapshot } from '../position/snapshot';
import { stalePartNames } from '../position/stale-parts';
import type { SapSyncProgress } from '../records';
import type { ArchiveOutcome } from './continue-archive';
import { syncFailureText } from './failure-texts';
import { percentRead } from './progress';

interface Texts {
  done(parsed: number): string;
  paused(parsed: number, total: number): string;
}

/** How a reading ends: done when the portal gives no more, paused when the next one goes on from here. */
export function finishedProgress(
  taxRin: string,
  { snapshot, counts, pausedReason }: Omit<ArchiveOutcome, 'totalFetched'>,
  texts: Texts,
): Omit<SapSyncProgress, 'updatedAt'> & { phase: 'done' | 'paused' } {
  // A reason alone is not enough: a pause asked for during the last batch, with nothing remaining,
  // ends as done.
  const isPaused = pausedReason !== '' && counts.remainingCount > 0;
  const known = { running: false, step: 4 as const, taxRin, syncedAt: snapshot.syncedAt, ...counts };
  if (isPaused) {
    const why =
      pausedReason === 'SAP_SESSION_EXPIRED' ? syncFailureText({ ok: false, error: pausedReason }) : '';
    const kept = texts.paused(counts.parsedCount, counts.totalTargetCount);
    // Stays at 95 percent at most: 60 of 62 rounds to 97 and is shown as 95.
    return {
      ...known,
      phase: 'paused',
      percent: Math.min(percentRead(counts), 95),
      detail: [kept, why].filter(Boolean).join(' '),
    };
  }
  // Summaries that are stored but still without an answer; with 3 returns remaining and 2 of
  // these, the text speaks of 5.
  const unread = Object.values(snapshot.formSummaries).filter(isUnread).length;
  // The doubt is looked for only when no part is named as unanswered. Empty texts drop out, so an
  // empty list means that nothing is lacking.
  const missing = [
    lacking(counts.remainingCount + unread),
    notAnswered(snapshot) || doubtAbout(snapshot, new Date())?.reasonAr,
  ].filter(Boolean);
  // The incomplete mark is left out altogether when nothing is missing, not set to false.
  return {
    ...known,
    phase: 'done',
    percent: 100,
    ...(missing.length > 0 && { incomplete: true }),
    detail: missing.length > 0 ? `${missing.join(' — ')}.` : texts.done(counts.parsedCount),
  };
}

function lacking(returns: number): string {
  return returns > 0 ? `إقرارات لم ترد البوابة بأرقامها: ${returns}، وسنعيد قراءتها في التحديث القادم` : '';
}

function notAnswered(snapshot: SapSnapshot): string {
  const parts = stalePartNames(snapshot);
  if (parts.length === 0) return '';
  const known = stalePartNames(snapshot, true);
  const kept = known.length > 0 ? ` (المعروض من تحديث سابق: ${known.join('، ')})` : '';
  return `لم ترد البوابة بهذه البيانات: ${parts.join('، ')}${kept}`;
}
