import { counted, INVOICES } from '../../shared/arabic-count';
import type { RunRecord } from '../../submissions/records';
import { NO_TRIES, setRun } from '../../submissions/run-record';
import { loadSubmitted, pendingInvoices } from '../../submissions/submitted';
import { setRunAlarm, setStatusWatch } from '../alarms';
import type { BuiltIssuer } from '../taxpayer/build-issuer';
import { showAdded } from '../verdicts/show-added';
import { isWatching } from '../verdicts/status-watch';
import type { RunContext } from './context';

/** Tells the owner what the run did, and shows him the documents that it added. */
export async function endRun(run: RunContext): Promise<void> {
  const submissions = await loadSubmitted();
  const watched = pendingInvoices(submissions);
  const finals = new Map(submissions.map(({ record }) => [record.uuid, record.final]));
  const verdicts = run.added.map(({ uuid }) => finals.get(uuid));
  const counts: Counts = {
    added: run.added.length,
    valid: verdicts.filter((final) => final === 'valid').length,
    invalid: verdicts.filter((final) => final === 'invalid').length,
    pending: verdicts.filter((final) => final === undefined).length,
  };
  const notes = run.notes.length ? ` تم تخطي: ${run.notes.join(' | ')}` : '';
  await setRun({
    phase: 'done',
    code: '',
    text: leadText(counts) + (run.issuerBuilt ? issuerSummary(run.issuerBuilt) : '') + notes,
    pin_needed: false,
    held: [],
    portal_state: portalState(counts, watched),
    portal_pending: watched,
    portal_valid: counts.valid,
    portal_invalid: counts.invalid,
    done: counts.added,
    total: run.total,
    finished_at: Date.now(),
    ...NO_TRIES,
  });
  await setRunAlarm(false);
  await setStatusWatch(await isWatching());
  if (counts.added) await showAdded(run.tabId, run.added);
}

interface Counts {
  added: number;
  valid: number;
  invalid: number;
  pending: number;
}

function portalState({ added, valid, invalid, pending }: Counts, watched: number): RunRecord['portal_state'] {
  if (pending || (added === 0 && watched)) return 'submitted';
  if (valid) return 'valid';
  return invalid ? 'invalid' : '';
}

const SHOWN = 'افتحنا قائمة المستندات وعلّمنا الجديد.';

function leadText({ added, valid, invalid, pending }: Counts): string {
  if (added === 0) return 'مفيش حاجة جديدة اتدخلت المرة دي.';
  const states = [
    valid && `مقبولة: ${valid}`,
    pending && `قيد المراجعة: ${pending}`,
    invalid && `مرفوضة: ${invalid}`,
  ].filter(Boolean);
  return [
    `تم إدخال ${counted(added, INVOICES)} على البوابة${states.length ? ` (${states.join('، ')})` : ''}.`,
    pending && 'بنتابع المراجعة لوحدنا.',
    invalid && 'راجع سبب الرفض في كورفالين.',
    SHOWN,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Which branch and activity the invoices were issued from. */
function issuerSummary({ info }: BuiltIssuer): string {
  const activity = info.activity ? ` · نشاط ${info.activity}` : '';
  const several = [
    info.branches > 1 && counted(info.branches, ['فرع واحد', 'فرعين', 'فروع', 'فرع']),
    info.activities > 1 && counted(info.activities, ['نشاط واحد', 'نشاطين', 'أنشطة', 'نشاط']),
  ].filter(Boolean);
  const choice = several.length ? ` (البوابة فيها ${several.join(' و')}، واستخدمنا الافتراضي: الأول).` : '';
  return ` المُصدِر: ${info.name} · فرع ${info.branch}${activity}${choice}`;
}
