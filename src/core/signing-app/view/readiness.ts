import type { Tone } from '../../../shared/tone';
import type { Obstacle } from '../obstacle';

export interface ReadyStep {
  /** What stands ready or not, in a few words. */
  text: string;
  tone: Tone;
  /** The quiet line under it. */
  more?: unknown;
}

interface Readiness {
  host: ReadyStep;
  token: ReadyStep;
  /** What keeps the two from signing. */
  obstacle: Obstacle | null;
  /** Reads the token anew. */
  lookAgain(): void;
  /** What the card of the automatic portal login says of itself. */
  login: { text: string; tone: 'wait' | 'ok' };
}

/** The three things that signing takes, as the card of each last told. */
export const readiness: Readiness = {
  host: { text: 'جاري الفحص…', tone: 'muted' },
  token: { text: 'بنقرا الفلاشة…', tone: 'muted' },
  obstacle: null,
  lookAgain() {},
  login: { text: 'افتح البوابة وسجّل دخول', tone: 'wait' },
};
let repaint = () => {};

/** Calls back after every change. */
export function onReadiness(callback: () => void): void {
  repaint = callback;
}

export function tellReadiness(changed: Partial<Readiness>): void {
  Object.assign(readiness, changed);
  repaint();
}
