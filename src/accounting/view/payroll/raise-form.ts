import { moneyText } from '../../../shared/money-text';
import { html } from '../../../shared/view/render';
import { nextRaise } from '../../../tax-engine/payroll';
import { entriesOf } from '../../entries';
import { amount, month, oneOf } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import type { Work } from '../work';

/** Pays an employee more, or less, from a month on; what he was paid before stays in its own entry. */
export const raiseForm = (work: Work) =>
  entryForm({
    id: 'acc-raise-form',
    toggle: { id: 'acc-raise-toggle-btn', text: 'زيادة مرتب' },
    cancelId: 'acc-raise-cancel-btn',
    saveText: 'حفظ الزيادة',
    repaint: work.repaint,
    fields: {
      id: oneOf('acc-raise-emp', 'الموظف', () => options(work), { isWide: true }),
      grossMonthly: amount('acc-raise-salary', 'الراتب الشهري الجديد (ج.م)', {
        isRequired: true,
        step: 0.01,
      }),
      firstMonth: month('acc-raise-from', 'أول شهر بالراتب الجديد', { isRequired: true }),
      insurableWage: amount('acc-raise-ins', 'أجر الاشتراك التأميني الجديد', {
        step: 0.01,
        placeholder: 'تلقائي من الراتب',
      }),
    },
    async save({ id, grossMonthly, firstMonth, insurableWage }) {
      const earlier = work.books.records.employees.find((entry) => entry.id === id);
      if (!earlier) return 'اختر الموظف من القائمة.';
      if (firstMonth <= (earlier.firstMonth ?? '')) return 'الزيادة لازم تبدأ بعد أول شهر بالراتب الحالي.';
      if (earlier.lastMonth && firstMonth > earlier.lastMonth) return 'الموظف ساب الشغل قبل الشهر ده.';
      const { insurableWage: _, ...person } = earlier;
      const raise = {
        ...{ ...person, id: `emp-${Date.now()}`, raiseOf: earlier.raiseOf || id, grossMonthly, firstMonth },
        ...(insurableWage > 0 && { insurableWage }),
      };
      return work.change(
        'employees',
        (stored) => entriesOf(stored).flatMap((entry) => (entry.id === id ? [entry, raise] : [entry])),
        'زيادة مرتب موظف',
      );
    },
  });

/** Each person once, as he is paid last. */
function options(work: Work) {
  const { employees } = work.books.records;
  return employees
    .filter((employee) => !nextRaise(employee, employees))
    .map(
      ({ id, name, grossMonthly }) =>
        html`<option value=${id}>\u2068${name}\u2069 · \u2066${moneyText(grossMonthly)}\u2069</option>`,
    );
}
