/*
 * Describes the two saved-login cards as plain data, so that code handling a card can take a
 * `LoginKind` instead of asking which portal it serves. The host names inside the texts are worked
 * out from the shared settings when the module loads, and both constants are then built from them.
 * Apart from the small check of the identity, nothing here runs later.
 */
import {
  CORE_TAX_PORTAL,
  PORTAL_ID_PATTERN,
  SAP_AUTH_PATTERN,
  SAP_ORIGIN_PATTERN,
  TAX_PORTAL,
} from '../shared/settings';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN, type LoginKey } from './records';

/** What sets the two login cards apart: the portal that they log in to, and its words. */
export interface LoginKind {
  /** Begins the names of the card's messages. */
  store: 'portal' | 'sap';
  record: LoginKey;
  /** Where an automatic login works; the browser asks the owner before it lets the extension in there. */
  origins: string[];
  /**
   * In both kinds `identity` and `masked` begin with `prefix` and a dash, as 'pl-email' does with
   * 'pl'; `card` does not.
   */
  ids: { card: string; prefix: string; identity: string; masked: string };
  /** The message's field for the identity. */
  identityField: 'email' | 'username';
  /**
   * An input of type email would reject a plain user name, which the SAP login accepts.
   */
  identityType: 'email' | 'text';
  /**
   * False goes with the words in `badIdentity`. The text is judged as given, without trimming.
   */
  isIdentity(text: string): boolean;
  words: LoginWords;
}

/**
 * Both kinds must fill in every text, so a new member has to be written twice.
 */
interface LoginWords {
  title: string;
  subtitle: string;
  /** Before and after the words that name the encryption. */
  promise: readonly [string, string];
  identity: string;
  host: string;
  example: string;
  /**
   * Tells the owner where the login is kept: encrypted on the device and in the encrypted backup.
   * It has to change together with the storage, as does `promise`.
   */
  consent: string;
  save: string;
  badIdentity: string;
  saving: string;
  /**
   * Says that the permission was refused and that nothing was saved for that reason;
   * `needsPermission` only asks for the permission first.
   */
  noPermission: string;
  notSaved: string;
  saved: string;
  needsPermission: string;
  enabled: string;
  paused: string;
  cleared: string;
  failed: string;
  /**
   * Quotes a button's label, so the two have to be changed together.
   */
  permissionOff: string;
}

/**
 * Throws on an address that is not absolute, which would stop the module from loading. A port
 * stays in the result unless it is the scheme's default.
 */
const hostOf = (origin: string) => new URL(origin).host;
const PORTAL_HOST = hostOf(TAX_PORTAL.identityOrigin);
const SAP_HOST = hostOf(CORE_TAX_PORTAL.authOrigin);
/**
 * The SAP login asks for two origins, so the texts about its permission name both hosts; `host`
 * and `promise` name only the one that logs in.
 */
const SAP_HOSTS = `${SAP_HOST} / ${hostOf(CORE_TAX_PORTAL.origin)}`;

