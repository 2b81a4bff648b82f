import { faultText } from '../shared/not-on-phone';
import { fieldsOf } from '../shared/records';
import { asText } from '../shared/text';
import { meaningOf } from './device-errors';

/** Why a Connect action failed, by the code of its reply. */
const ERRORS: ReadonlyMap<string, string> = new Map([
  ['AUTH_FAILED', 'المستخدم أو مفتاح الـ API مش مقبول.'],
  ['URL_INVALID', 'الرابط مش مكتوب صح.'],
  ['URL_NOT_HTTPS', 'الرابط لازم يبدأ بـ https.'],
  ['URL_BLOCKED', 'العنوان ده مينفعش يتستخدم.'],
  ['DNS_FAILED', 'مفيش موقع بالعنوان ده. راجع الرابط.'],
  ['TIMEOUT', 'النظام اتأخر في الرد. جرّب تاني.'],
  ['TLS_ERROR', 'شهادة الأمان بتاعة الموقع فيها مشكلة.'],
  ['NETWORK_ERROR', 'مقدرناش نوصل للنظام. راجع الإنترنت والرابط.'],
  ['NO_HOST_ACCESS', 'المتصفح ده لسه مش مسموح له يوصل للنظام. اضغط «السماح بالاتصال» فوق.'],
  ['NOT_FOUND', 'العنوان ده مفيهوش اللي بندوّر عليه. راجع الرابط.'],
  ['BAD_RESPONSE', 'النظام رد بحاجة مش مفهومة.'],
  ['NOT_WOOCOMMERCE', 'واجهة REST بتاعة المتجر مش شغالة.'],
  ['SERVER_ERROR', 'النظام نفسه عنده مشكلة دلوقتي. جرّب بعد شوية.'],
  ['REMOTE_ERROR', 'النظام رفض الطلب.'],
  ['RESPONSE_TOO_LARGE', 'رد النظام أكبر من اللي نقدر نقراه.'],
  ['NO_CONFIG', 'الربط ملوش إعدادات محفوظة.'],
  ['NETWORK_DISABLED', 'الاتصال بالأنظمة الخارجية موقوف دلوقتي.'],
  ['DB_INVALID', 'اسم قاعدة البيانات غلط.'],
  ['USER_REQUIRED', 'اكتب اسم المستخدم.'],
  ['API_KEY_REQUIRED', 'اكتب مفتاح الـ API.'],
  ['SINCE_INVALID', 'تاريخ البداية غلط.'],
  ['STATUS_INVALID', 'حالة الطلبات المختارة غلط.'],
  ['UNKNOWN_KIND', 'النظام ده مش معروف.'],
  ['CONNECTION_NOT_FOUND', 'الربط ده مش موجود. حدّث الصفحة.'],
  ['NOT_CONNECTED', 'النظام ده لسه مش مربوط.'],
  ['NOT_AVAILABLE_YET', 'لسه مش متاح.'],
  ['MEMBER_FORBIDDEN', 'تعديل الربط لصاحب الشركة أو الأدمن بس.'],
  ['RATE_LIMITED', 'طلبات كتير، استنى شوية وجرّب تاني.'],
  ['SERVER_UNREACHABLE', 'السيرفر مش متاح دلوقتي. جرّب تاني.'],
  ['NOT_LINKED', 'اربط حسابك الأول.'],
  ['LINK_REVOKED', 'الربط بالحساب انتهى.'],
  ['LINK_UNVERIFIED', 'مقدرناش نتأكد من الحساب. هنحاول تاني.'],
  ['FORBIDDEN_SENDER', 'الطلب ده مش مسموح من هنا.'],
  ['OWNER_ONLY', 'الخطوة دي لصاحب الشركة بس.'],
  ['INVITE_WRAP_NOT_FOUND', 'الدعوة دي مش موجودة على السيرفر. اعمل رابط جديد من جهازك التاني.'],
  ['INVITE_INVALID', 'الرابط ناقص أو فيه غلط. انسخه كله تاني.'],
  ['KEY_APART', 'ضم الجهاز ده لأجهزة شركتك الأول.'],
  ['NOT_STORED', 'تعذّر الحفظ على الجهاز ده. فضّي مساحة وجرّب تاني.'],
  ['INTERNAL', 'حصل خطأ داخلي.'],
  ['FILE_TOO_LARGE', 'الملف أكبر من 5 ميجا.'],
  ['XLS_NOT_SUPPORTED', 'ملفات xls القديمة مش مدعومة. احفظه xlsx أو csv.'],
  ['FILE_INVALID', 'مقدرناش نقرا الملف. احفظه CSV وارفعه تاني.'],
  ['NO_DATA_ROWS', 'الملف مفيهوش صفوف بيانات.'],
  [
    'NO_SALES_IN_FILE',
    'مكتوب على الملف إنه مرتجعات أو مشتريات، مش مبيعات. لو فيه مبيعات غيّر اسمه وعنوانه وارفعه تاني.',
  ],
  ['FILE_REQUIRED', 'اختار ملف الأول.'],
  ['UPLOAD_FAILED', 'الرفع مكملش. جرّب تاني.'],
  ['UPLOAD_NOT_FOUND', 'جلسة الرفع انتهت. ارفع الملف تاني.'],
  ['MAPPING_INCOMPLETE', 'فيه حقول مطلوبة لسه مش متطابقة.'],
  ['EXTERNAL_CODE_REQUIRED', 'كود الصنف عندك ناقص.'],
  ['EGS_CODE_INVALID', 'كود EGS غلط (حروف وأرقام وشرطات، 3 خانات على الأقل).'],
  ['UNIT_TYPE_INVALID', 'الوحدة غلط.'],
  ['TAX_TYPE_INVALID', 'نوع الضريبة غلط.'],
  ['TAX_TYPE_NOT_SUPPORTED_YET', 'نوع الضريبة ده لسه مش مدعوم. المتاح ضريبة القيمة المضافة 14%.'],
  ['DUPLICATE_INVOICE_DIFFERENT_CONTENT', 'رقم الفاتورة موجود بمحتوى مختلف. مفيش حاجة اتغيرت.'],
  ['UNKNOWN_OP', 'العملية دي مش معروفة.'],
  ['UNKNOWN_ACTION', 'الإجراء مش معروف.'],
  ['EMPTY_BATCH', 'مفيش حاجة تتحفظ.'],
  ['BATCH_TOO_LARGE', 'العدد أكبر من المسموح.'],
  ['WOO_CREDENTIALS_REQUIRED', 'اكتب مفاتيح المتجر الاتنين: Consumer Key و Consumer Secret.'],
  ['LEASED', 'جهاز تاني في شركتك بيقرا النظام ده دلوقتي.'],
]);

/** The sentence of a failed reply, with its code and the server's own words for whoever helps the owner. */
export function errorText(reply: unknown): string {
  const fields = fieldsOf(reply);
  const code = asText(fields.error);
  const message = asText(fields.message);
  const meaning = meaningOf(code);
  const sentence = ERRORS.get(meaning) ?? (code ? 'حصل خطأ من السيرفر.' : 'حصل خطأ.');
  const ownWords = message !== code && !/^[A-Z_]*$/.test(message) ? message : '';
  // A whole sentence of a system's own stands for what it means.
  const detail = [code.includes(' ') ? meaning : code, ownWords].filter(Boolean).join(' · ');
  return faultText(reply, detail ? `${sentence} (${detail})` : sentence);
}
