import { faultText } from '../../shared/not-on-phone';
import { fieldsOf } from '../../shared/records';
import { asText, isolated } from '../../shared/text';
import type { DraftReply } from '../messages';
import type { DraftStep } from '../records';
import { MODES, type Mode } from './mappings';
import type { DraftRows, Form10RunResult, ValidationIssue } from './outcome';
import { rowEntry } from './row-entry';

/** What the owner is told of a draft. */
export interface DraftNews {
  tone: 'ok' | 'bad';
  text: string;
  /** What is not in the draft, and what he should look at. */
  notes: string[];
}

const OPEN_FORM = 'افتح نموذج 10 للفترة نفسها على ساب، ثم أعد المحاولة.';
const LOG_IN = 'سجّل الدخول إلى ساب وافتح نموذج 10، ثم أعد المحاولة.';

/** Why a draft was stopped, and what helps. */
const REASONS: Record<string, string> = {
  VALIDATION_ISSUES: 'في الصفوف ما يحتاج مراجعتك، فلم تُحفظ المسودة.',
  DRAFT_SAVE_FAILED: 'لم تؤكد ساب حفظ المسودة.',
  SAP_PERMISSION_REQUIRED: 'المتصفح لم يأخذ موافقتك على فتح بوابة ساب. أعد المحاولة ووافق.',
  SAP_COMPANY_MISMATCH: 'المسجّل دخولها على ساب شركة أخرى غير المفتوحة في دفاترك، فلم يُكتب شيء في إقرارها.',
  SAP_COMPANY_UNKNOWN: 'لم تذكر ساب الآن أي شركة مسجّل دخولها، فلم يُكتب شيء. أعد المحاولة بعد قليل.',
  SAP_DRAFT_ALREADY_RUNNING: 'تعبئة سابقة ما زالت تعمل على صفحة ساب. انتظر حتى تنتهي.',
  SAP_SESSION_EXPIRED: LOG_IN,
  SAP_INJECT_FAILED: LOG_IN,
  SAP_TAB_NOT_OPEN: LOG_IN,
  SAP_TAB_NOT_FOUND: LOG_IN,
  SAP_AUTO_LOGIN_CAPTCHA: 'أكمل التحقق في تبويب ساب المفتوح، ثم أعد المحاولة.',
  SAP_AUTO_LOGIN_FAILED: LOG_IN,
  SAP_FORM_NOT_OPEN: OPEN_FORM,
  SAP_FORM_NOT_LOADED:
    'لم يكتمل تحميل نموذج 10 على ساب خلال دقيقة، فلم يُكتب شيء. أعد تحميل صفحة ساب وافتح النموذج، ثم أعد المحاولة.',
  SAP_DRAFT_NOT_SHOWN:
    'على ساب مسودة محفوظة لهذه الفترة لم تظهر صفوفها في النموذج خلال دقيقة، فلم يُكتب شيء فوقها. افتحها هناك حتى تظهر صفوفها، ثم أعد المحاولة. وإن كانت بلا صفوف فأضف أول صف بنفسك.',
  SAP_DRAFT_UNKNOWN:
    'لم تذكر ساب الآن هل عليها مسودة محفوظة لهذه الفترة، فلم يُكتب شيء. أعد المحاولة بعد قليل.',
  TAB_SWITCH_FAILED: OPEN_FORM,
  TAB_MODE_MISMATCH: OPEN_FORM,
  DRAFT_CHANGED: 'في جدول ساب غير ما كُتب فيه، فلم تُحفظ المسودة. راجعه هناك، ثم أعد المحاولة.',
};

