/*
 * Puts a halt of signing into words and keeps the banner that shows it up to date. Stored records
 * come in through `follow`, are merged into `halt`, and `paint` draws from that. The banner's
 * button sends `clear-halt` and paints before and after the answer. `halt` and `clearing` are
 * shared by these callbacks, so whoever changes one must call `paint` for the page to show it.
 */
import { banner } from '../../../shared/view/banner';
import { follow } from '../../../shared/view/follow';
import { keepFocus } from '../../../shared/view/keep-focus';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../../shared/view/status-line';
import { latestTries } from '../../signing-app/latest-tries';
import type { HaltRecord } from '../halt';

interface Reason {
  title: string;
  text: string;
  /** Follows the tries left, which only a PIN's refusal tells. */
  afterTries?: string;
}

/**
 * Serves `PIN_VERIFY_FAILED` too, which has no entry in the map below.
 */
const WRONG_PIN: Reason = {
  title: 'الرقم السري للفلاشة غلط',
  text: 'الرقم السري للفلاشة غلط',
  afterTries: '. التوقيع متوقف لحد ما تتأكد منه وتعيد التفعيل.',
};

const REASONS = new Map<string, Reason>([
  [
    'HOST_OUTCOME_UNKNOWN',
    {
      title: 'مفيش رد من تطبيق التوقيع',
      text: 'تطبيق التوقيع وصله الرقم السري ومرجعش رد. ممكن الفلاشة عدّت محاولة أو وقّعت. افحص حالة الفلاشة والفاتورة على البوابة قبل ما تعيد التفعيل.',
    },
  ],
  [
    'PIN_VERIFY_ERROR',
    {
      title: 'خطأ في فحص الرقم السري',
      text: 'حصل خطأ في فحص الرقم السري، مش بسبب إنه غلط. افحص حالة الفلاشة (زر تعرّف على الفلاشة) قبل ما تعيد التفعيل.',
    },
  ],
  [
    'PIN_LOCKED',
    {
      title: 'الفلاشة مقفولة',
      text: 'الفلاشة مقفولة بسبب رقم سري غلط',
      afterTries: '. التوقيع متوقف. فك القفل من أداة الشركة المصنّعة قبل أي محاولة.',
    },
  ],
  [
    'PIN_LENGTH_INVALID',
    {
      title: 'طول الرقم السري للفلاشة غير مسموح',
      text: 'طول الرقم السري مش اللي الفلاشة بتقبله',
      afterTries: '. التوقيع متوقف لحد ما تعيد التفعيل.',
    },
  ],
]);

/**
 * Starts with a space because it is joined straight to the full stop that ends `afterTries`.
 */
const PIN_FORGOTTEN = ' الرقم السري المحفوظ كان غلط واتمسح من الجهاز. اكتبه من جديد بعد ما تتأكد منه.';

export function title(halt: HaltRecord | undefined): string {
  return halt ? `التوقيع متوقف: ${reasonOf(halt).title}` : '';
}

export function describe(halt: HaltRecord | undefined): string {
  if (!halt) return '';
  const { text, afterTries } = reasonOf(halt);
  // A reason without `afterTries` ends here, so neither a count nor the forgotten PIN is told,
  // even if the record holds them.
  if (!afterTries) return text;
  // The loose comparison drops null and undefined but keeps 0: a `PIN_LOCKED` halt with 0 tries
  // reads as its text, then "محاولات متبقية: 0", then `afterTries`.
  const tries = halt.tries_left == null ? '' : ` · محاولات متبقية: ${halt.tries_left}`;
  return `${text}${tries}${afterTries}${halt.pin_forgotten === true ? PIN_FORGOTTEN : ''}`;
}

/** A code that the page doesn't know is a halt of the signing application's own, over the PIN. */
function reasonOf(halt: HaltRecord): Reason {
  return REASONS.get(halt.code) ?? WRONG_PIN;
}

/** Tells why signing stopped, on every open page, until the owner lets it go on. */
export function install(page: Document): boolean {
  const region = page.getElementById('halt-card');
  // Without the card's element nothing is followed, and the caller learns it from the false.
  if (!region) return false;
  let halt: HaltRecord | undefined;
  let clearing = false;
  const paint = () => show(region, halt && haltBanner(halt, clearing, clear));
  const clear = async () => {
    // Painted before the wait, so that the button shows at once that the request is on its way.
    clearing = true;
    paint();
    const answer = await send('clear-halt');
    clearing = false;
    // A success takes the banner away at once, without waiting for the stored record to change.
    // After a failure `halt` stays, and so does the button for another try.
    if (answer?.ok) halt = undefined;
    // Where signing halted anew meanwhile, the card tells why.
    else if (answer?.error !== 'HALTED') announce(UNEXPECTED_ERROR, 'bad');
    paint();
    keepFocus(page.getElementById('account-on'));
  };
  follow(['quorvalen_halted', 'quorvalen_token_status'], (records) => {
    const { quorvalen_halted: stored, quorvalen_token_status: token } = records;
    // The token's status may be newer than the halt: a halt at 1 with 1 try left and a status at 2
    // with 3 left show 3. The copy leaves the stored record as it was.
    halt = stored && { ...stored, tries_left: latestTries(stored, token) };
    paint();
  });
  return true;
}

function haltBanner(halt: HaltRecord, clearing: boolean, clear: () => unknown): TemplateResult {
  return banner({
    tone: 'bad',
    title: html`<span id="halt-title">${title(halt)}</span>`,
    text: html`<span id="halt-line">${describe(halt)}</span>`,
    actions: html`<button type="button" id="halt-clear" class="danger" aria-busy=${clearing} @click=${clear}>
      ${clearing ? 'جاري إعادة التفعيل…' : 'فهمت، إعادة التفعيل'}
    </button>`,
  });
}
