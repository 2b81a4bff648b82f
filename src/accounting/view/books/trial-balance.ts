import { cardHead } from '../../../shared/view/card';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { TrialBalanceFigures } from '../../figures/trial-balance';
import { withKeys } from '../parts/keys';
import { figure } from '../parts/money';
import { openTax } from '../parts/open-tax';
import { table } from '../parts/table';
import type { Work } from '../work';

type Account = TrialBalanceFigures['accounts'][number];

export function trialBalance(work: Work) {
  return () => work.paintWith('trialBalance', work.periods.period, card);
}

function card(figures: TrialBalanceFigures): TemplateResult {
  const { label, balanced, accounts, openTax: open, fromYm: from, toYm: to } = figures;
  const effect = 'محسوبة هنا بإجماليها شاملاً الضريبة.';
  return html`${openTax({ open, effect, from, to })}<section id="acc-bsub-trial" class="card">
    ${cardHead({
      title: html`<span id="acc-tb-period-note">ميزان المراجعة التلقائي (قيد مزدوج) للفترة: ${withKeys(label)}</span>`,
      state: html`<span id="acc-tb-balance-pill">${
        balanced ? pill('متوازن 100% (مدين = دائن) ✓', 'ok') : pill('يوجد فرق توازن', 'bad')
      }</span>`,
    })}
    <div id="acc-tb-table">${
      accounts.length
        ? accountTable(figures)
        : html`<p class="cx-hint">لا توجد قيود مالية في الفترة المختارة بعد.</p>`
    }</div>
  </section>`;
}

function accountTable({ accounts, totalDebit, totalCredit, balanced }: TrialBalanceFigures): TemplateResult {
  return table<Account>({
    shape: 'acc-cards acc-trial',
    entries: accounts,
    keyOf: ({ code }) => code,
    columns: [
      { title: 'كود الحساب', cell: 'code', value: ({ code }) => ltr(code) },
      { title: 'اسم الحساب', cell: 'own', value: ({ name }) => name },
      { title: 'التصنيف', cell: 'kind', value: ({ typeLabel }) => typeLabel },
      { title: 'مدين (ج.م)', cell: 'amount', value: ({ debit }) => figure(debit) },
      { title: 'دائن (ج.م)', cell: 'amount', value: ({ credit }) => figure(credit) },
      { title: 'صافي الرصيد', cell: 'amount sum', value: netOf },
    ],
    foot: html`<tr class="acc-total-row">
      <td class="code"></td>
      <td class="own">الإجمالي العام</td>
      <td class="kind">${balanced ? 'متوازن ✓' : 'فرق'}</td>
      <td class="amount" data-label="مدين (ج.م)">${figure(totalDebit)}</td>
      <td class="amount" data-label="دائن (ج.م)">${figure(totalCredit)}</td>
      <td class="amount sum">${figure(0)}</td>
    </tr>`,
  });
}

/** Without its sign: the side says it. */
function netOf({ balance }: Account) {
  if (Math.abs(balance) < 0.01) return figure(0);
  return balance > 0
    ? html`${figure(balance)} <span class="acc-badge acc-badge-purch">مدين</span>`
    : html`${figure(-balance)} <span class="acc-badge acc-badge-sale">دائن</span>`;
}
