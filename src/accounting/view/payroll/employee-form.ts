import type { InsuranceTerms } from '../../../tax-engine/social-insurance';
import { entriesOf } from '../../entries';
import { amount, idNumber, month, text, tick } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import type { Work } from '../work';
import { wageLimits } from './insurance-texts';

export const employeeForm = (work: Work, terms: () => InsuranceTerms) =>
  entryForm({
    id: 'acc-emp-form',
    toggle: { id: 'acc-emp-toggle-btn', text: '+ إضافة موظف', isPrimary: true },
    cancelId: 'acc-emp-cancel-btn',
    saveText: 'حفظ الموظف',
    repaint: work.repaint,
    fields: {
      name: text('acc-emp-name', 'اسم الموظف', {
        isRequired: true,
        isWide: true,
        placeholder: 'الاسم بالكامل',
      }),
      nationalId: idNumber('acc-emp-nid', 'الرقم القومي (14 رقم)', { digits: 14, placeholder: '2900101...' }),
      grossMonthly: amount('acc-emp-salary', 'الراتب الشهري الشامل (ج.م)', {
        isRequired: true,
        step: 0.01,
        placeholder: '12000',
      }),
      insuranceNo: idNumber('acc-emp-insno', 'الرقم التأميني (اختياري)', { placeholder: 'اختياري' }),
      insurableWage: amount('acc-emp-ins', () => `أجر الاشتراك التأميني (${wageLimits(terms())})`, {
        step: 0.01,
        placeholder: 'تلقائي من الراتب',
      }),
      firstMonth: month('acc-emp-from', 'أول شهر عمل (فارغ = منذ البداية)'),
      insured: tick('acc-emp-insured', 'مؤمّن عليه اجتماعياً (استمارة 1)', { isTicked: true }),
    },
    async save({ insurableWage, ...typed }) {
      const employee = { id: `emp-${Date.now()}`, ...typed, ...(insurableWage > 0 ? { insurableWage } : {}) };
      return work.change('employees', (stored) => [...entriesOf(stored), employee], 'إضافة موظف');
    },
  });
