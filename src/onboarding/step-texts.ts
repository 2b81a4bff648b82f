/*
 * Holds the Arabic wording of the set-up checklist: the texts of its four steps, notes for a
 * signing application or token that is not ready, and the closing chips. The wording is fixed
 * except for the labels of the owner's system, which stepCopy puts into step 2 and doneChips into
 * its second chip.
 */
import type { HostState, StepId } from './checklist';
import type { OsLabels } from './os-labels';

export interface StepTexts {
  title: string;
  /** What the step is for, while it is open. */
  desc: string;
  done: string;
  /** The same on phones. */
  mTitle: string;
  mDesc: string;
  /**
   * Only step 2 sets this, so a reader must handle undefined.
   */
  mDone?: string;
}

/**
 * The Record type makes the compiler ask for an entry for each StepId, so a new step cannot go
 * without texts.
 */
const COPY: Record<StepId, StepTexts> = {
  1: {
    title: 'ثبّت الإضافة في شريط كروم',
    mTitle: 'ثبّت الإضافة في كروم',
    desc: 'عشان توصل لكورفالين بدوسة واحدة. الطريقة في الكارت اللي جنب القائمة.',
    mDesc: 'دي بتتعمل من كروم على الكمبيوتر.',
    done: 'الأيقونة ظاهرة في شريط كروم.',
  },
  2: {
    title: 'حمّل تطبيق التوقيع لجهازك',
    mTitle: 'تطبيق التوقيع على الجهاز',
    desc: 'التطبيق ده هو اللي بيقرا الفلاشة تلقائياً من أي منفذ USB ويوقّع على جهازك.',
    mDesc: 'ده اللي بيقرا الفلاشة ويوقّع على جهازك.',
    done: 'التطبيق متصل ومستعد.',
    mDone: 'متصل ومستعد.',
  },
  3: {
    title: 'وصّل الفلاشة واقرأ الشهادة',
    mTitle: 'وصّل الفلاشة واقرأ الشهادة',
    desc: 'هنقرا اسم الشركة وتاريخ الشهادة تلقائياً من أي منفذ USB من غير ما نطلب الرقم السري.',
    mDesc: 'هنقرا اسم الشركة وتاريخ الشهادة من غير الرقم السري.',
    done: 'الشهادة اتقرت وإنت أكّدتها.',
  },
  4: {
    title: 'اربط حسابك وادخل إلى البوابة',
    mTitle: 'اربط حسابك وادخل إلى البوابة',
    desc: 'سجّل دخول بحسابك عشان نعرف الأرقام الضريبية المربوطة بيه، وبعدها افتح بوابة الفاتورة الإلكترونية وسجّل دخولك فيها.',
    mDesc: 'بعد ما الشهادة تتقري.',
    done: 'الحساب مربوط.',
  },
};

/** A step's texts; the application's step names the owner's own system. */
export function stepCopy(id: StepId, labels: OsLabels): StepTexts {
  const copy = COPY[id];
  // Step 2 gets a new object, so the labels never reach the shared entry; its desc and done stay
  // as written above. The other steps return the shared entry itself, and a caller that wrote to
  // it would change the text for later calls.
  return id === 2 ? { ...copy, title: labels.step2Title, mTitle: labels.step2mTitle } : copy;
}

export const PIN_HOW = ['دوس على أيقونة الإضافات جنب شريط العنوان.', 'دوس الدبوس جنب «كورفالين».'] as const;

/** Why the signing application does not answer, and what to do about it. */
export const NOTE_APP: Record<Exclude<HostState, 'ok' | 'loading'>, string> = {
  missing: 'تطبيق التوقيع مش متثبّت على الجهاز. نزّله من الزرار وبعدها دوس «افحص تاني».',
  forbidden:
    'تطبيق التوقيع محتاج تحديث سريع لربط نسخة المتجر الرسمية — حمّل التحديث من الزرار وبعدها دوس «افحص تاني».',
  off: 'شغّل تطبيق التوقيع على الجهاز وبعدها دوس «افحص تاني».',
};
export const NOTE_NOT_PLUGGED = 'ركّب الفلاشة في أي منفذ USB في الجهاز وبياناتها هتظهر هنا لوحدها تلقائياً.';
/**
 * Meant for phones: invoices can be written and approved there, but the token and the signing need
 * the computer.
 */
export const NOTE_ON_COMPUTER =
  'الخطوة دي بتتعمل على الكمبيوتر: ركّب الفلاشة هناك، ومنه بيتم التوقيع. من الموبايل اكتب فواتيرك واعتمدها.';
export const NOTE_LOCKED =
  'الفلاشة مقفولة بسبب رقم سري غلط. التوقيع متوقف. فك القفل من أداة الشركة المصنّعة قبل أي محاولة.';
export const NOTE_EXPIRED = 'الشهادة دي منتهية. وصّل فلاشة بشهادة سارية.';
export const NOTE_WRONG = 'تمام. افصل الفلاشة دي ووصّل الصح، وبعدين دوس «افحص تاني».';
/**
 * This is a promise to the owner. Code that tried a PIN unasked would make it untrue and could
 * help lock the token.
 */
export const NOTE_NEVER_PIN = 'مش هنجرّب الرقم السري لوحدنا أبدًا، عشان الفلاشة متتقفلش.';
export const NOTE_LINK = 'التوقيع نفسه بيفضل على جهازك.';

/** What is set up once nothing is open. */
export function doneChips(labels: OsLabels): string[] {
  // The chips follow the order of the four steps, so a change in the steps has to be repeated
  // here.
  return ['الأيقونة متثبّتة', labels.doneChip2, 'الشهادة اتقرت', 'الحساب مربوط'];
}
