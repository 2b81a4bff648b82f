import type { Alike } from '../../accounting/entered-twice';
import { moneyText } from '../../shared/money-text';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { isolated } from '../../shared/text';
import type { SnapshotCounts } from '../envelope/counts';
import type { RestoredByItself } from '../events';
import { formatArTime } from '../format-time';
import type { CloudSnapshot } from '../messages';
import type { NewCard, PutBack } from '../put-back';
import { invoicesIn } from '../timeline-entries';

const HOST = new URL(ACCOUNT_SERVER.origin).host;

export const PROTECTED = 'كل بياناتك وفواتيرك وشركاتك ومصروفاتك ومرتباتك وأكوادك محمية ومشفّرة تلقائياً.';
export const KEY_NEEDED =
  'وجدنا نسخاً سحابية مشفرة لحسابك — اكتب مفتاح الطوارئ (من بطاقة الطوارئ) أو كلمة السر الإضافية في الإعدادات المتقدمة واضغط «استرجاع من السيرفر».';
/** After a restore, of what another device had saved by then. */
export const leftAtOther = ({ created_at }: CloudSnapshot) =>
  `فيه شغل من جهاز تاني لسه ماجاش هنا، وآخر نسخة منه ${isolated(formatArTime(created_at))}.`;
export const NOTHING_LEFT = 'مفيش نسخة مستنياك من أجهزتك التانية، والفواتير هتكمّل لوحدها.';
export const BRING_HERE = 'هاته جنب اللي هنا';
export const READING_CLOUD = 'جاري قراءة النسخ السحابية المضغوطة والمشفّرة من السيرفر…';
export const CLOUD_READY =
  'السحابة متصلة وجاهزة — اضغط «حفظ نسخة الآن» أو اعمل أي عملية وستُضغط وتُرفع تلقائياً.';
export const cloudRead = (count: number) =>
  `تم تحديث النسخ السحابية المضغوطة (نسخ مشفّرة على السيرفر: ${count} ✓).`;
export const NO_BACKUP_FILE = 'ملف نسخة احتياطية غير صالح.';
export const EXPORTING = 'جاري تجهيز ملف النسخة الاحتياطية المشفرة (.qvnbackup)…';
export const EXPORTED = `تم تحميل الملف المشفر (${isolated('.qvnbackup')}) بنجاح ✓.`;
export const NOT_DOWNLOADED = 'المتصفح ماقدرش ينزّل الملف. جرّب تاني.';
export const MAKING_KEY = 'جاري توليد المفتاح وحفظ نسخة بيه…';
export const NEW_KEY = 'تم توليد مفتاح طوارئ جديد — احفظ بطاقة الطوارئ لاسترجاع نسخك على أي جهاز جديد.';
export const NEW_KEY_ONLY_HERE =
  'تم توليد مفتاح طوارئ جديد، بس النسخة اللي بيفتحها لسه ماوصلتش للسيرفر. خلّي بطاقتك القديمة لحد ما توصل.';
export const keyNotMade = (code: string) => `المفتاح الجديد ماتحفظش، وبطاقتك القديمة لسه شغالة (${code}).`;
export const NOTHING_TO_SAVE = 'لسه مفيش بيانات على الجهاز ده عشان تتحفظ.';
export const NOT_KEPT = 'آخر تغييراتك مش محفوظة في أي نسخة. اضغط «حفظ نسخة الآن».';

export function cloudProblem(code: string): string {
  if (code === 'NOT_LINKED') return `اربط حسابك على ${HOST} لتفعيل المزامنة السحابية التلقائية.`;
  return `تعذر قراءة السجل السحابي (${code}).`;
}

const NEW_CARD: Record<NewCard, string> = {
  typed: 'النسخ الجديدة من الجهاز ده هتتفتح ببطاقة الطوارئ اللي كتبت مفتاحها.',
  own: 'النسخ الجديدة من الجهاز ده بتتفتح ببطاقته هو، مش اللي كتبت مفتاحها.',
};

/** Who looks for what has changed finds his own work. No invoice of the backup is approved by itself. */
export const CAME_BESIDE =
  'شغلك اللي على الجهاز ده فضل زي ما هو، ورجع جنبه اللي كان ناقص أو اتغيّر في النسخة. الفواتير اللي كانت مستنية اعتمادك لسه مستنياه.';

/** Each counts as often as it stands there, and only the owner knows whether it is one. */
export const standTwice = (alike: readonly Alike[]) =>
  `راجع المحاسبة: ${alike.map(({ name, amount }) => `«${name}» بمبلغ ${moneyText(amount)}`).join('، ')} متسجل أكتر من مرة وهيتحسب كده. لو نفس الحاجة، امسح الزيادة.`;

export function withNewCard(outcome: string, newCard?: NewCard): string {
  return newCard ? `${outcome} ${NEW_CARD[newCard]}` : outcome;
}

export function restoredByItself({ credRestored, isAll }: RestoredByItself): string {
  const logins = credRestored ? '، ومعاها بيانات دخول البوابة وساب' : '';
  const what = isAll ? 'جميع بياناتك وإعداداتك' : 'أحدث نسخة من بياناتك';
  return `تم استرجاع ${what} من السيرفر تلقائياً ✓${logins}.`;
}

export const notResumed = (code: string) =>
  `الاسترجاع اللي اتقطع ماكملش (${code}). اختار نفس النسخة واسترجعها تاني.`;

