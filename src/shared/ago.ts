import { counted, MINUTES } from './arabic-count';

const UNITS = {
  minute: MINUTES,
  hour: ['ساعة', 'ساعتين', 'ساعات', 'ساعة'],
  day: ['يوم', 'يومين', 'أيام', 'يوم'],
} as const;

/** How long ago something was. */
export function ago(count: number, unit: keyof typeof UNITS): string {
  return `من ${counted(count, UNITS[unit])}`;
}
