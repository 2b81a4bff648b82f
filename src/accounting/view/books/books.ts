import { html } from '../../../shared/view/render';
import { choice } from '../parts/choice';
import { exportButton } from '../parts/export-button';
import { intro } from '../parts/intro';
import { type CreateTab, WAITING } from '../work';
import { parties } from './parties';
import { trialBalance } from './trial-balance';
import './books.css';

const SUBS = { parties: 'العملاء والموردين', trial: 'ميزان المراجعة الآلي' };

/** Who owes what, and the trial balance that all of the books come to. */
export const books: CreateTab = (work) => {
  const paint = { parties: parties(work), trial: trialBalance(work) };
  const head = () =>
    intro(
      'الدفاتر المحاسبية: كشوف العملاء والموردين وميزان المراجعة الآلي',
      'قيود يومية آلية بالقيد المزدوج، متوازنة 100% + تتبع التحصيلات والمدفوعات والأرصدة المفتوحة',
      html`${choice({
        ...{ id: 'acc-books-subtabs', label: 'أقسام الدفاتر', data: 'bsub', options: SUBS },
        chosen: work.sub,
        choose: (sub) => work.openTab('books', sub),
      })}${exportButton({
        ...{ id: 'acc-tb-export-xlsx', text: 'تصدير ميزان المراجعة', kind: '.xlsx' },
        file: () => work.books.ask('trialBalanceFile', work.periods.period),
      })}`,
    );
  return () => {
    const panel = paint[work.sub as keyof typeof SUBS]();
    return panel === WAITING ? panel : html`${head()}${panel}`;
  };
};
