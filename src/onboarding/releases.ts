/*
 * Keeps the notes shown for a version and answers which ones apply. The version comes from the
 * page's query through parseWhatsNew, and releaseFor looks it up in RELEASES, falls back to common
 * notes and drops items whose flag is not set. registerRelease writes into that same map, so a
 * release has to be registered before it is looked up. One version pattern guards both the query
 * and the registration.
 */
import { isFields } from '../shared/records';

export interface ReleaseItem {
  /**
   * The helpers below cover 'new' and 'better'; an item with 'need', a flag or an action is
   * written out in full.
   */
  tone: 'new' | 'better' | 'need';
  chip: string;
  title: string;
  text: string;
  icon?: string;
  /** The item shows only while this flag is set. */
  needs?: string;
  action?: { label: string; href: string };
}

export interface Release {
  /** As it is shown; may be empty. */
  date?: string;
  /**
   * Left readonly because the lists in RELEASES are shared; releaseFor gives out a filtered copy
   * of the list, though with the same item objects.
   */
  items: readonly ReleaseItem[];
}

/**
 * Sets the tone and its chip together, so that the label can't disagree with the tone.
 */
const fresh = (icon: string, title: string, text: string): ReleaseItem => ({
  tone: 'new',
  chip: 'جديد',
  title,
  text,
  icon,
});
const better = (icon: string, title: string, text: string): ReleaseItem => ({
  tone: 'better',
  chip: 'تحسين',
  title,
  text,
  icon,
});

/** What each version brought, the newest first. */
export const RELEASES = new Map<string, Release>([
  [
    '0.1.14',
    {
      date: '26 ديسمبر 2026',
      items: [
        better(
          'list',
          'إيصالات المحل بضريبتها',
          'بنجيب ضريبة كل إيصال من البوابة، فإقرار القيمة المضافة بيحسبها زي الفواتير. ولو لسه ناقص إيصالات بنقولك كام وبكام.',
        ),
        better(
          'layers',
          'السنة الجديدة من أول يوم',
          'الصفحة الأولى بتوريك المستحق عليك الأول، وكسبت كام لحد النهارده. والتأمينات بتتحسب بأرقام كل سنة، وضريبة الدخل الكبير بشرايحه.',
        ),
        better(
          'lock',
          'النسخة الاحتياطية بترجع جنب شغلك',
          'اللي عملته على الجهاز بعدها بيفضل زي ما هو، ومفيش فاتورة بتتبعت غير اللي اعتمدتها.',
        ),
        better(
          'refresh',
          'انسخ أي فاتورة بإجماليها',
          'الإعفاء وضريبة الجدول وكل الأصناف بتيجي مع النسخة، واللي مالوش مكان فيها بنقولك عليه بقيمته.',
        ),
      ],
    },
  ],
  [
    '0.1.13',
    {
      date: '26 ديسمبر 2026',
      items: [
        fresh(
          'lock',
          'احفظ بطاقة الطوارئ',
          'البطاقة دي بتفتح نسخك الاحتياطية على كمبيوتر جديد. نزّلها مرة واحدة من صفحة النسخ الاحتياطي واحفظها بره الجهاز.',
        ),
        fresh(
          'list',
          'كل فاتورة بإجمالي نظامها',
          'لو صلّحت فاتورة وإجماليها بقى غير اللي في نظامها بنوريك الاتنين قبل ما تعتمدها. ولو نظامها غيّرها بعد ما اتبعتت بنقولك.',
        ),
        better(
          'refresh',
          'الإدخال بيكمّل لوحده',
          'لو النت أو البوابة وقفوا بنستنى ونكمّل أول ما يرجعوا. ولو البوابة مفتوحة بشركة تانية بنسألك قبل ما ندخّل أي فاتورة.',
        ),
        better(
          'layers',
          'الأصول والمصروفات بتتحسب مرة واحدة',
          'المكنة أو الإيجار اللي ليهم فاتورة شراء مش بيتحسبوا مرتين في السنة. وتقدر تسجّل زيادة المرتب وآخر شهر للموظف.',
        ),
      ],
    },
  ],
  [
    '0.1.12',
    {
      date: '8 ديسمبر 2026',
      items: [
        fresh(
          'lock',
          'الرقم السري من مكانك',
          'اكتب الرقم السري للفلاشة واحفظه من الكارت اللي فوق بوابة الفاتورة الإلكترونية أو من كارت الفلاشة، من غير ما تدوّر بين التبويبات.',
        ),
        better(
          'refresh',
          'متابعة مراجعة المصلحة لحد الآخر',
          'الكارت بيوريك «قيد المراجعة» ويتابعها كل 15 ثانية لحد ما الفاتورة تتقبل، وبعدها يحدّث جدول المستندات على البوابة.',
        ),
      ],
    },
  ],
  [
    '0.1.11',
    {
      date: '6 ديسمبر 2026',
      items: [
        better(
          'refresh',
          'شيت ساب من غير أخطاء وفلاتر متزامنة',
          'الفلتر الربع سنوي واحد للإقرار السنوي ونموذج 10 ونموذج 41 وشيتات ساب. العناوين الناقصة بتكمل، وخصم السطور بيتظبط، وفواتير المشتريات داخلة معاهم.',
        ),
        better(
          'layers',
          'بنعرف جهازك لوحدنا',
          'ويندوز أو ماك أو أوبونتو أو أندرويد: بنوريك رابط المتجر الرسمي المناسب وصفحة التحميلات.',
        ),
      ],
    },
  ],
  [
    '1.0.0',
    {
      date: '6 ديسمبر 2026',
      items: [
        fresh(
          'layers',
          'تطبيق كورفالين الموحّد 1.0.0',
          'تطبيق واحد للكمبيوتر والأندرويد، بنسخ أصلية لويندوز وماك وأوبونتو وأندرويد، ومعاه التوقيع المشفّر بالفلاشة عن بُعد.',
        ),
        better(
          'lock',
          'مزامنة موحّدة بين الإضافة والبوابة',
          'بنتابع الفلاشة ومنافذ USB لحظة بلحظة على الكمبيوتر والأندرويد، من غير ما نبعت الرقم السري أو أي بيانات حساسة.',
        ),
      ],
    },
  ],
  [
    '0.1.10',
    {
      date: '6 ديسمبر 2026',
      items: [
        fresh(
          'layers',
          'أوبونتو وويندوز وماك وكل منافذ USB',
          'بنتعرّف على نظامك لوحدنا، والفلاشة بتتقري أول ما تركّبها.',
        ),
        better(
          'lock',
          'مزامنة واسترجاع تلقائي بالتشفير',
          'فواتيرك وإعداداتك وبيانات الدخول التلقائي المشفّرة بترجع أول ما تسجّل دخول، والتحديث مبيلمسش مفاتيح التشفير.',
        ),
        better(
          'refresh',
          'شيت نموذج 10 بيتظبط لوحده',
          'العناوين الناقصة بتكمل وفواتير المشتريات بتتصنّف، عشان شيت ساب ميترفضش.',
        ),
      ],
    },
  ],
  [
    '0.1.9',
    {
      date: '6 ديسمبر 2026',
      items: [
        fresh(
          'layers',
          'دعم كامل لويندوز 10 و11',
          'مفيش تعريفات فلاشة تنزّلها، والفلاشة بتتقري أول ما تركّبها من غير ما تعيد تحميل الصفحة.',
        ),
        fresh(
          'lock',
          'دخول تلقائي مشفّر لبوابة ساب',
          'كارت لوحده بيحفظ بيانات دخول بوابة ساب على جهازك بتشفير AES-256-GCM، جنب بيانات بوابة الفاتورة الإلكترونية.',
        ),
      ],
    },
  ],
]);

