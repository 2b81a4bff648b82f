import { isPhone } from '../../shared/host-os';
import { LEAVES_FROM_COMPUTER } from '../../shared/not-on-phone';
import type { Tone } from '../../shared/tone';
import { RUN_TEXT } from '../../submissions/run-text';
import type { HaltRecord } from '../sign-gate/halt';
import { tokenView } from './token-view';

/** The one thing that keeps invoices from being signed, in one sentence, and what helps. */
export interface Obstacle {
  pill: { text: string; tone: Tone };
  text: string;
  /** None where another part of the page has the button. */
  help?: 'install-app' | 'look-again' | 'open-portal';
}

/** What the signing application and the token lack, from the last answer to "token-status". */
export function tokenObstacle(
  status: unknown,
  halt: HaltRecord | undefined,
  needsInstall: boolean,
): Obstacle | null {
  if (halt)
    return {
      pill: { text: 'التوقيع متوقف', tone: 'bad' },
      text: 'مفيش فاتورة هتتوقّع لحد ما تعيد التفعيل من الرسالة اللي فوق.',
    };
  if (isPhone(status))
    return {
      pill: { text: 'الإدخال من الكمبيوتر', tone: 'muted' },
      text: `اكتب فواتيرك واعتمدها من هنا، و${LEAVES_FROM_COMPUTER}`,
    };
  const { state, pill, note } = tokenView(status, halt);
  if (needsInstall && state !== 'loading' && state !== 'app-off')
    return {
      pill: { text: 'محتاج تحديث', tone: 'wait' },
      text: RUN_TEXT.HOST_TOO_OLD,
      help: 'install-app',
    };
  if (state === 'loading' || state === 'ready') return null;
  // As the run says it.
  const text = state === 'not-plugged' ? RUN_TEXT.TOKEN_NOT_READY : note;
  return { pill, text, help: state === 'app-off' ? 'install-app' : 'look-again' };
}
