import type { Tone } from '../../shared/tone';

/** The token in a few words, from the state of its card. */
export function deviceChip(state: string | undefined, system: string): { text: string; tone?: Tone } {
  if (state === 'ready') return { text: 'الفلاشة جاهزة للتوقيع ✓', tone: 'ok' };
  if (state === 'not-plugged') return { text: `تطبيق ${system} متصل · ركّب الفلاشة` };
  return { text: `إعداد الفلاشة والدخول التلقائي (${system})` };
}
