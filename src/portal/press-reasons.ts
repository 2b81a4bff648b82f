import type { HudTone } from './hud-display';

/** Why a press signed nothing, and what to do about it, in one sentence. */
export interface Reason {
  title: string;
  text: string;
  tone: HudTone;
  /** What helps: the main page, which shows what is in the way, or loading this page anew. */
  remedy?: 'open' | 'reload';
}

const NEEDS_PIN = 'محتاج الرقم السري';
const HALTED = 'التوقيع متوقف';
const NO_APP = 'تطبيق التوقيع مش شغّال';
const NOT_SIGNED = 'ماتوقّعش';

const WRITE_PIN = 'اكتب الرقم السري للفلاشة في كورفالين، وبعدها اضغط توقيع هنا تاني.';
const LOOK_FIRST = 'تطبيق التوقيع مرجعش رد. راجع السبب في كورفالين قبل أي توقيع جديد.';
/** A typed PIN is for one press, also for one that the application never heard of. */
const WRITE_AGAIN = 'وبعدها اكتب الرقم السري تاني في كورفالين.';
const TOO_OLD = `تطبيق التوقيع محتاج تحديث. تابعه من كورفالين، ${WRITE_AGAIN}`;
const START_APP = `شغّل تطبيق التوقيع على الجهاز، ${WRITE_AGAIN}`;

type Row = readonly [title: string, text: string, tone?: HudTone];

const NO_TOKEN: Row = [
  'مستنية الفلاشة',
  'ركّب الفلاشة في الجهاز، وبعدها اكتب رقمها السري في كورفالين.',
  'wait',
];

/** The token is in another computer, whose owner approves each request. */
const OTHER_OWNER_REFUSED: Row = ['الطلب اترفض', 'صاحب الفلاشة رفض التوقيع. كلّمه، وبعدها اضغط توقيع تاني.'];
const OTHER_TOKEN_OUT_OF_REACH: Row = [
  NOT_SIGNED,
  'مقدرناش نوصل لجهاز الفلاشة. راجع الإنترنت واضغط توقيع تاني.',
  'wait',
];
const PAIR_AGAIN = 'اقترن بيه من جديد من «الفلاشة عن بُعد» في كورفالين.';

/** What the owner puts right on the main page. */
const IN_THE_APP = table({
  NOT_ARMED: [NEEDS_PIN, WRITE_PIN, 'wait'],
  PIN_REQUIRED: [NEEDS_PIN, WRITE_PIN, 'wait'],
  CERT_CHANGED: [NEEDS_PIN, `دي فلاشة تانية. ${WRITE_PIN}`, 'wait'],
  PIN_VERIFY_FAILED: ['الرقم السري غلط', 'التوقيع وقف لحماية الفلاشة. أعد تفعيله من كورفالين.'],
  PIN_LOCKED: ['الفلاشة مقفولة', 'الفلاشة اتقفلت بسبب رقم سري غلط. التفاصيل في كورفالين.'],
  PIN_LENGTH_INVALID: [HALTED, 'طول الرقم السري مش مناسب للفلاشة. أعد تفعيل التوقيع من كورفالين.'],
  PIN_VERIFY_ERROR: [HALTED, 'الفلاشة مقدرتش تفحص الرقم السري. راجع السبب في كورفالين.'],
  HALTED: [HALTED, 'التوقيع متوقف لحماية الفلاشة. راجع السبب وأعد التفعيل من كورفالين.'],
  HOST_OUTCOME_UNKNOWN: [HALTED, LOOK_FIRST],
  OUTCOME_UNKNOWN: [HALTED, LOOK_FIRST],
  // Its digests stay in flight for two minutes; then the next press halts signing.
  WORKER_ENDED: [
    'التوقيع اتقطع',
    'المتصفح وقّف كورفالين في نص التوقيع. استنّى دقيقتين واضغط توقيع تاني، ولو وقف لحماية الفلاشة أعد تفعيله من كورفالين.',
  ],
  CERT_UNREADABLE: NO_TOKEN,
  TOKEN_NOT_READY: NO_TOKEN,
  // The application's own words.
  'No USB Token reader found': NO_TOKEN,
  HOST_NOT_INSTALLED: [NO_APP, `تطبيق التوقيع مش متثبّت على الجهاز. ثبّته، ${WRITE_AGAIN}`],
  HOST_DISCONNECTED: [NO_APP, START_APP],
  HOST_FORBIDDEN: [NO_APP, START_APP],
  HOST_TOO_OLD: ['محتاج تحديث', TOO_OLD],
  LEGACY_HOST_BLOCKED: ['محتاج تحديث', TOO_OLD],
  PAIR_NOT_FOUND: [NOT_SIGNED, `جهاز الفلاشة مابقاش مقترن بجهازك. ${PAIR_AGAIN}`],
  REMOTE_KEYS_CHANGED: [NOT_SIGNED, `مفاتيح جهاز الفلاشة اتغيّرت. ${PAIR_AGAIN}`],
  NOT_LINKED: [NOT_SIGNED, 'اربط حسابك من كورفالين، وبعدها اضغط توقيع تاني.'],
  HOST_UPDATING: ['تطبيق التوقيع بيتحدّث', `استنّى لحد ما التحديث يخلص، ${WRITE_AGAIN}`, 'wait'],
});

