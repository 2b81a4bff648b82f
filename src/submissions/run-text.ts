import { TAX_PORTAL } from '../shared/settings';

const IDENTITY_HOST = new URL(TAX_PORTAL.identityOrigin).host;

/** What the owner is told of a run that waits or stops; the run card, the portal's panel and notices say the same. */
export const RUN_TEXT = {
  TAX_MISMATCH:
    'الرقم الضريبي اللي داخل بيه على بوابة الضرايب مش نفس رقم الفلاشة أو المُصدِر. سجّل دخول بالشركة الصح وبعدين اضغط «جرّب تاني».',
  OTHER_COMPANY:
    'البوابة مفتوحة برقم ضريبي دخّلنا بيه فواتير حساب تاني. سجّل دخول بشركة الحساب ده وهنكمّل لوحدنا، أو أكّد من صفحة كورفالين إن الرقم بتاعه.',
  LEFT_BEHIND:
    'جهاز تاني بقى أساس الشركة وإحنا بندخّل. وقفنا ومبعتناش حاجة. ضم الجهاز ده من الرسالة اللي فوق.',
  PORTAL_CHANGED:
    'شكل ردود بوابة الضرايب اتغيّر عن المتوقع. وقفنا ومبعتناش حاجة تانية. بلّغ الدعم وبعدين اضغط «جرّب تاني».',
  VERIFY_FAILED: 'بيانات التوقيع اللي رجعت من البوابة مش مطابقة للفاتورة اللي اعتمدتها. وقفنا ومتوقّعش حاجة.',
  ISSUER_INCOMPLETE:
    'بيانات الشركة على بوابة الضرايب ناقصة (فرع نشط أو عنوان أو اسم). كمّلها من البوابة وبعدين اضغط «جرّب تاني».',
  PORTAL_DUPLICATE:
    'الفاتورة {id} موجودة على بوابة الضرايب مرتين (الأولى {first}، والتانية {second}). امسح التانية من البوابة. مش هنبعتها تاني.',
  SERVER_STATE_MISMATCH:
    'الفاتورة موجودة على البوابة (uuid: {uuid}) لكن حالتها عند السيرفر مش بتقبل التسجيل. افحصها ومش هنبعتها تاني.',
  LEGACY_READY_FOR_SIGN: 'فاتورة من المسار القديم: اعتمدها تاني من الجدول الأول وبعدين هتتدخل.',
  BEFORE_INVOICE_START: 'فاتورة قبل تاريخ بداية الفوترة. مش هتتدخل البوابة.',
  PORTAL_PROFILE_MISSING:
    'مش قادرين نقرا الرقم الضريبي للشركة اللي داخل بيها على البوابة. سجّل خروج وادخل تاني وبعدين اضغط «جرّب تاني».',
  PORTAL_TAB_CLOSED: 'قفلت تاب بوابة الضرايب. افتحها وسجّل دخول وهنكمّل لوحدنا.',
  ERROR_LIMIT: 'وقفنا بعد {n} محاولات فاشلة. آخر خطأ: {text} اضغط «جرّب تاني» لما تكون جاهز.',
  REPORT_REFUSED:
    'الفاتورة اتدخلت البوابة (uuid: {uuid}) لكن السيرفر رفض تسجيلها ({why}). افحصها ومش هنبعتها تاني.',
  ISSUER_NOT_BOUND:
    'الرقم الضريبي للشركة اللي داخل بيها على البوابة مش مربوط في حسابك على كورفالين. افتح صفحة الحساب وبعدين اضغط «جرّب تاني».',
  SERVER_UNREACHABLE: 'السيرفر مش بيرد. هنحاول تاني في الدورة الجاية.',
  PORTAL_UNREACHABLE: 'بوابة الضرايب مش بترد. هنحاول تاني في الدورة الجاية.',
  PORTAL_ERROR: 'بوابة الضرايب ردّت بخطأ. هنحاول تاني في الدورة الجاية.',
  PIN_REQUIRED: 'اكتب الرقم السري للفلاشة مرة واحدة. بعدها بيتحفظ على جهازك ومش هنسألك تاني.',
  CERT_CHANGED: 'الفلاشة اللي في الجهاز غير اللي الرقم السري محفوظ ليها. اكتب الرقم السري تاني.',
  CERT_UNREADABLE: 'مش قادرين نقرا شهادة الفلاشة. اتأكد إنها متركّبة كويس وهنكمّل لوحدنا.',
  TOKEN_NOT_READY: 'الفلاشة مش ظاهرة. ركّبها وهنكمّل لوحدنا.',
  HOST_NOT_INSTALLED: 'تطبيق كورفالين مش متثبّت على الجهاز. نزّله من صفحة الشرح.',
  HOST_UPDATING: 'جاري تحديث تطبيق كورفالين على الجهاز. الإدخال هيكمّل لوحده بعد ثوانٍ.',
  LOGIN: 'سجّل دخول على بوابة الضرايب. هنكمّل لوحدنا بعد ما تدخل.',
  AUTO_LOGIN_CAPTCHA:
    'بوابة الضرايب طلبت تحقق إضافي (CAPTCHA أو رمز تحقق). كمّله على تاب البوابة وهنكمّل لوحدنا.',
  AUTO_LOGIN_FAILED:
    'الدخول التلقائي لبوابة الضرايب ما تمش (البيانات غلط أو الصفحة اتغيرت). راجع بيانات الدخول التلقائي، ومش هنعيد المحاولة تلقائياً لحماية حسابك.',
  AUTO_LOGIN_NO_PERM: `الدخول التلقائي محفوظ لكن محتاج موافقتك على إذن صفحة تسجيل الدخول (${IDENTITY_HOST}). فعّله من كارت الدخول التلقائي.`,
  LOGIN_TIMEOUT: 'استنينا تسجيل الدخول على بوابة الضرايب وماحصلش. اضغط «جرّب تاني» لما تكون جاهز.',
  TOKEN_TIMEOUT: 'استنينا الفلاشة وماظهرتش. ركّبها واضغط «جرّب تاني».',
  UNKNOWN_RESULT:
    'فاتورة اتبعتت للبوابة ومعرفناش نتيجتها. مش هنبعتها تاني: هنسأل البوابة عنها في الدورة الجاية.',
  NEEDS_ATTENTION:
    'فاتورة اتبعتت ومش ظاهرة في بوابة الضرايب لحد دلوقتي. افحصها على البوابة. مش هنبعتها تاني.',
  RECEIPT_CHAIN_REFUSED:
    'بوابة الضرايب رفضت تسلسل الإيصالات: فيه جهاز تاني بيبعت بنفس نقطة البيع (POS). كل جهاز محتاج نقطة بيع بسيريال خاص بيه، سجّله في إعدادات الجهاز ده وبعدين اضغط «جرّب تاني».',
  PIN_FORGOTTEN: 'الرقم السري المحفوظ كان غلط واتمسح من الجهاز. اكتبه من جديد بعد ما تتأكد منه.',
  HALTED: 'التوقيع متوقف بسبب الرقم السري. افتح التنبيه الأحمر فوق وراجع الفلاشة قبل إعادة التفعيل.',
} as const;

export type RunTextCode = keyof typeof RUN_TEXT;

/** The text with each "{name}" replaced by its value. */
export function runText(code: RunTextCode, values: Record<string, string | number> = {}): string {
  return RUN_TEXT[code].replace(/\{(\w+)\}/g, (place, name) => String(values[name] ?? place));
}

/** Tells that a document stands on the portal twice, as far as its two copies are known. */
export function formatPortalDuplicateText(internalId: string, firstUuid: string, secondUuid: string): string {
  const first = firstUuid.trim();
  const second = secondUuid.trim();
  if (first && second) return runText('PORTAL_DUPLICATE', { id: internalId, first, second });
  const known = second || first;
  const copy = known ? ` (${known})` : '';
  return `الفاتورة ${internalId} موجودة على بوابة الضرايب بالفعل${copy}. راجع البوابة وامسح التكرار. مش هنبعتها تاني.`;
}
