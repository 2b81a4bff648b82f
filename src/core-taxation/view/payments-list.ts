/*
 * Shows the money side of the position: three key figures, a summary by account and year, the
 * dated cash receipts and the current balances. The chosen year narrows the figures, the summary
 * and the receipts, while balances and open claims are current and ignore it. Throughout, a value
 * that the portal did not give is worded differently from a real zero or an empty list, through
 * known, hint and amountOf. The account filter is shared state in filters; the year goes through
 * work.choosePeriod.
 */
import { figures } from '../../accounting/view/parts/figures';
import { figure, money } from '../../accounting/view/parts/money';
import { party, table } from '../../accounting/view/parts/table';
import type { Work } from '../../accounting/view/work';
import { choicesOf } from '../../shared/choice';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { selectInput } from '../../shared/view/typed-field';
import { compareText } from '../../tax-engine/reading';
import {
  type SapAccountYear,
  type SapContractAccount,
  type SapInvoiceRow,
  sumOf,
} from '../position/accounts';
import type { Read } from '../position/collections';
import { doubtAbout } from '../position/doubts';
import type { SapSnapshot } from '../position/snapshot';
import { isUnknown } from '../position/stale-parts';
import type { SapSummary } from '../position/summary';
import { filters } from './filters';
import type { Position } from './position-of';

/**
 * Caps the rows painted, not the count: with 300 matches the table shows 120 and the line below it
 * says 120 of 300.
 */
const MOST_PAYMENTS = 120;
const ACCOUNT = 'حساب ضريبي';
const NOT_READ = 'لم تُقرأ';
const NO_ANSWER = 'لم ترد البوابة بهذا البيان — أعد التحديث';

/** What was paid, what is owed, and how the accounts stand. */
export function paymentsList(work: Work, { snapshot, year }: Position): TemplateResult {
  // Years are compared as text, so the chosen year and the row's year have to be written alike.
  const accountYears = snapshot.paymentLedger.byAccountYear.filter(
    (row) => year === 'all' || row.year === year,
  );
  return html`<div id="acc-sap-sub-payments">
    ${figuresOf(snapshot, year)}
    <section class="acc-sap-part">
      <h3 class="acc-sub">ملخص السداد النقدي الفعلي حسب الوعاء والسنة</h3>
      <div id="acc-sap-payments-ledger">${
        accountYears.length > 0
          ? accountYearTable(accountYears)
          : hint(snapshot, 'Invoices', 'لا توجد حركات مالية مسجلة في كشف ساب حتى الآن.')
      }</div>
    </section>
    <section class="acc-sap-part">
      <h3 class="acc-sub">كشف الدفعات النقدية المؤرخة (إيصالات السداد المسجلة على ساب)</h3>
      ${cashPayments(work, snapshot, year)}
    </section>
    <section class="acc-sap-part">
      <h3 class="acc-sub">أرصدة الحسابات الضريبية الحالية على ساب</h3>
      <div id="acc-sap-balances-table">${
        snapshot.contractAccounts.length > 0
          ? balanceTable(snapshot.contractAccounts)
          : hint(snapshot, 'ContractAccounts', 'لا توجد حسابات أرصدة مسجلة.')
      }</div>
    </section>
  </div>`;
}

function figuresOf(snapshot: SapSnapshot, year: string): TemplateResult {
  const { currentBalance, openClaimsAmount } = snapshot.summary;
  const { actualPayments, totalCashPaidAllTime } = snapshot.paymentLedger;
  const isAll = year === 'all';
  const paid = isAll ? actualPayments : actualPayments.filter((payment) => payment.year === year);
  // For all years the ledger's own total is used; for one year it is summed from the filtered
  // receipts. Two receipts of 300 and 200 in the chosen year give 500 and a count of 2.
  const paidTotal = isAll ? totalCashPaidAllTime : sumOf(paid, ({ absAmount }) => absAmount);
  // Any doubt about the snapshot makes this false, and the notes then speak of the last reading
  // instead of confirming with a tick that nothing is open.
  const isCertain = doubtAbout(snapshot, new Date()) === null;
  // Makes the paid total unknown outright. Open claims become unknown only if their amount is 0 as
  // well, so an amount above 0 is still shown when the invoices were not read.
  const noInvoices = isUnknown(snapshot, 'Invoices');
  return figures('acc-sap-pay-kpis', [
    {
      label: isAll ? 'إجمالي السداد النقدي الفعلي (ساب)' : `السداد النقدي الفعلي لسنة ${year}`,
      ...known(
        noInvoices,
        paidTotal,
        `إيصالات السداد المسجلة ${isAll ? 'عبر كل السنوات' : `في ${year}`}: ${paid.length}`,
      ),
    },
    {
      label: 'الرصيد الصافي الحالي على ساب',
      ...known(
        isUnknown(snapshot, 'ContractAccounts') || snapshot.contractAccounts.some(isBare),
        currentBalance,
        balanceNote(currentBalance, isCertain),
        currentBalance > 0,
      ),
    },
    {
      label: 'المطالبات المفتوحة للسداد',
      ...known(
        noInvoices && openClaimsAmount === 0,
        openClaimsAmount,
        claimsNote(snapshot.summary, isCertain),
        openClaimsAmount > 0,
      ),
    },
  ]);
}