const ISSUES: Partial<Record<ValidationIssue['reason'], string>> = {
  MISSING_CUSTOMER_ADDRESS: 'بلا عنوان للعميل',
  MISSING_SUPPLIER_TAX_ID: 'بلا رقم تسجيل ضريبي للمورد',
  ROW_UNSEEN:
    'كُتبت ولم تظهر في جدول ساب بعد دقيقة. قد تظهر متأخرة فلن تُكتب مرتين: أعد تحميل صفحة ساب وافتح النموذج، ثم أعد المحاولة',
  SILENT_DROP_UNRESOLVED: 'لم تقبلها ساب في الجدول',
  ROW_DOUBLED: 'مكررة الآن في جدول ساب — احذف التكرار هناك',
};

const APPEARED_LATE =
  'حُفظت مسودة نموذج 10، ثم ظهر في جدول ساب صف زائد. احذف المكرر هناك قبل أن تقدّم الإقرار.';

/** What was to be entered. */
interface Sent extends DraftRows {
  /** Numbers of purchases that may not stand in the return. */
  notDeductible: readonly string[];
  /** Numbers of documents that the tax portal has not judged yet. */
  notYetValid: readonly string[];
  /** Numbers of documents of which it has not told yet how much is tax. */
  withOpenTax: readonly string[];
}

/** Without a reply nobody knows but from the step that was reached. */
export function draftNews(reply: DraftReply | null | undefined, sent: Sent, step?: DraftStep): DraftNews {
  const results = [reply?.result?.salesResult, reply?.result?.purchasesResult].filter(
    (result): result is Form10RunResult => Boolean(result),
  );
  const faults = results.flatMap((result) => problems(result, sent));
  const notes = [
    ...named('خارج المسودة: رقمها على ساب هو رقم فاتورة أخرى، فأضفها بنفسك على البوابة', leftOut(results)),
    ...named('خارج المسودة: مشتريات غير قابلة للخصم', sent.notDeductible),
    ...named('خارج المسودة: لم تتأكد صحتها على بوابة الفاتورة الإلكترونية بعد', sent.notYetValid),
    ...named('خارج المسودة: لم تصل تفاصيل ضريبتها من بوابة الفاتورة الإلكترونية بعد', sent.withOpenTax),
    ...results.flatMap((result) =>
      named(
        'محفوظة في المسودة من قبل بنوع مستند أو سلعة آخر، فعدّله على ساب',
        numbersOf(result.mode, result.filedOtherwise, sent),
      ),
    ),
    ...others(results),
  ];
  const changes = reply?.result?.draftSave?.changes;
  const changed = (kind: 'surplus' | 'missing') =>
    MODES.flatMap((mode) => numbersOf(mode, changes?.[mode][kind] ?? [], sent));
  if (reply?.ok) {
    const late = named('صفوف ظهرت بعد الحفظ', changed('surplus'));
    if (late.length > 0) return { tone: 'bad', text: APPEARED_LATE, notes: [...late, ...notes] };
    const count = results.reduce((sum, { admitted }) => sum + admitted.length, 0);
    const text = `✓ تمت تعبئة مسودة نموذج 10 وحفظها، وأكدت ساب الحفظ. الصفوف في المسودة: ${count}.`;
    return { tone: 'ok', text, notes };
  }
  const reason = REASONS[reply?.error ?? ''] ?? `انقطع الاتصال بتبويب ساب. ${OPEN_FORM}`;
  const { triggered = false, status = 0 } = reply?.result?.draftSave ?? {};
  const wasNotAnswered = triggered && (status === 0 || status >= 500);
  const isSaveUnknown = wasNotAnswered || (reply ? reply.isSaveUnknown : step === 'saving');
  return {
    tone: 'bad',
    text: faultText(reply, `لم تكتمل تعبئة المسودة: ${reason}`),
    notes: [
      ...new Set(faults),
      ...named('صفوف زائدة', changed('surplus')),
      ...named('صفوف ناقصة', changed('missing')),
      standing(results, Boolean(isSaveUnknown)),
      ...notes,
    ],
  };
}

