import { parsePinError } from '../../core/signing-app/pin-errors';
import { NOT_ON_PHONE, ON_COMPUTER } from '../../shared/not-on-phone';
import type { Tone } from '../../shared/tone';
import type { RtReplies } from '../messages';

const NO_SERVER = 'مقدرناش نوصل لسيرفر كورفالين. راجع الإنترنت وجرّب تاني.';
const NO_APPLICATION = 'تطبيق التوقيع مش شغّال على الجهاز ده. شغّله، وبعدها وافق تاني.';
const UPDATE_FIRST = 'تطبيق التوقيع محتاج تحديث الأول. حدّثه، وبعدها وافق تاني.';
const WRONG_PIN =
  'الفلاشة مقبلتش الرقم السري المحفوظ، فالتوقيع وقف. أعد التفعيل من الرسالة اللي فوق، ووقّع مستند من الجهاز ده بالرقم الصحيح.';
const SEE_ABOVE = 'السبب وزرار إعادة التفعيل في الرسالة اللي فوق.';

const LOCKED = 'الفلاشة مقفولة بسبب رقم سري غلط. راجع الجهة اللي أصدرتها.';

/** Why something did not happen, and what helps. */
const REASONS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    [NOT_ON_PHONE.error]: ON_COMPUTER,
    RELAY_UNREACHABLE: NO_SERVER,
    BAD_RELAY_JSON: NO_SERVER,
    NOT_LINKED: 'اربط حسابك الأول من الصفحة الرئيسية.',
    HOST_NOT_INSTALLED: NO_APPLICATION,
    HOST_FORBIDDEN: NO_APPLICATION,
    HOST_DISCONNECTED: NO_APPLICATION,
    HOST_OUTCOME_UNKNOWN: `تطبيق التوقيع مردّش، فالتوقيع وقف. ${SEE_ABOVE}`,
    OUTCOME_UNKNOWN: `محدش عارف الفواتير دي اتوقّعت ولا لأ. ${SEE_ABOVE}`,
    IN_FLIGHT: 'الفلاشة بتوقّع نفس الفواتير دلوقتي. استنّى دقيقتين، وبعدها وافق تاني.',
    DUPLICATE: 'الفواتير دي اتوقّعت قبل كده من الجهاز ده، ومش هتتوقّع تاني.',
    HOST_UPDATING: 'تطبيق التوقيع بيتحدّث. استنّى لحد ما يخلص، وبعدها وافق تاني.',
    HOST_TOO_OLD: UPDATE_FIRST,
    LEGACY_HOST_BLOCKED: UPDATE_FIRST,
    NATIVE_HOST_UNAVAILABLE: 'الموافقة بتتم من الجهاز المركّبة فيه الفلاشة. من هنا تقدر ترفض بس.',
    CERT_UNREADABLE: 'ركّب الفلاشة في الجهاز، وبعدها وافق تاني.',
    PIN_REQUIRED: 'تطبيق التوقيع مش حافظ الرقم السري للفلاشة. وقّع مستند واحد من الجهاز ده، وبعدها وافق تاني.',
    HALTED: `التوقيع متوقف لحماية الفلاشة. ${SEE_ABOVE}`,
    PAIR_NOT_FOUND: 'الجهاز اللي طلب التوقيع مابقاش مقترن بجهازك. ارفض الطلب عشان يختفي.',
    PENDING_REQUEST_NOT_FOUND: 'الطلب ده اترد عليه قبل كده.',
    REQUEST_EXPIRED: 'الطلب ده وقته انتهى. خلّي الجهاز التاني يضغط توقيع من جديد.',
    TIMESTAMP_OUT_OF_WINDOW:
      'وصل طلب وقته انتهى. خلّي الجهاز التاني يضغط توقيع من جديد، ولو اتكرر راجع الساعة على الجهازين.',
  }),
);

/** Empty for a code that this table doesn't know. */
export function reasonFor(code: string): string {
  const pin = parsePinError(code);
  return REASONS.get(code) ?? (pin ? (pin.code === 'PIN_LOCKED' ? LOCKED : WRONG_PIN) : '');
}

/** For codes that nobody expects, so that the owner can tell them to the support. */
export function problem(code: string): string {
  return reasonFor(code) || `حصلت مشكلة (${code || 'INTERNAL'}). جرّب تاني.`;
}

/** What a decision came to, also where the other device no longer waits. */
export function outcomeText({ outcome, relay }: RtReplies['host_decide']): [text: string, tone: Tone] {
  if (outcome === 'rejected')
    return relay.ok
      ? ['اترفض الطلب، والجهاز التاني عرف.', 'ok']
      : ['الطلب اتشال من هنا، والرفض ماوصلش للجهاز التاني.', 'muted'];
  return relay.ok
    ? ['اتوقّع، والتوقيع وصل للجهاز التاني.', 'ok']
    : ['الجهاز التاني مابقاش مستني، فالتوقيع ماوصلوش. خلّيه يضغط توقيع من جديد.', 'bad'];
}