function balanceNote(balance: number, isCertain: boolean): string {
  // The sign tells who owes: -250 is a credit in the taxpayer's favour, 250 an open debit.
  // Certainty matters only at exactly 0.
  if (balance !== 0) return balance < 0 ? 'رصيد دائن لصالحك لدى المصلحة' : 'رصيد مدين مفتوح';
  return isCertain ? 'الحساب مسوّى بالكامل ✓' : 'بلا رصيد مفتوح في آخر قراءة';
}

function claimsNote({ openClaimsCount, openClaimsAmount }: SapSummary, isCertain: boolean): string {
  // The count comes first. An amount above 0 with a count of 0 means that a debit is known but not
  // the claims behind it, which has a note of its own.
  if (openClaimsCount > 0) return `مطالبات تحتاج إلى سداد: ${openClaimsCount}`;
  if (openClaimsAmount > 0) return 'رصيد مدين لم تذكر ساب مطالباته';
  return isCertain ? 'لا توجد مطالبات مفتوحة ✓' : 'لم تظهر مطالبات في آخر قراءة';
}

/** What the portal never gave is not 0. */
function known(isMissing: boolean, amount: number, note: string, isOwed = false) {
  // Missing wins over the amount and over isOwed, so a leftover 0 is neither shown as money nor
  // marked as owed.
  if (isMissing) return { value: NOT_READ, note: NO_ANSWER };
  return { value: money(amount), note, state: isOwed ? 'is-neg' : '' };
}

/**
 * An empty list has two meanings: the part was not read, or it was read and held nothing. The read
 * named here decides which text appears.
 */
function hint(snapshot: SapSnapshot, read: Read, nothingThere: string): TemplateResult {
  return html`<p class="cx-hint">${isUnknown(snapshot, read) ? NO_ANSWER : nothingThere}</p>`;
}

function accountYearTable(rows: readonly SapAccountYear[]): TemplateResult {
  return table<SapAccountYear>({
    entries: rows,
    // An account comes back in each year and a year in each account, so only the two together tell
    // the rows apart.
    keyOf: ({ year, contractAccountDesc }) => `${year}|${contractAccountDesc}`,
    columns: [
      { title: 'السنة', cell: 'date', value: ({ year }) => year },
      {
        title: 'الوعاء الضريبي',
        cell: 'name',
        value: ({ contractAccountDesc }) => party(contractAccountDesc),
      },
      { title: 'إجمالي المطالبات', cell: 'amount', value: ({ charged }) => figure(charged) },
      { title: 'السداد النقدي الفعلي', cell: 'amount sum', value: ({ cashPaid }) => figure(cashPaid) },
      {
        title: 'تسوية أرصدة دائنة',
        cell: 'amount',
        // A dash stands for no offset, so that the rows with a credit settled in them stand out.
        value: ({ creditOffset }) => (creditOffset > 0 ? figure(creditOffset) : '—'),
      },
      { title: 'المتبقي', cell: 'amount', value: ({ remaining }) => figure(remaining) },
      { title: 'عدد الدفعات', cell: 'count', value: ({ paymentsCount }) => paymentsCount },
    ],
  });
}

function balanceTable(accounts: readonly SapContractAccount[]): TemplateResult {
  return table<SapContractAccount>({
    entries: accounts,
    keyOf: ({ contractAccountId }) => contractAccountId,
    columns: [
      {
        title: 'الحساب الضريبي',
        cell: 'name',
        // Falls back from the description to the account's number and then to a general label, so
        // the cell is not left blank.
        value: ({ description, contractAccountId }) => party(description || contractAccountId || ACCOUNT),
      },
      {
        title: 'الرصيد الحالي',
        cell: 'amount sum',
        value: (account) => amountOf(account, 'currentBalance'),
      },
      { title: 'مدين مفتوح', cell: 'amount', value: (account) => amountOf(account, 'openDebits') },
      { title: 'دائن مفتوح', cell: 'amount', value: (account) => amountOf(account, 'openCredits') },
      { title: 'مستحق للتحصيل', cell: 'amount', value: (account) => amountOf(account, 'openCollectable') },
    ],
  });
}

