import type { Tone } from './pill';

export const UNEXPECTED_ERROR = 'خطأ غير متوقع';
export const NOT_STORED = 'تعذّر الحفظ على هذا الجهاز، وما كتبته موجود كما هو. أعد المحاولة.';

const SHOWN_MS = 5000;
let hiding: ReturnType<typeof setTimeout> | undefined;

/**
 * Says in one sentence what an action came to, for eye and ear alike. The page offers one element
 * for it: `<div id="status-line" class="status-line" role="status" popover="manual"></div>`.
 */
export function announce(text: string, tone: Tone = 'ok'): void {
  const line = document.getElementById('status-line');
  if (!line) return;
  line.dataset.tone = tone;
  // Shown anew, it stands above a dialog that opened since.
  line.hidePopover();
  line.showPopover();
  line.textContent = text;
  clearTimeout(hiding);
  hiding = setTimeout(() => line.hidePopover(), SHOWN_MS);
}
