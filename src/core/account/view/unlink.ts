import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import type { Tone } from '../../../shared/view/pill';
import { errorText, send } from '../../../shared/view/send';

export interface UnlinkState {
  busy: boolean;
  text: string;
  tone?: Tone;
}

export const NOT_UNLINKING: UnlinkState = { busy: false, text: '' };

const BACKING_UP = 'جاري حفظ ورفع آخر نسخة احتياطية مشفّرة لحسابك قبل تسجيل الخروج…';
const BACKED_UP = 'تم حفظ ورفع نسختك الاحتياطية بنجاح ✓ — جاري تسجيل الخروج…';
const NOT_UPLOADED =
  'لم يتم تسجيل الخروج — تعذر رفع النسخة الاحتياطية للسيرفر حالياً لحماية بياناتك. تأكد من الاتصال وحاول مرة أخرى.';
const NOT_BACKED_UP = 'لم يتم تسجيل الخروج — تعذر حفظ ورفع النسخة الاحتياطية حالياً. حاول مرة أخرى.';

/** Ends the account's link, but only after a last backup of what is on this device has reached the server. */
export async function unlink(tell: (state: UnlinkState) => void): Promise<void> {
  const { backup } = pageNeighbours;
  if (backup) {
    tell({ busy: true, text: BACKING_UP });
    const problem = await backup.backupBeforeLogout().then(
      ({ ok }) => (ok === true ? '' : NOT_UPLOADED),
      () => NOT_BACKED_UP,
    );
    if (problem) {
      tell({ busy: false, text: problem, tone: 'bad' });
      return;
    }
  }
  tell({ busy: true, text: backup ? BACKED_UP : '' });
  const answer = await send('unlink-account');
  tell(answer?.ok ? NOT_UNLINKING : { busy: false, text: errorText(answer), tone: 'bad' });
}
