import { counted, MINUTES } from '../shared/arabic-count';

/** "1:20" for 80 seconds. */
export function clock(seconds: unknown): string {
  const whole = Math.max(0, Math.trunc(Number(seconds)) || 0);
  return `${Math.trunc(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** How long the rest of the set-up takes; empty when nothing is left. */
export function minutesShort(minutes: number): string {
  return minutes > 0 ? `حوالي ${counted(minutes, MINUTES)}` : '';
}

export function minutesLeft(minutes: number): string {
  if (!(minutes > 0)) return '';
  return `${minutesShort(minutes)} ${minutes === 1 ? 'فاضلة' : 'فاضلين'}`;
}
