import type { Tone } from '../../shared/tone';
import { html, show } from '../../shared/view/render';

/** Says one sentence above the tabs' panels until the next one or the next tab; an empty text takes it away. */
export function say(text: string, tone: Tone = 'bad'): void {
  const line = document.getElementById('cx-msg');
  if (!line) return;
  line.dataset.tone = tone;
  show(line, text ? html`${text}` : null);
}

export async function copyField(text: string): Promise<void> {
  if (!text) return;
  try {
    await navigator.clipboard.writeText(text);
    say('اتنسخ.', 'ok');
  } catch {
    say('مقدرناش ننسخ. انسخه بإيدك.', 'bad');
  }
}
