import { type Figures, periods, TaxAccount } from './tax-account';

/**
 * A company three years old before the present one: VAT by the month in its first two years and by the
 * quarter since, Form 41 by the quarter, employees in the first year only. Everything that is over was filed.
 */
export function companyOfThreeYears(today = new Date()): TaxAccount {
  const present = today.getUTCFullYear();
  const [first, second, third] = [present - 3, present - 2, present - 1];
  const quarter = Math.floor(today.getUTCMonth() / 3);
  const lastQuarter = quarter === 0 ? `${third}-Q4` : `${present}-Q${quarter}`;
  const company = new TaxAccount();
  company.registrations = [
    { id: 'CO1', tax: 'الضريبة على القيمة المضافة', from: `01.01.${first}` },
    { id: 'CO2', tax: 'الخصم والتحصيل تحت حساب الضريبة', from: `01.01.${first}` },
    { id: 'CO3', tax: 'ضريبة المرتبات', from: `01.01.${first}`, until: `31.12.${first}` },
    { id: 'CO4', tax: 'ضريبة الدخل على الأشخاص الاعتبارية', from: `01.01.${first}` },
  ];
  fileVat(company, [...periods(`${first}-01`, `${second}-12`), ...periods(`${third}-Q1`, lastQuarter)]);
  for (const [index, period] of periods(`${first}-Q1`, lastQuarter).entries())
    company.file('WH03', period, { base: 4_000_000 + index * 12_345, tax: 40_000 + index * 123 });
  for (const period of periods(`${first}-01`, `${first}-12`))
    company.file('PYM1', period, { base: 2_500_000, tax: 181_250 });
  company.file('PYA6', String(first), { base: 30_000_000, tax: 2_175_000 });
  for (const [index, year] of [first, second, third].entries())
    company.file('CTF6', String(year), {
      base: 310_000_000 + index * 25_000_050,
      tax: 7_087_500 + index * 101,
    });

  company.letters = [
    { id: 'LET-1', title: 'إخطار بالفحص الضريبي', date: `${third}-05-11` },
    { id: 'LET-2', title: 'خطاب مطابقة أرصدة', date: `${third}-09-02` },
  ];
  company.obligations = [{ id: '9001', type: 'ZR01', period: '#0001', due: `${present + 1}-12-31` }];
  return company;
}

/** Every fourth return ends with a credit, which the next one uses up. Each tax due was paid in cash. */
function fileVat(company: TaxAccount, all: readonly string[]): void {
  let credit = 0;
  for (const [index, period] of all.entries()) {
    const base = 10_000_000 + index * 333_333;
    const purchases = index % 4 === 3 ? base + 700_000 : Math.round(base * 0.6);
    const figures: Required<Figures> = {
      base,
      tax: Math.round(base * 0.14),
      purchases,
      inputTax: Math.round(purchases * 0.14),
      priorCredit: credit,
    };
    const { receivedAt } = company.file('VTF1', period, figures);
    const balance = vatBalance(figures);
    credit = Math.max(-balance, 0);
    const date = receivedAt!.slice(0, 10);
    const known = { account: 'VAT', date, due: date, remaining: 0 };
    if (balance > 0)
      company.movements.push(
        { ...known, id: `CH${index}`, amount: balance },
        { ...known, id: `PAY${index}`, amount: -balance },
      );
  }
}

export function vatBalance({ tax, inputTax = 0, priorCredit = 0 }: Figures): number {
  return tax - inputTax - priorCredit;
}
