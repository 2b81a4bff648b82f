import { progressCard } from '../../accounting/view/parts/progress';
import { changeWorkspace, workspace } from '../../accounting/view/workspace';
import type { Tone } from '../../shared/tone';
import { html, nothing } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { KEY_SAP_SYNC_PROGRESS, type SapSyncProgress } from '../records';

const STEPS = ['1. الاتصال', '2. القراءة والحفظ', '3. الإقرارات السابقة', '4. تم'];

/** What this page alone has to say, until the worker says something newer. */
let ownWord: SapSyncProgress | undefined;

/** What the owner has seen, by its time. */
let dismissedAt = 0;

export function sayFailed(detail: string): void {
  ownWord = { updatedAt: Date.now(), running: false, phase: 'error', percent: 0, detail };
  changeWorkspace({});
}

export function latestProgress(): SapSyncProgress | undefined {
  const stored = workspace.common[KEY_SAP_SYNC_PROGRESS];
  if (!ownWord || !stored) return ownWord ?? stored;
  // What seems to come from the future was said before the clock was set back.
  const isNews = stored.updatedAt > ownWord.updatedAt && stored.updatedAt <= Date.now();
  return isNews ? stored : ownWord;
}

/** The reading of the core-taxation portal that runs, or how the last one ended. */
export function sapProgress() {
  const progress = latestProgress();
  if (!progress) return nothing;
  const { running, updatedAt, cancelling = false } = progress;
  if (!running && updatedAt === dismissedAt) return nothing;
  const dismiss = () => {
    dismissedAt = updatedAt;
    changeWorkspace({});
  };
  const [tone, title] = outcomeOf(progress);
  return progressCard(progress, {
    ...{ id: 'acc-sap-prog-wrap', part: 'acc-sap-prog', steps: STEPS, stepsId: 'acc-sap-prog-steps' },
    ...{ tone, title },
    actions: running
      ? html`<button type="button" id="acc-sap-prog-cancel" class="small" ?disabled=${cancelling} @click=${() => send('sap-sync-cancel')}>إيقاف مؤقت</button>`
      : html`<button type="button" id="acc-sap-prog-dismiss" class="small" @click=${dismiss}>إغلاق</button>`,
  });
}

function outcomeOf({ running, phase, incomplete }: SapSyncProgress): [Tone, string] {
  if (running)
    return [
      'ready',
      phase === 'backfilling'
        ? 'جاري استكمال أرشيف إقراراتك السابقة تلقائياً…'
        : 'جاري التحديث من بوابة ساب بهدوء…',
    ];
  if (phase === 'done')
    return incomplete
      ? ['wait', 'تم التحديث من بوابة ساب — وبعض البيانات لم تُقرأ']
      : ['ok', 'تم التحديث الكامل من بوابة ساب بنجاح ✓'];
  if (phase === 'paused') return ['wait', 'تم الإيقاف مؤقتاً — كل البيانات المسحوبة محفوظة'];
  return ['bad', 'تعذر التحديث من ساب'];
}