/** What stands in the draft and what doesn't, after a run that didn't come to its end. */
function standing(results: readonly Form10RunResult[], isSaveUnknown: boolean): string {
  if (isSaveUnknown)
    return 'طُلب حفظ المسودة ولم يصل تأكيد من ساب: راجع المسودة هناك. الإعادة لا تكرر ما دخل منها.';
  const typed = results
    .filter(({ dropCheck }) => dropCheck.expectedCount > 0)
    .map(({ mode, dropCheck: { expectedCount, missing } }) => {
      const side = mode === 'sales' ? 'المبيعات' : 'المشتريات';
      return `صفوف ${side} ${expectedCount - missing.length} من ${expectedCount}`;
    });
  // What hasn't appeared yet may still do so beside them.
  const isOpen = results.some(({ validationIssues }) => has(validationIssues, 'ROW_UNSEEN'));
  const open =
    typed.length > 0 && !isOpen
      ? ` في الصفحة المفتوحة دون حفظ: ${typed.join('، ')}. راجعها هناك، وإن كانت سليمة فاحفظ المسودة بنفسك.`
      : '';
  return `لم يُحفظ شيء جديد في مسودة ساب.${open}`;
}

function has(issues: readonly ValidationIssue[], wanted: ValidationIssue['reason']): boolean {
  return issues.some(({ reason }) => reason === wanted);
}

function named(what: string, numbers: readonly string[]): string[] {
  return numbers.length > 0 ? [`${what} (${numbers.length}): ${numbers.map(isolated).join('، ')}`] : [];
}

function leftOut(results: readonly Form10RunResult[]): string[] {
  return results.flatMap(({ skippedDuplicates }) =>
    skippedDuplicates
      .filter(({ isAnother }) => isAnother)
      .map(({ row }) => String(row.rawInvoiceNumber ?? row.invoiceNumber)),
  );
}

function problems({ mode, validationIssues, dropCheck }: Form10RunResult, sent: DraftRows): string[] {
  const concerned = (wanted: string) => validationIssues.filter(({ reason }) => reason === wanted);
  const numbers = (rows: readonly { key: string }[]) =>
    numbersOf(
      mode,
      rows.map(({ key }) => key),
      sent,
    );
  return [
    ...(has(validationIssues, 'CONTROLS_MISSING') ? [`لم تظهر خانات الإقرار كلها. ${OPEN_FORM}`] : []),
    ...(has(validationIssues, 'UI5_FORM_ERRORS_VISIBLE') ? ['ساب تُظهر أخطاء في النموذج: راجعها هناك.'] : []),
    ...Object.entries(ISSUES).flatMap(([reason, text]) => named(text, numbers(concerned(reason)))),
    ...named('مبالغها في جدول ساب تختلف عن الفاتورة', numbers(dropCheck.mismatched)),
  ];
}

/** The invoices' own numbers by the keys of their rows: the portal shortens them. Of other rows the portal's. */
function numbersOf(mode: Mode, keys: readonly string[], sent: DraftRows): string[] {
  if (keys.length === 0) return [];
  const rows = (mode === 'sales' ? sent.salesRows : sent.purchaseRows).map(fieldsOf).toReversed();
  const numbers = new Map(rows.map((row) => [rowEntry(mode, row).key, asText(row.rawInvoiceNumber)]));
  return keys.map((key) => numbers.get(key) ?? key.split('|').slice(1, -1).join('|'));
}

/** The form may hold rows of another period, or of an invoice that was cancelled since. */
function others(results: readonly Form10RunResult[]): string[] {
  const count = results.reduce(
    (sum, { dropCheck: { actualCount, expectedCount, missing } }) =>
      sum + Math.max(actualCount - expectedCount + missing.length, 0),
    0,
  );
  return count > 0
    ? [
        `في النموذج صفوف أخرى (عددها ${count}) ليست من فواتير هذه الفترة في دفاترك: راجعها على ساب قبل أن تقدّم الإقرار.`,
      ]
    : [];
}