function isBare({ isBalanceUnknown }: SapContractAccount): boolean {
  // Only an explicit true counts as unknown; an absent flag means that the balances can be shown.
  return isBalanceUnknown === true;
}

function amountOf(
  account: SapContractAccount,
  name: 'currentBalance' | 'openDebits' | 'openCredits' | 'openCollectable',
) {
  // All four amounts of an account are withheld together, since one flag covers its whole balance.
  return isBare(account) ? NOT_READ : money(account[name]);
}

/**
 * The same text serves as the filter's choice and as the value matched against it, so both must
 * come from here. A row with neither a description nor a group falls under "other".
 */
function accountOf({ contractAccountDesc, group }: SapInvoiceRow): string {
  return contractAccountDesc || group || 'other';
}

function cashPayments(work: Work, snapshot: SapSnapshot, year: string): TemplateResult {
  const payments = snapshot.paymentLedger.actualPayments;
  // Choices are taken from all payments, not from the filtered ones, so picking one account does
  // not make the others vanish from the list.
  const accounts = [...new Set(payments.map(accountOf))];
  // Distinct years, without empty ones. The swapped arguments reverse the order of compareText,
  // which puts later years first.
  const years = [...new Set(payments.map((payment) => payment.year))]
    .filter(Boolean)
    .sort((a, b) => compareText(b, a));
  // The stored filter may name an account that this company lacks. It then counts as "all" here,
  // while the stored value is left alone and applies again where that account exists.
  const account = accounts.includes(filters.account) ? filters.account : 'all';
  // A year without payments shows them all.
  const shownYear = years.includes(year) ? year : 'all';
  // Both conditions must hold, and filtering keeps the ledger's order, so the cut to the first
  // rows depends on how the ledger is sorted.
  const shown = payments.filter(
    (payment) =>
      (account === 'all' || accountOf(payment) === account) &&
      (shownYear === 'all' || payment.year === shownYear),
  );
  return html`<div class="acc-bar">
      ${filter(
        'acc-sap-pay-group-filter',
        'الوعاء الضريبي',
        'كل الأوعية الضريبية',
        accounts,
        account,
        (value) => {
          filters.account = value;
          work.repaint();
        },
      )}
      ${filter('acc-sap-pay-year-filter', 'السنة', 'كل السنوات', years, shownYear, (value) =>
        work.choosePeriod(`sapyear:${value}`),
      )}
    </div>
    <div id="acc-sap-cash-history">${
      shown.length > 0
        ? paymentTable(shown.slice(0, MOST_PAYMENTS))
        : hint(snapshot, 'Invoices', 'لا توجد دفعات نقدية مطابقة للتصفية المختارة.')
    }${
      shown.length > MOST_PAYMENTS
        ? html`<p class="cx-hint">تظهر أحدث الدفعات: ${MOST_PAYMENTS} من ${shown.length}. اختر سنة أو وعاءً لعرض الباقي.</p>`
        : nothing
    }</div>`;
}

function filter(
  id: string,
  label: string,
  all: string,
  values: readonly string[],
  chosen: string,
  choose: (value: string) => void,
): TemplateResult {
  // "all" comes first with its own label; each other value is its own label, so what is shown is
  // also what choose receives.
  const choices = choicesOf([['all', all], ...values.map((value) => [value, value] as const)]);
  return selectInput(id, choices, chosen, choose, label);
}

function paymentTable(payments: readonly SapInvoiceRow[]): TemplateResult {
  return table<SapInvoiceRow>({
    entries: payments,
    // The row object itself is the key, since the document number can be empty and so cannot tell
    // the rows apart.
    keyOf: (payment) => payment,
    columns: [
      { title: 'تاريخ السداد', cell: 'date', value: ({ invoiceDate }) => ltr(invoiceDate || '—') },
      {
        title: 'الوعاء الضريبي',
        cell: 'name',
        value: ({ contractAccountDesc }) => party(contractAccountDesc || ACCOUNT),
      },
      { title: 'المبلغ المسدّد نقداً (ج.م)', cell: 'amount sum', value: ({ absAmount }) => figure(absAmount) },
      { title: 'رقم المستند في ساب', cell: 'id', value: ({ invoiceId }) => ltr(invoiceId || '—') },
    ],
  });
}
