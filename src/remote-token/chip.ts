import type { Tone } from '../shared/tone';
import type { RtPair } from './records';

/** What the main page says above the queue of the token in another computer. */
export function remoteChip(pair: RtPair | null | undefined): { text: string; tone: Tone } {
  if (pair?.state === 'active')
    return { text: `الفلاشة عن بُعد متصلة: ${pair.host_label || 'جاهز للتوقيع ✓'}`, tone: 'ok' };
  if (pair?.state === 'untrusted') return { text: 'مفاتيح جهاز الفلاشة اتغيّرت. أعد الإقران', tone: 'bad' };
  return { text: 'الفلاشة عن بُعد', tone: 'ready' };
}
