import { html } from '../../../shared/view/render';
import { choice } from '../parts/choice';
import { intro } from '../parts/intro';
import { type CreateTab, WAITING } from '../work';
import { assets } from './assets';
import { forecast } from './forecast';
import { recurring } from './recurring';
import './expenses.css';

const PARTS = {
  recurring: 'المصروفات والعقود',
  forecast: 'توقعات المستقبل',
  assets: 'الأصول والإهلاك',
};

/** What the company spends beside its invoices, and what it owns. */
export const expenses: CreateTab = (work) => {
  const parts = { recurring: recurring(work), forecast: forecast(work), assets: assets(work) };
  return () => {
    const chosen = work.sub as keyof typeof parts;
    const part = parts[chosen]();
    if (part === WAITING) return WAITING;
    return html`
      ${intro(
        'المصروفات الدورية والعقود والالتزامات المستقبلية والأصول الثابتة',
        'يدعم المصروفات العادية والشهرية والربع/نصف سنوية والسنوية للماضي والحاضر والمستقبل + زيادة سنوية مركبة + إهلاك قانون 91/2005',
        choice({
          ...{ id: 'acc-exp-subtabs', label: 'أقسام الصفحة', data: 'esub', options: PARTS, chosen },
          choose: (key) => work.openTab('expenses', key),
        }),
      )}
      ${part}`;
  };
};