/** Why no snapshot was made. */
export const notSaved = (code: string, failed: (code: string) => string) =>
  code === 'NOT_STORED' ? 'النسخة ماتحفظتش: مفيش مساحة كفاية على الجهاز، وماوصلتش للسيرفر.' : failed(code);

/** The three buttons that make a snapshot. */
export const SAVING = {
  quick: {
    reason: 'نسخة احتياطية بضغطة زر',
    begins: 'جاري حفظ نسخة احتياطية مشفّرة ومزامنتها سحابياً…',
    ends: (counts: SnapshotCounts, cloudError: string) =>
      `تم حفظ النسخة المشفّرة بنجاح ✓ (${invoicesIn(counts)} · ${cloudError ? 'محفوظة محلياً' : 'متزامنة سحابياً'}).`,
    failed: (code: string) => `تعذر حفظ النسخة (${code}).`,
  },
  local: {
    reason: 'نسخة احتياطية على الجهاز',
    begins: 'جاري تشفير كل البيانات محلياً بـ AES-256-GCM…',
    ends: (counts: SnapshotCounts) => `تم حفظ نسخة احتياطية على الجهاز ✓ (${invoicesIn(counts)}).`,
    failed: (code: string) => `تعذر الحفظ (${code}).`,
  },
  cloud: {
    reason: 'مزامنة سحابية مشفرة',
    begins: 'جاري التشفير محلياً ثم المزامنة السحابية الآمنة…',
    ends: (_counts: SnapshotCounts, cloudError: string) => {
      if (!cloudError) return 'تمت المزامنة السحابية المشفرة بنجاح ✓.';
      if (cloudError === 'NOT_LINKED')
        return `تم التشفير والحفظ محلياً (اربط حسابك على ${HOST} لتفعيل الرفع السحابي التلقائي).`;
      return `تم التشفير والحفظ محلياً، لكن النسخة ماوصلتش للسيرفر (${cloudError}). هنحاول تاني لوحدنا.`;
    },
    failed: (code: string) => `تعذرت المزامنة (${code}).`,
  },
} as const;

export interface RestoreTexts {
  begins: string;
  ends(result: PutBack): string;
  failed(code: string): string;
}

const NO_ROOM = 'الاسترجاع ماكملش لأن الجهاز مافيهوش مساحة كفاية. فضّي مساحة واسترجع نفس النسخة تاني.';
const KEY_CODES: readonly string[] = ['TAMPER_OR_WRONG_KEY', 'PASSPHRASE_TOO_SHORT'];

/** Only who typed a wrong key is told to look at it. */
export function notRestored(code: string, failed: RestoreTexts['failed']): string {
  if (code === 'NOT_STORED') return NO_ROOM;
  return KEY_CODES.includes(code) ? failed(code) : `تعذر الاسترجاع (${code}).`;
}

/** Whoever is asked for the key of what waits on the server may take this card for it. */
export const CARD_OF_NEW_SNAPSHOTS =
  'البطاقة دي للنسخ الجديدة من الجهاز ده. النسخ اللي على السيرفر بتتفتح بالبطاقة اللي نزّلتها وقتها.';

export const CARD_KEY_TYPED =
  'ده مفتاح بطاقة الطوارئ، وبيفتح نسخك اللي على السيرفر. اختار منها نسخة من قبل المشكلة واسترجعها.';

/** On the computer that it is there for, it would be lost together with it. */
export const CARD_DOWNLOADED =
  'بطاقة الطوارئ نزلت على الجهاز ده ✓. اطبعها أو انقلها على فلاشة أو موبايلك، عشان متضعش معاه.';

/** Where a snapshot before or after it could not be made. */
export const RESTORED_ALONE = 'تم الاسترجاع بنجاح ✓';

const wrongKey = (code: string) =>
  `تعذر الاسترجاع: تأكد من مفتاح الطوارئ أو كلمة السر الإضافية إن كانت مفعّلة (${code}). ولو بطاقتك أقدم من النسخة دي، جرّب نسخة أقدم.`;

/** The four ways to restore. */
export const RESTORING: Record<'entry' | 'device' | 'server' | 'file', RestoreTexts> = {
  entry: {
    begins: 'جاري حفظ نسخة «قبل الاسترجاع» ثم استعادة النسخة وحفظ نسخة «بعد الاسترجاع»…',
    ends: ({ credRestored }) =>
      `تم الاسترجاع بنجاح ✓ — وحُفظت تلقائياً نسخة «قبل الاسترجاع» ونسخة «بعد الاسترجاع»${credRestored ? '، ورجعت بيانات دخول البوابة' : ''}.`,
    failed: wrongKey,
  },
  device: {
    begins: 'جاري حفظ نسخة قبل الاسترجاع وفك التشفير…',
    ends: () => 'تم استرجاع النسخة بنجاح ✓ (مع نسخة قبل الاسترجاع ونسخة بعده).',
    failed: wrongKey,
  },
  server: {
    begins: 'جاري تنزيل النسخة المشفرة وحفظ نسخة قبل الاسترجاع…',
    ends: () => 'تم استرجاع بياناتك من السيرفر بنجاح ✓ (مع نسخة قبل الاسترجاع ونسخة بعده).',
    failed: wrongKey,
  },
  file: {
    begins: 'جاري التحقق من سلامة النسخة وحفظ نسخة قبل الاسترجاع…',
    ends: () => 'تم استرجاع الملف المشفر بنجاح ✓ (مع نسخة قبل الاسترجاع ونسخة بعده).',
    failed: (code) => `تم رفض الملف: تأكد من مفتاح الطوارئ أو كلمة السر (${code}).`,
  },
};