/** For a version that has no notes of its own. */
const OTHER: Release = {
  items: [
    fresh('list', 'صفحة ترحيب تتابع التجهيز', 'الخطوات الأربعة بتتعلّم لوحدها، وتقدر ترجع لها من «كيف يعمل».'),
  ],
};

/**
 * One to four parts, the first of up to 4 digits and the others of up to 5. So 0.1.12 passes,
 * while 12345 and 1.2.3.4.5 don't. The anchors make the whole text count, not just a piece of it.
 */
const VERSION = /^\d{1,4}(\.\d{1,5}){0,3}$/;

/** The notes of a version, without those whose flag is not set. */
export function releaseFor(version: string, flags: Record<string, unknown> = {}) {
  // The common notes stand in only when the version has no entry at all. The default turns a
  // missing date into an empty text, as for version 2.0.
  const { date = '', items } = RELEASES.get(version) ?? OTHER;
  // Only the value true sets a flag; a 1 leaves the item hidden. If this removes every item, the
  // list stays empty and the common notes don't step in.
  return { version, date, items: items.filter(({ needs }) => !needs || flags[needs] === true) };
}

/**
 * Adds or replaces the notes of a version for as long as the module lives. Input that doesn't fit
 * is ignored without an error, so a caller can't tell from the call whether it was taken.
 */
export function registerRelease(version: string, release: Release): void {
  // The run-time checks matter for callers that get around the types. They stop at items being an
  // array; its entries are taken as they come.
  if (VERSION.test(version) && isFields(release) && Array.isArray(release.items)) {
    // Replaces the earlier notes whole, without merging. A new version goes to the end of the map,
    // so the order of the written entries says nothing about registered ones.
    RELEASES.set(version, release);
  }
}

/** The version that the page's query asks about; empty without one. */
export function parseWhatsNew(search: string): string {
  // The leading ? or & keeps a longer name such as notwhatsnew from matching, and the value ends
  // at the next & or #. Without a match the empty array lets the default give an empty value,
  // which the pattern then rejects.
  const [, value = ''] = /[?&]whatsnew=([^&#]*)/.exec(search) ?? [];
  // decodeURIComponent throws on a broken escape such as %E0%A4; a query like that counts as
  // asking about no version.
  try {
    // Decoding comes before the test, so 0%2E1 is judged as 0.1 and accepted.
    const version = decodeURIComponent(value);
    return VERSION.test(version) ? version : '';
  } catch {
    return '';
  }
}
