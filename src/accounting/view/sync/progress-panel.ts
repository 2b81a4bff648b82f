/*
 * Turns the stored progress of a portal sync into a card with a title, counts and buttons. It
 * keeps no state of its own: the buttons start another sync, ask the worker to stop, or remove the
 * stored record, and without a record no card is drawn.
 */
import { type ArchiveSyncProgress, KEY_ARCHIVE_SYNC_PROGRESS } from '../../../archive/records';
import { localArea, storageRemove } from '../../../shared/storage';
import type { Tone } from '../../../shared/tone';
import { html, nothing } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { progressCard } from '../parts/progress';
import { startPortalSync, thisMonth } from './portal-sync';

/**
 * Four entries, to match the step numbers in the progress record, whose first text counts as 1/4.
 */
const STEPS = ['1. جلسة البوابة', '2. المبيعات والمشتريات', '3. التفاصيل والضرائب', '4. منع التكرار والحفظ'];

/** The portal sync that runs, or how the last one ended. */
export function syncProgress(progress: ArchiveSyncProgress | undefined) {
  if (!progress) return nothing;
  const { running, phase } = progress;
  // A running sync can only be stopped, and only once. An ended one can be closed, and tried again
  // unless it was whole or the owner cancelled it.
  return progressCard(progress, {
    ...{ id: 'acc-sync-panel', part: 'acc-sp', steps: STEPS, stepsId: 'acc-sync-stepper' },
    ...outcomeOf(progress),
    facts: factsOf(progress),
    actions: running
      ? html`<button type="button" id="acc-sync-cancel" class="small" ?disabled=${progress.cancelling} @click=${cancel}>إيقاف بأمان</button>`
      : html`${isWhole(progress) || phase === 'cancelled' ? nothing : again(progress)}<button type="button" id="acc-sync-dismiss" class="small" @click=${dismiss}>إغلاق</button>`,
  });
}

/** The months that are done are not read again. */
function again({ fromDate, toDate }: ArchiveSyncProgress) {
  const start = () => startPortalSync(fromDate || thisMonth(), toDate || thisMonth());
  return html`<button type="button" id="acc-sync-again" class="small" @click=${start}>إعادة المحاولة</button>`;
}

/** Every month came; a sync that missed some ends as done, too. */
export function isWhole({ running, phase, error }: ArchiveSyncProgress): boolean {
  return !running && phase === 'done' && !error;
}

/**
 * The order of the cases matters. An error phase in a sync that still runs changes only the tone,
 * and a done phase that carries an error must fall through to the last case.
 */
function outcomeOf(progress: ArchiveSyncProgress): { tone: Tone; title: string } {
  const { running, phase } = progress;
  if (phase === 'error' && !running) return { tone: 'bad', title: 'توقف السحب مؤقتاً' };
  if (running) return { tone: phase === 'error' ? 'bad' : 'ready', title: 'جاري سحب الفواتير من البوابة…' };
  if (isWhole(progress)) return { tone: 'ok', title: 'اكتمل سحب فواتير البوابة بنجاح ✓' };
  if (phase === 'cancelled') return { tone: 'ready', title: 'تم إيقاف السحب وحفظ ما تم سحبه' };
  return { tone: 'wait', title: 'توقف السحب مؤقتاً' };
}

function factsOf(progress: ArchiveSyncProgress): string[] {
  // The count of finished months wins over the index: with no count, index 3 and a total of 12,
  // the fact reads 3 / 12.
  const { totalMonths = 0, monthsProcessed, monthIndex = 0, addedCount, updatedCount = 0 } = progress;
  const { duplicateSkippedCount, breakdown } = progress;
  // Each text stands beside the condition for showing it. An added count of 0 is shown because it
  // is known, while 0 updated, credits or debits are left out.
  const facts: [text: string, isSaid: unknown][] = [
    [`الشهور: ${monthsProcessed ?? monthIndex} / ${totalMonths}`, totalMonths > 0],
    [`جديد: ${addedCount}`, addedCount !== undefined],
    [`محدّث: ${updatedCount}`, updatedCount > 0],
    [`مكرر تم تجاهله: ${duplicateSkippedCount}`, duplicateSkippedCount !== undefined],
    [`مبيعات: ${breakdown?.sales ?? 0}`, breakdown],
    [`مشتريات: ${breakdown?.purchases ?? 0}`, breakdown],
    [`دائن: ${breakdown?.credits}`, breakdown?.credits],
    [`مدين: ${breakdown?.debits}`, breakdown?.debits],
  ];
  return facts.filter(([, isSaid]) => isSaid).map(([text]) => text);
}

async function cancel(): Promise<void> {
  const answer = await send('portal-archive-cancel');
  // The browser ended the worker in the middle: nothing is left to stop.
  if (answer?.ok && !answer.wasRunning) dismiss();
}

/**
 * Only the stored record is removed here; the workspace is not touched.
 */
export function dismiss(): void {
  void storageRemove(localArea(), [KEY_ARCHIVE_SYNC_PROGRESS]);
}