export const PORTAL_LOGIN: LoginKind = {
  store: 'portal',
  record: KEY_PORTAL_LOGIN,
  origins: [PORTAL_ID_PATTERN],
  ids: { card: 'portal-login-card', prefix: 'pl', identity: 'pl-email', masked: 'pl-saved-mail' },
  identityField: 'email',
  identityType: 'email',
  isIdentity: (text) => text.includes('@'),
  words: {
    title: 'الدخول التلقائي لبوابة الفاتورة الإلكترونية',
    subtitle: 'اختياري — لو وافقت، بيدخل البوابة ويخلص الفواتير لوحده',
    promise: [
      'بيانات دخول البوابة بتتحفظ ',
      ' (بمفتاح غير قابل للاستخراج)، ومبتخرجش منه إلا مشفّرة في نسختك الاحتياطية. لو كلمة المرور غلط أو ظهر تحقق (CAPTCHA) بنوقف فوراً ونسيبك تكمل.',
    ],
    identity: 'بريدك على البوابة',
    host: PORTAL_HOST,
    example: 'name@company.com',
    consent:
      'أوافق على حفظ بيانات دخول البوابة مشفّرة على جهازي وفي نسختي الاحتياطية المشفّرة، لتسجيل الدخول التلقائي عند اعتماد الفواتير أو في الوضع التلقائي.',
    save: 'حفظ وتفعيل الدخول التلقائي',
    badIdentity: 'اكتب البريد الإلكتروني بتاع البوابة صح.',
    saving: 'بنطلب إذن صفحة تسجيل الدخول وبنحفظ البيانات مشفّرة…',
    noPermission: `موافقتش على إذن ${PORTAL_HOST}، عشان كده محفظناش الدخول التلقائي.`,
    notSaved: 'مقدرناش نحفظ البيانات',
    saved: 'تم حفظ البيانات مشفّرة على جهازك وتفعيل الدخول التلقائي ✓',
    needsPermission: 'محتاجين موافقتك على إذن صفحة تسجيل الدخول الأول.',
    enabled: 'تم تفعيل الدخول التلقائي ✓',
    paused: 'تم إيقاف الدخول التلقائي مؤقتاً.',
    cleared: 'تم مسح بيانات الدخول ومفتاح التشفير من جهازك نهائياً ✓',
    failed: 'آخر محاولة دخول تلقائي ما تمتش',
    permissionOff: `إذن الدخول على صفحة ${PORTAL_HOST} مش مفعّل. اضغط «تفعيل الدخول التلقائي» للموافقة عليه.`,
  },
};

/**
 * Needs two patterns where the tax portal needs one, because logging in and the portal itself have
 * separate origins.
 */
export const SAP_LOGIN: LoginKind = {
  store: 'sap',
  record: KEY_SAP_LOGIN,
  origins: [SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN],
  ids: { card: 'sap-login-card', prefix: 'sap-pl', identity: 'sap-pl-user', masked: 'sap-pl-saved-user' },
  identityField: 'username',
  identityType: 'text',
  // No @ is asked for, since a user name will do: 'ab' passes, 'a' does not.
  isIdentity: (text) => text.length >= 2,
  words: {
    title: 'الدخول التلقائي لبوابة ساب (الإقرارات الضريبية)',
    subtitle: 'اختياري — لو وافقت، بيدخل بوابة ساب تلقائياً لسحب الإقرارات وحفظ المسودة',
    promise: [
      `بيانات دخول بوابة ساب (${SAP_HOST}) بتتحفظ `,
      ' (بمفتاح غير قابل للاستخراج)، ومبتخرجش منه إلا مشفّرة في نسختك الاحتياطية. لو كلمة المرور غلط أو ظهر تحقق (CAPTCHA/OTP) بنوقف فوراً ونسيبك تكمل.',
    ],
    identity: 'اسم المستخدم أو البريد لبوابة ساب',
    host: SAP_HOST,
    example: 'username / name@company.com',
    consent:
      'أوافق على حفظ بيانات دخول بوابة ساب مشفّرة على جهازي وفي نسختي الاحتياطية المشفّرة، لتسجيل الدخول التلقائي عند تحديث بيانات ساب أو حفظ المسودة.',
    save: 'حفظ وتفعيل الدخول التلقائي لساب',
    badIdentity: 'اكتب اسم المستخدم أو البريد بتاع بوابة ساب صح.',
    saving: 'بنطلب إذن بوابة ساب وبنحفظ البيانات مشفّرة…',
    noPermission: `موافقتش على إذن ${SAP_HOSTS}، عشان كده محفظناش الدخول التلقائي لساب.`,
    notSaved: 'مقدرناش نحفظ بيانات ساب',
    saved: 'تم حفظ بيانات ساب مشفّرة على جهازك وتفعيل الدخول التلقائي ✓',
    needsPermission: 'محتاجين موافقتك على إذن بوابة ساب الأول.',
    enabled: 'تم تفعيل الدخول التلقائي لساب ✓',
    paused: 'تم إيقاف الدخول التلقائي لساب مؤقتاً.',
    cleared: 'تم مسح بيانات ساب ومفتاح التشفير من جهازك نهائياً ✓',
    failed: 'آخر محاولة دخول تلقائي لساب ما تمتش',
    permissionOff: `إذن الدخول على بوابة ساب (${SAP_HOSTS}) مش مفعّل. اضغط «تفعيل الدخول التلقائي» للموافقة عليه.`,
  },
};
