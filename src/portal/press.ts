import { counted } from '../shared/arabic-count';
import { fromBase64 } from '../shared/bytes';
import { fieldsOf, textOf } from '../shared/records';
import { isolated } from '../shared/text';
import type { HudDisplay } from './hud-display';
import { type Reason, reasonOf } from './press-reasons';

/** What became of the owner's last press of the portal's sign button. */
export type Press = { at: number } & (
  | { state: 'signing' | 'signed'; documents: Documents }
  /** The owner of the token in another computer has been asked. */
  | { state: 'asked'; host: string }
  /** `halted`: it stopped all signing, or met it stopped. */
  | { state: 'failed'; error: string; triesLeft?: number | null; halted?: boolean }
  /** Whatever kept a press from signing is over: the owner has typed the PIN since. */
  | { state: 'ready' }
);

export function isUnderWay({ state }: Press): boolean {
  return state === 'signing' || state === 'asked';
}

/** How many documents were pressed; a single one by its number, when that is known. */
export interface Documents {
  count: number;
  name: string;
}

export interface PressDisplay extends HudDisplay {
  message: string;
  /** What the panel's button does about it. */
  remedy?: Reason['remedy'];
}

export function pressDisplay(press: Press): PressDisplay {
  switch (press.state) {
    case 'signing':
      return {
        title: 'جاري التوقيع',
        tone: 'active',
        message: `بنوقّع ${named(press.documents)}…`,
      };
    case 'asked':
      return {
        title: 'مستنيين الموافقة',
        tone: 'active',
        message: `الطلب وصل. صاحب «${isolated(press.host)}» قدّامه دقيقة يوافق عليه من كورفالين.`,
      };
    case 'signed':
      return {
        title: 'تم التوقيع ✓',
        tone: 'ok',
        message: `اتوقّع ${named(press.documents)}.`,
      };
    case 'ready':
      return {
        title: 'الرقم السري جاهز',
        tone: 'ok',
        message: 'اضغط زرار التوقيع في الصفحة دلوقتي.',
      };
    case 'failed': {
      const { title, text, remedy, tone } = reasonOf(press.error);
      const tries = press.triesLeft == null ? '' : ` محاولات متبقية: ${press.triesLeft}.`;
      return { title, tone, message: text + tries, remedy };
    }
  }
}

function named({ count, name }: Documents): string {
  if (count === 1) return name ? `المستند ${isolated(name)}` : 'المستند';
  return counted(count, ['المستند', 'مستندين', 'مستندات', 'مستند']);
}

/** Reads what is to be signed as the owner knows it: the text that is signed names its document's number. */
export function documentsIn(signables: readonly unknown[]): Documents {
  return { count: signables.length, name: signables.length === 1 ? numberIn(signables[0]) : '' };
}

function numberIn(signable: unknown): string {
  const data = fromBase64(textOf(fieldsOf(signable).data));
  const text = data ? new TextDecoder().decode(data) : '';
  return /"INTERNALID""([^"]+)"/.exec(text)?.[1] ?? '';
}
