import { type Cleaned, HINT, lengthText } from '../../shared/pin-rules';
import { platform } from '../../shared/platform';
import { fieldsOf, textOf } from '../../shared/records';
import { send } from '../../shared/view/send';

/** What stands under the PIN field. */
export interface PinNote {
  text: string;
  tone: 'ok' | 'bad';
}

const NOT_SAVED = 'مقدرناش نحفظ الرقم السري. جرّب تاني.';

const REFUSALS = new Map([
  ['PIN_NOT_ENGLISH', HINT],
  ['HALTED', 'التوقيع متوقف مؤقتاً لحماية الفلاشة. افتح كورفالين لإعادة التفعيل.'],
]);

/** Why a PIN is not worth sending; empty for one that the worker should judge: it knows the token. */
export function objectionTo({ dropped }: Cleaned): string {
  if (dropped) return HINT;
  // An extension that was updated leaves its old script behind on the page.
  if (!platform.runtime?.id) return 'تعذّر الاتصال بإضافة كورفالين. أعد تحميل الصفحة.';
  return '';
}

export async function armPin(pin: string): Promise<PinNote> {
  const answer = fieldsOf(await send('portal-hud-arm-pin', { pin }));
  if (answer.ok === true) return { text: 'اتحفظ الرقم السري ✓ — جاري التوقيع الآن…', tone: 'ok' };
  const code = textOf(answer.error);
  const text = code === 'PIN_LENGTH_INVALID' ? lengthText(answer) : REFUSALS.get(code);
  return { text: text ?? NOT_SAVED, tone: 'bad' };
}
