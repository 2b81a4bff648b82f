import type { Failure } from './messages';
import { fieldsOf } from './records';

/** The token, the tax portals and the owner's other systems are reached from a computer alone. */
export const NOT_ON_PHONE = { ok: false, error: 'NOT_ON_PHONE' } as const satisfies Failure;
export const ON_COMPUTER = 'ده بيتعمل من كورفالين على الكمبيوتر، مش من الموبايل.';

/** How an invoice that was approved on the phone goes on: until then no computer knows of it. */
export const LEAVES_FROM_COMPUTER =
  'هتتوقّع وتتبعت من كورفالين على الكمبيوتر، بعد ما تسترجع عليه نسخة الموبايل.';

/** What a view says of a failure; its own text would send the owner of a phone looking for a cause. */
export function faultText(answer: unknown, text: string): string {
  return fieldsOf(answer).error === NOT_ON_PHONE.error ? ON_COMPUTER : text;
}
