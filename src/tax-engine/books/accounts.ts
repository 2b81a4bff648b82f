/*
 * Keeps running debit and credit sums for a fixed chart of accounts. Callers post a transaction as
 * two sets of amounts and read the result with the list once all is posted. Nothing here checks
 * that the two sets are equal, so that is up to the caller.
 */
import { r2 } from '../cents';

export interface TrialBalanceAccount {
  code: string;
  name: string;
  typeLabel: string;
  debit: number;
  credit: number;
  /** Debit less credit. */
  balance: number;
}

const CHART = [
  ['1101', 'النقدية والبنوك', 'أصول'],
  ['1201', 'العملاء (الذمم المدينة)', 'أصول'],
  ['1301', 'ضريبة القيمة المضافة مدخلات قابلة للخصم', 'أصول ضريبية'],
  ['1302', 'خصم تحت حساب الضريبة لصالحك (T4 مبيعات)', 'أصول ضريبية'],
  ['1501', 'الأصول الثابتة (بالتكلفة)', 'أصول ثابتة'],
  ['1509', 'مجمع إهلاك الأصول الثابتة', 'أصول ثابتة'],
  ['2101', 'الموردون (الذمم الدائنة)', 'التزامات'],
  ['2102', 'مصروفات مستحقة الدفع', 'التزامات'],
  ['2201', 'ضريبة القيمة المضافة مخرجات مستحقة', 'التزامات ضريبية'],
  ['2202', 'خصم تحت حساب الضريبة مستحق (نموذج 41)', 'التزامات ضريبية'],
  ['2203', 'كسب عمل وتأمينات مستحقة', 'التزامات ضريبية'],
  ['3101', 'رأس المال وتمويل الأصول', 'حقوق ملكية'],
  ['4101', 'إيرادات المبيعات', 'إيرادات'],
  ['4102', 'مردودات وإشعارات دائنة مبيعات', 'إيرادات'],
  ['5101', 'المشتريات وتكلفة النشاط', 'مصروفات'],
  ['5201', 'الإيجارات والمصروفات التشغيلية', 'مصروفات'],
  ['5301', 'المرتبات والأجور وحصة التأمينات', 'مصروفات'],
  ['5401', 'مصروف الإهلاك الضريبي (مادة 25/27)', 'مصروفات'],
] as const;

/**
 * Taken from the chart itself, so a new account needs just a new row there, and a misspelt code in
 * a literal posting fails to compile.
 */
export type AccountCode = (typeof CHART)[number][0];

/** What one transaction posts to each account, in pounds: debits above 0, credits below. */
export type Postings = Partial<Record<AccountCode, number>>;

export interface Accounts {
  post: (debits: Postings, credits: Postings) => void;
  /** The accounts with a movement, in the chart's order. */
  list: () => TrialBalanceAccount[];
}

/** A ledger of accounts. A negative amount goes to the other side; each addition is rounded. */
export function openAccounts(): Accounts {
  // Each call builds its own sums, so two trial balances do not mix. Every code of the chart gets
  // an entry, which is what the lookups below rely on.
  const sums = new Map<AccountCode, { debit: number; credit: number }>(
    CHART.map(([code]) => [code, { debit: 0, credit: 0 }]),
  );
  const add = (postings: Postings, side: 'debit' | 'credit') => {
    const otherSide = side === 'debit' ? 'credit' : 'debit';
    // Object keys are strings even when written as numbers, so a posting to 5201 finds the account
    // '5201'.
    for (const [code, amount] of Object.entries(postings) as [AccountCode, number][]) {
      const account = sums.get(code)!;
      // A debit of -5 adds 5 to the credit, which keeps both sums from falling below 0.
      const target = amount < 0 ? otherSide : side;
      account[target] = r2(account[target] + Math.abs(amount));
    }
  };
  return {
    post(debits, credits) {
      add(debits, 'debit');
      add(credits, 'credit');
    },
    list: () =>
      CHART.map(([code, name, typeLabel]) => {
        // An account whose debits and credits cancel out stays in the list with a balance of 0;
        // one with neither is dropped.
        const { debit, credit } = sums.get(code)!;
        return { code, name, typeLabel, debit, credit, balance: r2(debit - credit) };
      }).filter(({ debit, credit }) => debit !== 0 || credit !== 0),
  };
}
