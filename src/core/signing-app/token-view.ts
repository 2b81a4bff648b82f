import { type Fields, fieldsOf, numberOf, textOf } from '../../shared/records';
import { rightTime } from '../../shared/right-time';
import { RUN_TEXT } from '../../submissions/run-text';
import type { HaltRecord } from '../sign-gate/halt';
import { expiryMs, formatExpiry } from './certificate-end';

/** What the token card and the readiness strip show. */
export interface TokenView {
  state: 'loading' | 'app-off' | 'not-plugged' | 'locked' | 'halted' | 'expired' | 'ready';
  pill: { text: string; tone: 'muted' | 'wait' | 'bad' | 'ready' };
  /** Stands under the card's title. */
  sub: string;
  /** The end of the company's tax id. */
  tax: string;
  /** The certificate's end, and whether that is over. */
  exp: string;
  expBad: boolean;
  tries: string;
  triesBad: boolean;
  /** Whether the signing application answers. */
  app: { text: string; tone: 'on' | 'wait' | 'off' };
  note: string;
  noteBad: boolean;
  pinSaved: boolean;
}

const UNKNOWN = '—';
const NOTE_READY =
  'للفواتير اللي بتعتمدها هنا بتكتب الرقم السري مرة واحدة، وبيتحفظ على جهازك. أي مستند تاني بتوقّعه من صفحة البوابة بيطلبه كل مرة.';
/** The portal's own page may not use the saved PIN for whatever it lists. */
const NOTE_SAVED =
  'المحفوظ بيوقّع الفواتير اللي بتعتمدها هنا لوحده. قبل ما توقّع مستند تاني من صفحة البوابة، اكتب الرقم هنا.';
const NOTE_NOT_PLUGGED = 'ركّب الفلاشة في الجهاز وبياناتها هتظهر هنا لوحدها.';

const LOADING: TokenView = {
  state: 'loading',
  pill: { text: 'جاري الفحص', tone: 'muted' },
  sub: 'بنقرا الفلاشة…',
  tax: UNKNOWN,
  exp: UNKNOWN,
  expBad: false,
  tries: UNKNOWN,
  triesBad: false,
  app: { text: UNKNOWN, tone: 'off' },
  note: '',
  noteBad: false,
  pinSaved: false,
};

/** `status` is the last answer to "token-status": undefined until the first, null when nothing came back. */
export function tokenView(status: unknown, halt: HaltRecord | undefined): TokenView {
  if (status === undefined) return LOADING;
  const answer = fieldsOf(status);
  if (status === null || answer.error) return appOff(answer.error);

  const answering: TokenView = {
    ...LOADING,
    app: { text: 'متصل', tone: 'on' },
    pinSaved: answer.pin_saved === true,
  };
  if (answer.cert_sha256 === undefined) {
    return {
      ...answering,
      state: 'not-plugged',
      pill: { text: 'مستنية الفلاشة', tone: 'wait' },
      sub: readerText(answer.usb_reader, answer.reader_connected),
      note: NOTE_NOT_PLUGGED,
    };
  }

  const { company, tries, ...certificate } = tokenFacts(answer, halt);
  return {
    ...answering,
    ...certificate,
    sub: `${company && `${company} · `}متركّبة في الجهاز`,
    tries: tries === null ? UNKNOWN : String(tries),
    ...signing(tries, certificate.expBad, halt, answering.pinSaved),
  };
}

/** Whose the plugged-in token is, how long it lasts, and the PIN tries that are left. */
export function tokenFacts(answer: Fields, halt: HaltRecord | null | undefined) {
  const taxEnd = textOf(answer.tax_last3);
  return {
    company: textOf(answer.company),
    tax: taxEnd ? `***${taxEnd}` : UNKNOWN,
    exp: formatExpiry(answer.not_after) || UNKNOWN,
    expBad: expiryMs(answer.not_after) < rightTime(),
    tries: numberOf(answer.tries_left) ?? numberOf(halt?.tries_left),
  };
}

/** Whether the plugged-in token may sign. */
function signing(tries: number | null, isExpired: boolean, halt: HaltRecord | undefined, pinSaved: boolean) {
  if (tries === 0 || halt?.code === 'PIN_LOCKED') {
    const pill = { text: 'الفلاشة مقفولة', tone: 'bad' } as const;
    return { state: 'locked', pill, triesBad: true, note: RUN_TEXT.TOKEN_LOCKED, noteBad: true } as const;
  }
  if (halt) {
    const pill = { text: 'التوقيع متوقف', tone: 'bad' } as const;
    return { state: 'halted', pill, triesBad: tries !== null, note: NOTE_READY } as const;
  }
  if (isExpired) {
    const pill = { text: 'الشهادة منتهية', tone: 'bad' } as const;
    return { state: 'expired', pill, note: RUN_TEXT.CERT_EXPIRED, noteBad: true } as const;
  }
  const pill = { text: 'جاهزة للتوقيع', tone: 'ready' } as const;
  return { state: 'ready', pill, note: pinSaved ? NOTE_SAVED : NOTE_READY } as const;
}

function appOff(error: unknown): TokenView {
  return {
    ...LOADING,
    state: 'app-off',
    pill: { text: 'تطبيق التوقيع مش شغّال', tone: 'wait' },
    sub: 'التطبيق على الجهاز مش متصل',
    app: { text: 'مش متصل', tone: 'wait' },
    note: RUN_TEXT[error === 'HOST_NOT_INSTALLED' ? error : 'HOST_SILENT'],
  };
}

/** A phone also tells of the reader, mostly by its name. */
function readerText(reader: unknown, connected: unknown): string {
  const name = textOf(reader)
    .replace(/[^A-Za-z0-9\u0600-\u06FF _.-]/g, '')
    .trim()
    .slice(0, 36);
  if (connected !== true && reader !== true && !name) return 'القارئ غير متصل';
  return `القارئ متصل${name && ` (${name})`} · في انتظار الفلاشة`;
}
