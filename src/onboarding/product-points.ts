/*
 * Supplies the wording of two lists on the welcome page: a fixed one of what the product can do,
 * and one of what stays on the device. The second is built on request, because its PIN entry
 * depends on the operating system's labels and on whether a PIN is saved. Both give a wide and a
 * phone text for an entry.
 */
import type { OsLabels } from './os-labels';

/** What the owner can do once everything is set up; `d` stands on wide windows, `m` on phones. */
export const CAPS = [
  {
    id: 'batch',
    icon: 'layers',
    title: 'توقيع دفعة برقم سري واحد',
    d: 'اختار الفواتير واكتب الرقم السري مرة واحدة للدفعة كلها.',
    m: 'الرقم السري مرة واحدة للدفعة كلها.',
  },
  {
    id: 'rules',
    icon: 'bolt',
    title: 'قواعد الاعتماد التلقائي',
    d: 'الفواتير الجديدة من الأنظمة اللي تختارها بتتعتمد وتتوقّع لوحدها بعد أول توقيع.',
    m: 'فواتير الأنظمة اللي تختارها بتتوقّع لوحدها.',
  },
  {
    id: 'queue',
    icon: 'refresh',
    title: 'الطابور يتحدّث تلقائيًا',
    d: 'الفواتير الجديدة من نظامك بتوصل الطابور كل شوية.',
    m: 'بيجيب الفواتير الجديدة من نظامك.',
  },
  {
    id: 'codes',
    icon: 'tag',
    title: 'أكواد الأصناف',
    d: 'اربط أصنافك بأكواد EGS أو GS1 مرة واحدة، وتتملا لوحدها في كل فاتورة.',
    m: 'كود EGS أو GS1 مرة واحدة لكل صنف.',
  },
  {
    id: 'erp',
    icon: 'plug',
    title: 'ربط ERP وإكسل',
    d: 'أودو وووكومرس ورفع ملف إكسل، والفواتير تدخل الطابور لوحدها.',
    m: 'أودو وووكومرس وملفات إكسل.',
  },
  {
    id: 'receipts',
    icon: 'invoice',
    title: 'الإيصالات الإلكترونية',
    d: 'إرسال الإيصالات للبوابة دفعة واحدة.',
    m: 'إرسال الإيصالات للبوابة دفعة واحدة.',
  },
] as const;

/** What stays on the owner's device. */
export function trustItems({ pinD, pinM, pinSaved }: OsLabels, isPinSaved: boolean) {
  // Only the first entry varies. With a saved PIN both widths get pinSaved; without one they get
  // pinD and pinM. The const assertion keeps the icon names as literal types instead of plain
  // strings.
  return [
    {
      icon: 'lock',
      title: 'الرقم السري',
      d: isPinSaved ? pinSaved : pinD,
      m: isPinSaved ? pinSaved : pinM,
    },
    {
      icon: 'key',
      title: 'المفتاح الخاص',
      d: 'مبيخرجش من الفلاشة أصلًا.',
      m: 'مبيخرجش من الفلاشة أصلًا. التوقيع بيحصل جوّاها.',
    },
    {
      icon: 'send',
      title: 'التوقيع',
      d: 'بيروح من جهازك للبوابة على طول.',
      m: 'بيروح من جهازك لبوابة الفاتورة الإلكترونية على طول.',
    },
  ] as const;
}
