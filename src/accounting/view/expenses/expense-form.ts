import type { WithholdingRate } from '../../../documents/withholding';
import type { ExpenseRecord } from '../../../tax-engine/expenses/expense-definition';
import { utcDate } from '../../../tax-engine/periods';
import { entriesOf } from '../../entries';
import { amount, day, idNumber, oneOf, text } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import type { Work } from '../work';

const CATEGORIES = {
  rent: 'إيجار مقر / مكتب',
  utilities: 'كهرباء / مياه / إنترنت / اتصالات',
  services: 'خدمات ومهن حرة واستشارات',
  supplies: 'مستلزمات ومشتريات تشغيلية',
  other: 'اشتراكات / تأمينات / مصروفات إدارية',
};

const FREQUENCIES = {
  once: 'مرة واحدة (عادي / طارئ)',
  monthly: 'شهري (إيجار / مرافق / اشتراكات)',
  quarterly: 'ربع سنوي (كل 3 شهور)',
  semiannual: 'نصف سنوي (كل 6 شهور)',
  annual: 'سنوي (تأمين / سجل / سيرفر)',
  weekly: 'أسبوعي',
};

const ENDS = { ongoing: 'مستمر (مفتوح المدة)', endDate: 'تاريخ انتهاء محدد', occurrences: 'عدد دفعات محدد' };

const RECOGNITION = {
  cash: 'الأساس النقدي (في شهر الدفع)',
  accrual: 'مبدأ الاستحقاق (توزيع السنوي/الربعي شهرياً كمقدم)',
};

const WITHHOLDING: Record<0 | WithholdingRate, string> = {
  0: 'بدون خصم (0%)',
  1: '1% توريدات / مقاولات',
  3: '3% خدمات',
  5: '5% مهن حرة / إيجار',
};

const PAYMENTS = 12;

/** Adds an expense or a contract. Its end is asked for only when it has one. */
export const expenseForm = (work: Work) =>
  entryForm({
    id: 'acc-exp-form',
    toggle: { id: 'acc-exp-toggle-btn', text: '+ إضافة مصروف / عقد دوري', isPrimary: true },
    cancelId: 'acc-exp-cancel-btn',
    saveText: 'حفظ المصروف / العقد',
    hint: 'سجّل هنا المصروفات اللي مالهاش فاتورة إلكترونية بس: اللي ليه فاتورة محسوب منها لوحده.',
    repaint: work.repaint,
    fields: {
      category: oneOf('acc-exp-cat', 'التصنيف', CATEGORIES),
      description: text('acc-exp-desc', 'الوصف / اسم المؤجر أو المورد *', {
        isRequired: true,
        isWide: true,
        placeholder: 'مثال: إيجار مقر الشركة (عقد 3 سنوات)',
      }),
      amount: amount('acc-exp-amount', 'المبلغ لكل دفعة (ج.م) *', { isRequired: true, step: 0.01 }),
      frequency: oneOf('acc-exp-freq', 'نوع التكرار', FREQUENCIES),
      startDate: day('acc-exp-date', 'تاريخ البداية (ماضي أو حاضر أو مستقبل) *', { isToday: true }),
      endMode: oneOf('acc-exp-end-mode', 'نهاية المدة', ENDS),
      endDate: day('acc-exp-enddate', 'تاريخ انتهاء العقد', {
        isRequired: true,
        wrapId: 'acc-exp-enddate-wrap',
      }),
      occurrences: amount('acc-exp-occ', 'عدد الدفعات', {
        step: 1,
        most: 240,
        first: PAYMENTS,
        wrapId: 'acc-exp-occ-wrap',
      }),
      annualEscalationPct: amount('acc-exp-esc', 'زيادة سنوية مركبة % (مثل 10% للإيجار)', {
        step: 0.5,
        most: 100,
        first: 0,
      }),
      recognitionMode: oneOf('acc-exp-recog', 'طريقة الاحتساب المحاسبي', RECOGNITION, { isWide: true }),
      whtRate: oneOf('acc-exp-wht', 'نسبة الخصم (نموذج 41)', WITHHOLDING),
      supplierRin: idNumber('acc-exp-rin', 'الرقم الضريبي للمورد / المؤجر', {
        digits: 9,
        placeholder: '9 أرقام',
      }),
      supplierName: text('acc-exp-supp', 'اسم المورد لنموذج 41 (اختياري)', {
        isWide: true,
        placeholder: 'اختياري',
      }),
    },
    async save(typed) {
      const startDate = typed.startDate || utcDate();
      if (typed.endMode === 'endDate' && typed.endDate < startDate)
        return 'تاريخ انتهاء العقد قبل تاريخ بدايته.';
      const expense = {
        ...typed,
        id: `exp-${Date.now()}`,
        date: startDate,
        startDate,
        occurrences: typed.occurrences || PAYMENTS,
        whtRate: Number(typed.whtRate),
        overrides: {},
      } as ExpenseRecord;
      return work.change('expenses', (stored) => [expense, ...entriesOf(stored)], 'إضافة مصروف/عقد دوري');
    },
  });
