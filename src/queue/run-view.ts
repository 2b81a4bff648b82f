import type { Tone } from '../shared/tone';
import type { RunPhase, RunRecord } from '../submissions/records';
import { RUN_TITLES } from '../submissions/run-text';
import type { QueueMode } from './records';

export interface RunCardView {
  pill: { text: string; tone: Tone };
  text: string;
  /** Who the invoices are issued by; empty while it is not known. */
  issuer: string;
  /** Whether the owner is asked for the token's PIN. */
  pin: boolean;
  /** With a tax number it says that the account's invoices go out under that. */
  button: { text: string; primary: boolean; taxNumber?: string } | null;
  /** How many invoices are through, while the run is at work on them. */
  progress: { done: number; total: number } | null;
}

type Face = Pick<RunCardView, 'pill' | 'text'> & Partial<RunCardView>;

const AT_WORK: readonly (RunPhase | undefined)[] = ['entering', 'submitting', 'verifying'];
const START = 'ابدأ الإدخال';
const TRY_AGAIN = { text: 'جرّب تاني', primary: true };
const READY = { text: 'جاهز', tone: 'muted' } as const;
const ENTERING: Face = {
  pill: { text: 'جاري الإدخال', tone: 'ready' },
  text: 'جاري إدخال الفواتير على البوابة…',
};
const IDLE: Record<QueueMode, string> = {
  auto: 'الإدخال تلقائي: أي فاتورة جديدة من حسابك بتتدخل لوحدها بعد ما تسجّل دخول البوابة. فواتير ربط الأنظمة بتستنى موافقتك، إلا لو سمحت لنظامها بالاعتماد التلقائي من الإعدادات.',
  review: 'اعتمد الفواتير وبعدين اضغط «ابدأ الإدخال».',
};

const FACES: Partial<Record<RunPhase, Face>> = {
  waiting_login: {
    pill: { text: 'بانتظار تسجيل الدخول', tone: 'wait' },
    text: 'سجّل دخول على بوابة الفاتورة الإلكترونية وإحنا هنكمّل لوحدنا.',
  },
  waiting_pin: {
    pill: { text: 'محتاج الرقم السري', tone: 'wait' },
    text: 'اكتب الرقم السري للفلاشة مرة واحدة، وهيتحفظ على جهازك.',
    pin: true,
  },
  waiting_token: {
    pill: { text: 'بانتظار الفلاشة', tone: 'wait' },
    text: 'وصّل الفلاشة وإحنا هنكمّل.',
  },
  entering: ENTERING,
  submitting: ENTERING,
  verifying: {
    pill: { text: 'بنتأكد من الحالة', tone: 'ready' },
    text: 'بنتأكد من حالة الفواتير عند الضرائب…',
  },
  blocked: {
    pill: { text: 'واقف', tone: 'bad' },
    text: 'الإدخال واقف. اقرا الرسالة وبعدين جرّب تاني.',
    button: TRY_AGAIN,
  },
  halted: {
    pill: { text: 'التوقيع متوقف', tone: 'bad' },
    text: 'التوقيع متوقف. شوف الرسالة فوق.',
  },
  error: {
    pill: { text: 'حصل خطأ', tone: 'bad' },
    text: 'حصل خطأ. هنحاول تاني لوحدنا بعد شوية.',
    button: TRY_AGAIN,
  },
};

const askCompany = (taxNumber = ''): Face => ({
  pill: { text: RUN_TITLES.OTHER_COMPANY!, tone: 'bad' },
  text: '',
  button: { text: `أيوه، ${taxNumber} بتاع حسابي`, primary: false, taxNumber },
});

const TOO_OLD: Face = { pill: { text: 'محتاج تحديث', tone: 'wait' }, text: '' };

/** What the unattended run is doing; the runner's own sentence goes before the general one. */
export function runView(run: RunRecord | undefined, mode: QueueMode | undefined): RunCardView {
  const face = faceOf(run ?? {}, mode === 'auto' ? 'auto' : 'review');
  const { phase, text, issuer, taxRin, done = 0, total = 0 } = run ?? {};
  const isLoggedIn = taxRin && phase !== 'idle' && phase !== 'done';
  return {
    pin: false,
    button: null,
    ...face,
    text: text || face.text,
    // Never that of an earlier login. The sentence at the end of a run names him itself.
    issuer: text?.includes(ISSUER) || !isLoggedIn || issuer?.rin !== taxRin ? '' : issuerLine(issuer),
    progress: total && AT_WORK.includes(phase) ? { done, total } : null,
  };
}

function faceOf(run: RunRecord, mode: QueueMode): Face {
  const { phase = 'idle' } = run;
  if (phase === 'idle') return { pill: READY, text: IDLE[mode], button: { text: START, primary: true } };
  if (phase === 'done')
    return { pill: verdictOf(run), text: 'الإدخال خلص.', button: { text: START, primary: false } };
  if (run.code === 'OTHER_COMPANY') return askCompany(run.taxRin);
  if (run.code === 'HOST_TOO_OLD') return TOO_OLD;
  const face = FACES[phase] ?? { pill: READY, text: '' };
  return { ...face, pill: { ...face.pill, text: RUN_TITLES[run.code ?? ''] ?? face.pill.text } };
}

/** The portal's verdict on the last batch, as far as it has one. */
function verdictOf(run: RunRecord): RunCardView['pill'] {
  const { portal_state, portal_pending = 0, portal_valid = 0, portal_invalid = 0 } = run;
  if (portal_state === 'submitted' || portal_pending > 0) return { text: 'قيد المراجعة', tone: 'wait' };
  if (portal_state === 'invalid') return { text: 'مرفوضة من البوابة', tone: 'bad' };
  if (portal_valid && portal_invalid)
    return { text: `${portal_valid} مقبولة · ${portal_invalid} مرفوضة`, tone: 'bad' };
  if (portal_state === 'valid' || portal_valid > 0) return { text: 'مقبولة ✓', tone: 'ok' };
  return { text: 'تم', tone: 'ok' };
}

const ISSUER = 'المُصدِر:';

function issuerLine({ name, branch, activity }: NonNullable<RunRecord['issuer']> = {}): string {
  if (!name) return '';
  return [`${ISSUER} ${name}`, branch && `فرع ${branch}`, activity && `نشاط ${activity}`]
    .filter(Boolean)
    .join(' · ');
}
