import { type Cleaned, HINT, MIN } from '../../shared/pin-rules';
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
  ['PIN_LENGTH_INVALID', 'الرقم السري من 4 لـ 16 خانة.'],
  ['HALTED', 'التوقيع متوقف مؤقتاً لحماية الفلاشة. افتح كورفالين لإعادة التفعيل.'],
]);

/** Why a PIN is not worth sending; empty for one that the worker should judge. */
export function objectionTo({ text, dropped }: Cleaned): string {
  if (dropped) return HINT;
  if (text.length < MIN) return 'الرقم السري من 4 لـ 16 خانة بالإنجليزي.';
  // An extension that was updated leaves its old script behind on the page.
  if (!platform.runtime?.id) return 'تعذّر الاتصال بإضافة كورفالين. أعد تحميل الصفحة.';
  return '';
}

export async function armPin(pin: string): Promise<PinNote> {
  const answer = fieldsOf(await send('portal-hud-arm-pin', { pin }));
  if (answer.ok === true) return { text: 'اتحفظ الرقم السري ✓ — جاري التوقيع الآن…', tone: 'ok' };
  return { text: REFUSALS.get(textOf(answer.error)) ?? NOT_SAVED, tone: 'bad' };
}