/** What time or the portal's page puts right. */
const ON_THE_PAGE = table({
  RUN_FIRST: [
    NEEDS_PIN,
    'الفواتير اللي اعتمدتها مستنية الرقم السري. اكتبه هنا عشانها الأول، وبعد ما تتوقّع اضغط توقيع تاني.',
    'wait',
  ],
  IN_FLIGHT: ['جاري التوقيع', 'المستند ده بيتوقّع بالفعل. استنّى لحظة.', 'active'],
  DUPLICATE: ['موقّع قبل كده', 'المستند ده اتوقّع قبل كده، ومش هيتوقّع مرتين. راجع حالته على البوابة.'],
  NO_DIGESTS: ['مفيش مستندات', 'اختار المستندات اللي عايز توقّعها الأول.', 'wait'],
  TOO_MANY_DIGESTS: ['مستندات كتير', 'أقصى عدد في المرة 100 مستند. اختار عدد أقل.', 'wait'],
  REMOTE_HOST_REJECTED: OTHER_OWNER_REFUSED,
  HOST_OWNER_REJECTED: OTHER_OWNER_REFUSED,
  REMOTE_SIGN_TIMEOUT: [
    'محتاج موافقة',
    'صاحب الفلاشة ماردّش. خلّيه يفتح «الفلاشة عن بُعد» في كورفالين، واضغط توقيع تاني.',
    'wait',
  ],
  REMOTE_SIGNATURE_INVALID: [NOT_SIGNED, 'رد جهاز الفلاشة ماطابقش الطلب. اضغط توقيع تاني.'],
  INVALID_DIGEST_BATCH_SIZE: [
    'مستندات كتير',
    'الفلاشة على جهاز تاني، وأقصى عدد معاها 50 مستند في المرة. اختار عدد أقل.',
    'wait',
  ],
  RELAY_UNREACHABLE: OTHER_TOKEN_OUT_OF_REACH,
  BAD_RELAY_JSON: OTHER_TOKEN_OUT_OF_REACH,
  REMOTE_PUSH_FAILED: OTHER_TOKEN_OUT_OF_REACH,
  DOCUMENT_CHANGED: ['ماتسجّلش', 'التوقيع جه بعد ما الصفحة اتغيّرت. افتح المستند تاني واضغط توقيع.', 'wait'],
});

const OTHER: Row = [
  NOT_SIGNED,
  'التوقيع ماكملش. راجع حالة الفلاشة في كورفالين واكتب الرقم السري تاني، وبعدها اضغط توقيع.',
];
const UPDATED: Row = ['كورفالين اتحدّث', 'أعد تحميل الصفحة، وبعدها اضغط توقيع تاني.', 'wait'];

export function reasonOf(error: string): Reason {
  if (error === 'EXTENSION_UNAVAILABLE') return reason(UPDATED, 'reload');
  const onThePage = ON_THE_PAGE.get(error);
  return onThePage ? reason(onThePage) : reason(IN_THE_APP.get(error) ?? OTHER, 'open');
}

/** The page's script may name any code. */
function table(rows: Record<string, Row>): ReadonlyMap<string, Row> {
  return new Map(Object.entries(rows));
}

function reason([title, text, tone = 'bad']: Row, remedy?: Reason['remedy']): Reason {
  return { title, text, tone, remedy };
}
