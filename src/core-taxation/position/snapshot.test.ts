/*
 * Runs a made-up company's tax account through the fake portal reader and normalizeSapSnapshot,
 * then checks what the position calls open and what the verdict and cards say of it. Each test
 * changes the company or the portal's answers first and reads afterwards, because a position shows
 * only what was there when it was collected. The clock is passed in everywhere, so due dates and
 * the age of a reading don't depend on the day the tests run. Two mistakes are guarded against
 * throughout: asking for a return that isn't due, and calling a position well when something is
 * unknown.
 */
import { beforeEach, expect, test } from 'vitest';
import { collected } from '../../../tests/fakes/core-tax-reader';
import { PortalData } from '../../../tests/world/core-taxation/portal-data';
import {
  daysOf,
  type Movement,
  periods,
  type TaxAccount,
} from '../../../tests/world/core-taxation/tax-account';
import { companyOfThreeYears } from '../../../tests/world/core-taxation/three-years';
import { compareText } from '../../tax-engine/reading';
import { buildTaxCategoryCards } from './category-cards';
import type { SapRawCollections } from './collections';
import { normalizeSapSnapshot, positionOn, type SapSnapshot, withFiledInBooks } from './snapshot';
import { computeExecutiveStatus, type SapVerdict } from './verdict';

/**
 * On this day 2025-Q4 and the year 2025 are over but not yet due: their dates are 31 January and
 * 30 April 2026. Many expected states below rest on that.
 */
const now = new Date('2026-01-10T08:00:00Z');
let company: TaxAccount;

// The tests change the company in place, so each one needs its own.
beforeEach(() => {
  company = companyOfThreeYears(now);
});

/**
 * One line of text for each open obligation, so that a failed comparison shows category, period,
 * due date and urgency at once.
 */
const open = ({ obligations }: SapSnapshot) =>
  obligations
    .filter(({ isClosed }) => !isClosed)
    .map(({ category, periodKey, dueDate, urgency }) => `${category} ${periodKey} ${dueDate} ${urgency}`);
/**
 * Collects anew on every call, so changes to the company have to come before it.
 */
const positionNow = async () =>
  normalizeSapSnapshot({ ...(await collected(company)), syncedAt: now.getTime() }, { now });

test('everything that is over was filed: nothing is open, whatever changed its rhythm or ended', async () => {
  const position = await positionNow();
  expect(open(position)).toEqual([]);
  expect(position.summary).toMatchObject({
    closedPeriodsCount: 24 + 4 + 12 + 12 + 1 + 3,
    openPeriodsCount: 0,
  });
  expect(position.taxpayer).toMatchObject({ tin: '123456789', fullName: company.name, subscActive: true });
});

// Covers a gap between filed returns, gaps at the end and a rejected return. The missing payroll
// month of 2023 must not turn up among the expected ones.
test('names what is missing, also when the portal lists everything in another order', async () => {
  company.forget('VTF1', '2024-05');
  company.forget('VTF1', '2025-Q4');
  company.forget('CTF6', '2025');
  company.forget('WH03', '2025-Q4');
  // Employees were there until the end of 2023 only; a month without a return is no debt any more.
  company.forget('PYM1', '2023-09');
  // The return stays in the list, but a rejected one doesn't count as filed, so the period is open
  // again.
  company.returns.find(({ type, period }) => type === 'WH03' && period === '2024-Q2')!.status = 'مرفوض';
  company.obligations.push(
    { id: '1', type: 'WH03', period: '2025-Q4', due: '2026-01-31' },
    // The portal closed it when the return came in, before it was rejected.
    { id: '2', type: 'WH03', period: '2024-Q2', due: '2024-07-31', metBy: '600040' },
  );
  // Seen from 10 January 2026 the two dates in 2024 have passed, and the other three still lie
  // ahead.
  const expected = [
    'vat10 2024-05 2024-06-30 overdue',
    'wht41 2024-Q2 2024-07-31 overdue',
    'wht41 2025-Q4 2026-01-31 soon',
    'vat10 2025-Q4 2026-01-31 soon',
    'annual 2025 2026-04-30 soon',
  ];
  const raw = await collected(company);
  // Compared as sets, since only the content matters here and not the order.
  expect(new Set(open(normalizeSapSnapshot(raw, { now })))).toEqual(new Set(expected));

  // A fixed seed gives the same shuffle in each run, so a failure can be repeated. The products
  // stay below 2^53 and are therefore exact.
  let random = 5;
  const lists = Object.entries(raw).map(([name, list]) => {
    if (!Array.isArray(list)) return [name, list];
    const dealt = list.map((row) => {
      random = (random * 48271) % 2147483647;
      return { row, place: random };
    });
    // The sort works on the new array from map, so the lists in raw keep their order.
    return [name, dealt.sort((a, b) => a.place - b.place).map(({ row }) => row)];
  });
  const shuffled = normalizeSapSnapshot(Object.fromEntries(lists) as SapRawCollections, { now });
  expect(new Set(open(shuffled))).toEqual(new Set(expected));
});

// The mark is found by category and period, as in "vat10:2024-05". It takes away one overdue
// obligation and one alert; sapMissingReturn brings both back, although filed is still true.
test('a return that was marked as filed in the books is late no more, until the portal says that it has none', async () => {
  company.forget('VTF1', '2024-05');
  const position = await positionNow();
  const filed = { filed: true, receiptNo: '77', filedAt: '2026-01-10' };
  const marked = withFiledInBooks(position, { 'vat10:2024-05': filed });
  const stateOf = ({ summary, alerts }: SapSnapshot) => [summary.overdueObligations, alerts.length];
  const [overdue, alerts] = stateOf(position) as [number, number];
  expect(open(marked)).toEqual([]);
  expect(stateOf(marked)).toEqual([overdue - 1, alerts - 1]);
  const denied = withFiledInBooks(position, { 'vat10:2024-05': { ...filed, sapMissingReturn: true } });
  expect(stateOf(denied)).toEqual([overdue, alerts]);
});

// Each row gives the months filed, the quarters filed and the months that must then show as
// missing. In the first, May is monthly and Q3 quarterly, which leaves June covered by neither.
test.each([
  [
    'the month between the last monthly and the first quarterly return',
    ['2025-05'],
    ['2025-Q3'],
    ['2025-06'],
  ],
  [
    'the months before the first monthly return after quarterly ones',
    ['2025-08', '2025-12'],
    ['2025-Q2'],
    ['2025-07', '2025-09', '2025-10', '2025-11'],
  ],
  [
    'one month of a quarter that no quarterly return covers',
    ['2025-01', '2025-03', '2025-12'],
    [],
    ['2025-02', '2025-04', '2025-05', '2025-06', '2025-07', '2025-08', '2025-09', '2025-10', '2025-11'],
  ],
])('a change of rhythm hides no period: %s', async (_name, months, quarters, missing) => {
  company.returns = [];
  for (const period of [...months, ...quarters]) company.file('VTF1', period, null);
  // Registration starts with the earliest filed period, so nothing before it can be asked for.
  const [first] = [...months, ...quarters].map((period) => daysOf(period)[0]).sort(compareText);
  company.registrations[0]!.from = first!;
  const { periodMatrix } = await positionNow();
  const open = periodMatrix.filter(({ state }) => state !== 'filed').map(({ periodKey }) => periodKey);
  // Keys are compared as text: a digit sorts before "Q", so 2025-12 is still below 2025-Q4 and
  // stays in, while Q4 itself and everything of 2026 drop out.
  expect(new Set(open.filter((key) => key < '2025-Q4'))).toEqual(new Set(missing));
});

// Goes through failed requests, an emptied list, accounts without balances, no earlier reading,
// and an earlier reading of another account.
test('what the portal could not answer is taken from the reading before, and never said to be well', async () => {
  // Amounts of the account are in hundredths: 123_450 appears in the headline as 1,234.50.
  company.movements.push({
    id: 'CLAIM',
    account: 'VAT',
    date: '2025-12-01',
    due: '2025-12-31',
    amount: 123_450,
    remaining: 123_450,
  });
  const earlier = await positionNow();
  expect(computeExecutiveStatus(earlier, {}, now).headlineAr).toContain('مطالبات مفتوحة بقيمة 1,234.50 ج.م');

  const data = new PortalData(() => company);
  // "Contract" matches both ContractObjects and ContractAccounts, which is why four parts are
  // stale below. Each carries the time of the earlier reading, not that of this one.
  data.override(/Invoices|Contract|Correspondences/, { status: 503 });
  const raw = await collected(company, {}, data);
  const after = normalizeSapSnapshot(raw, { now, earlier });
  expect(after.summary).toEqual(earlier.summary);
  expect(after.calibration.hasEmployees).toBe(false);
  expect(Object.values(after.staleParts!)).toEqual(Array(4).fill(earlier.syncedAt));

  // An empty list of returns without request statistics is no proof that there are none, so the
  // earlier returns stay and are marked as stale.
  const emptied = { ...raw, formBundles: [], requestStats: undefined };
  const kept = normalizeSapSnapshot(emptied, { now, earlier });
  expect(kept.bundles).toEqual(earlier.bundles);
  expect(kept.staleParts).toHaveProperty('FormBundles');

  // Accounts without a balance count as unanswered. The other lists did answer, so nothing else
  // may be marked.
  company.balances = { VAT: null, CIT: null };
  const bare = normalizeSapSnapshot(await collected(company), { now, earlier });
  expect(bare.contractAccounts).toEqual(earlier.contractAccounts);
  expect(Object.keys(bare.staleParts!)).toEqual(['ContractAccounts']);

  // With nothing to fall back on, hasEmployees has to be null and not false:
  // applyCalibrationToPrefs leaves the stored setting alone on null, but would write a false.
  const alone = normalizeSapSnapshot(raw, { now });
  expect(alone.calibration.hasEmployees).toBeNull();
  expect(computeExecutiveStatus(alone, {}, now)).toMatchObject({ tone: 'wait', ctaAction: 'sync' });

  // A reading of another account must not lend its data, so the claim known from before doesn't
  // appear.
  const another = { ...earlier, taxpayer: { ...earlier.taxpayer, accountId: '999' } };
  expect(normalizeSapSnapshot(raw, { now, earlier: another }).summary.openClaimsAmount).toBe(0);
});

/**
 * A proper answer without rows, unlike a 404 or the half answer below that has no results at all.
 */
const emptyList = { body: { d: { results: [] } } };
const owes: Partial<Movement> = { remaining: 500_000 };
// Each row names a fault of the portal, the tone and a text that the verdict must show, and
// sometimes a debt. Paging alone does no harm; other gaps lead to "wait", unless a debt is still
// visible through the balances, which makes it "bad".
test.each<[string, (data: PortalData) => unknown, SapVerdict['tone'], string, Partial<Movement>?]>([
  ['gives every list in pages', (data) => Object.assign(data, { pageSize: 3 }), 'ok', 'سليمة ✓'],
  [
    'gives no more than the first page of the returns',
    (data) => {
      data.pageSize = 3;
      // Only the request for the second page fails; the first three returns arrive, and the list
      // must still count as unread.
      data.override(/FormBundles/, ({ query }) => (query.$skiptoken === '3' ? { status: 404 } : undefined));
    },
    'wait',
    'تعذرت قراءة: الإقرارات',
  ],
  ["doesn't offer the taxes", (data) => data.override(/ContractObjects/, { status: 404 }), 'wait', 'الأوعية'],
  ['names no taxes', (data) => data.override(/ContractObjects/, emptyList), 'wait', 'الأوعية'],
  ['shows no returns', (data) => data.override(/FormBundles/, emptyList), 'wait', 'لا يظهر أي إقرار'],
  ['breaks off', (data) => data.cutOff(/Invoices/), 'wait', 'تعذرت قراءة: المطالبات'],
  ['gives half an answer', (data) => data.override(/Invoices/, { body: { d: {} } }), 'wait', 'المطالبات'],
  ['lists no claims', (data) => data.override(/Invoices/, emptyList), 'bad', '5,000.00', owes],
  [
    'tells nothing of what is owed',
    (data) => data.override(/Invoices|ContractAccounts/, emptyList),
    'wait',
    'الأرصدة والمطالبات غير معروفة',
    owes,
  ],
  [
    'gives accounts without their balances, and no claims',
    (data) => {
      data.override(/Invoices/, emptyList);
      company.balances = { VAT: null };
    },
    'wait',
    'الأرصدة والمطالبات غير معروفة',
  ],
  [
    'calls the taxes by names that nobody knows',
    () => {
      company.registrations = [{ id: 'X', tax: 'ضريبة جديدة', from: '01.01.2023' }];
      company.returns = company.returns.filter(({ type }) => !type.startsWith('PY'));
    },
    'wait',
    'الإقرارات المطلوبة لـ: ضريبة جديدة',
  ],
  ["doesn't offer claims", (data) => data.override(/Invoices/, { status: 404 }), 'bad', '5,000.00', owes],
])('a portal that %s is never said to hold more than it told', async (_, answers, tone, text, debt) => {
  // The debt copies an existing movement, so it sits on a real account, and only its id and open
  // remainder differ.
  if (debt) company.movements.push({ ...company.movements[0]!, id: 'DEBT', ...debt });
  const data = new PortalData(() => company);
  // The faults have to be in place before the portal is read in the next step.
  answers(data);
  const raw = { ...(await collected(company, {}, data)), syncedAt: now.getTime() };
  const verdict = computeExecutiveStatus(normalizeSapSnapshot(raw, { now }), {}, now);
  expect(verdict).toMatchObject({ tone });
  // The text may stand in any field of the verdict, so all of them are searched together.
  expect(Object.values(verdict).join()).toContain(text);
});

// A credit lowers the claim only on its own account, whatever its sign: 500_000 less 200_000
// leaves 3000 pounds. A larger credit gives 0 and no negative claim.
test.each<[string, TaxAccount['balances'], number]>([
  ['a credit that covers it', { VAT: { debits: 500_000, credits: 800_000 } }, 0],
  ['a smaller credit, written with a minus', { VAT: { debits: 500_000, credits: -200_000 } }, 3000],
  [
    'a credit on another account',
    { VAT: { debits: 500_000, credits: 0 }, CIT: { debits: 0, credits: 800_000 } },
    5000,
  ],
])('an open debit beside %s', async (_, balances, claimed) => {
  company.balances = balances;
  const position = await positionNow();
  expect(position.summary.openClaimsAmount).toBe(claimed);
  expect(computeExecutiveStatus(position, {}, now).tone).toBe(claimed > 0 ? 'bad' : 'ok');
});

/**
 * Reading and clock share the day, so the position is fresh and only the due dates move.
 */
const positionOf = async (day: string) => {
  const read = new Date(`${day}T08:00:00Z`);
  return normalizeSapSnapshot({ ...(await collected(company)), syncedAt: read.getTime() }, { now: read });
};

// VAT ends within Q4 of 2025, so that quarter still needs a return. In February it is overdue and
// the card isn't shown as ended; by December 2026, more than a year after the end, it is no longer
// asked for.
test('a tax that has ended still asks for the returns before its end, for a year', async () => {
  company.registrations[0]!.until = '30.11.2025';
  company.forget('VTF1', '2025-Q4');
  const position = await positionOf('2026-02-10');
  expect(open(position)).toEqual(['vat10 2025-Q4 2026-01-31 overdue']);
  expect(buildTaxCategoryCards(position)[0]).toMatchObject({
    group: 'vat10',
    isEnded: false,
    statusTone: 'bad',
  });
  expect(open(await positionOf('2026-12-10')).join()).not.toContain('vat10');
});

// Missing returns at the edges are easily overlooked, as no later or earlier return encloses them.
// VAT starts on 1 April and only Q4 is filed, so Q2 and Q3 are owed but Q1 is not.
test('the newest returns of Form 41 and the first ones of a new company may be missing', async () => {
  company.forget('WH03', '2025-Q3');
  company.forget('WH03', '2025-Q4');
  company.registrations[0]!.from = '01.04.2025';
  company.returns = company.returns.filter(({ type, period }) => type !== 'VTF1' || period === '2025-Q4');
  expect(open(await positionOf('2026-02-10'))).toEqual([
    'vat10 2025-Q2 2025-07-31 overdue',
    'vat10 2025-Q3 2025-10-31 overdue',
    'wht41 2025-Q3 2025-10-31 overdue',
    'wht41 2025-Q4 2026-01-31 overdue',
  ]);
});

// The counterpart to the tests above: gaps here have a harmless reason and must not spoil the
// verdict.
test.each<[string, () => void]>([
  [
    'whose earlier returns were filed elsewhere',
    () => {
      // Registered since 2010 with returns only from 2025 on: the fifteen years before must not
      // become overdue.
      for (const registration of company.registrations) registration.from = '01.01.2010';
      company.returns = company.returns.filter(({ period }) => period >= '2025');
    },
  ],
  [
    'that was not registered for VAT for some months',
    () => {
      company.registrations[0]!.until = '31.03.2025';
      // A second registration of the same tax; Q2 and Q3 lie between the two and belong to
      // neither.
      company.registrations.push({ id: 'CO5', tax: 'الضريبة على القيمة المضافة', from: '01.10.2025' });
      for (const quarter of ['2025-Q2', '2025-Q3']) company.forget('VTF1', quarter);
    },
  ],
  [
    'without VAT, but with a tax of an unknown name',
    () => {
      // Here the other taxes keep their known names. In the table of portal faults the unknown tax
      // was the only one, and the verdict had to wait.
      Object.assign(company.registrations[0]!, { tax: 'المساهمة التكافلية' });
      company.returns = company.returns.filter(({ type }) => type !== 'VTF1');
    },
  ],
  [
    'so new that no annual return was due, whose income tax no registration names',
    () => {
      // Registered in October 2025, so the first annual return is that of 2025, due only in spring
      // 2026.
      company.registrations = [{ ...company.registrations[0]!, from: '01.10.2025' }];
      company.returns = [];
      company.file('VTF1', '2025-Q4', null);
    },
  ],
])('a company %s is well', async (_, change) => {
  change();
  expect(computeExecutiveStatus(await positionNow(), {}, now).tone).toBe('ok');
});

// After monthly returns up to June the portal asks for Q3 as a whole. Taken as months, July and
// August would already be overdue on 10 October; as a quarter everything is due on 31 October.
test('the months of a quarter that the portal asks for are not late by themselves', async () => {
  company.returns = company.returns.filter(({ type, period }) => type !== 'VTF1' || period < '2025');
  for (const period of periods('2025-01', '2025-06')) company.file('VTF1', period, null);
  company.obligations.push({ id: '1', type: 'VTF1', period: '2025-Q3', due: '2025-10-31' });
  const position = await positionOf('2025-10-10');
  expect(open(position)).toEqual(['vat10 2025-Q3 2025-10-31 soon']);
  // The books are to ask for the same return.
  expect(position.calibration.vatFrequency).toBe('quarterly');
});

// On 10 April a person's return for 2025 is late since 31 March, while a company has until 30
// April. A name that doesn't tell which of them it is has to be treated as unsure.
test.each([
  ['ضريبة الدخل على الأشخاص الطبيعيين', 'wait'],
  ['ضريبة الدخل', 'wait'],
  ['ضريبة الدخل على الأشخاص الاعتبارية', 'ok'],
])('in April the first annual return of "%s" may be late', async (tax, tone) => {
  Object.assign(company.registrations[3]!, { tax, from: '01.01.2025' });
  company.returns = company.returns.filter(({ type }) => type !== 'CTF6');
  // Q1 of 2026 is over by then; filing it leaves the annual return as the only doubt.
  for (const type of ['VTF1', 'WH03'] as const) company.file(type, '2026-Q1', null);
  expect(computeExecutiveStatus(await positionOf('2026-04-10'), {}, new Date('2026-04-10')).tone).toBe(tone);
});

test('where nothing was read yet the verdict asks for a reading', () => {
  expect(computeExecutiveStatus(null)).toMatchObject({ tone: 'muted', ctaAction: 'sync' });
});

// A missing staleParts means that nobody knows what was read, which differs from an empty one.
test('a position that an earlier version stored is unsure', async () => {
  const { staleParts: _, ...stored } = await positionNow();
  expect(computeExecutiveStatus(positionOn(now, stored), {}, now)).toMatchObject({
    tone: 'wait',
    ctaAction: 'sync',
  });
});

test("a person's return is due a month before a company's", async () => {
  company.returns = company.returns.filter(({ type }) => type !== 'CTF6');
  company.file('PTF1', '2024', null);
  expect(open(await positionNow())).toEqual(['annual 2025 2026-03-31 soon']);
});

// The position is always read on 10 January, and only today moves. On 2 April it is 82 days old,
// past the 30 that isOutdated allows, but Q1 isn't due before 30 April; on 2 May it is overdue.
test.each([
  ['2026-01-10', 'ok', 'الالتزامات سليمة ✓'],
  // A quarter is over, and nobody knows of its return.
  ['2026-04-02', 'wait', 'منذ 82 يوم'],
  ['2026-05-02', 'bad', 'إقرار متأخر'],
])('an old position tells on %s what has become due since', async (day, tone, text) => {
  const today = new Date(day);
  const verdict = computeExecutiveStatus(positionOn(today, await positionNow()), {}, today);
  expect(verdict.tone).toBe(tone);
  expect(Object.values(verdict).join()).toContain(text);
  expect(Object.values(verdict).join()).not.toContain('مغلقة بالكامل');
});

// Without registrations no due date can ever pass, so age alone has to raise the doubt: 41 days
// here.
test('a position that knows of nothing due is not trusted for ever', async () => {
  company.registrations = [];
  const today = new Date('2026-02-20');
  const verdict = computeExecutiveStatus(positionOn(today, await positionNow()), {}, today);
  expect(verdict).toMatchObject({ tone: 'wait', ctaAction: 'sync' });
});

// The portal's own closing is enough when there is no return at all, unlike the rejected return
// further up, which reopens its period despite metBy.
test('cards and verdict agree, also on a period that the portal closed without a return', async () => {
  company.forget('VTF1', '2024-05');
  company.obligations.push({ id: '1', type: 'VTF1', period: '2024-05', due: '2024-06-30', metBy: '77' });
  const position = await positionNow();
  expect(computeExecutiveStatus(position, {}, now).tone).toBe('ok');
  expect(buildTaxCategoryCards(position).map(({ statusTone }) => statusTone)).not.toContain('bad');
  expect(position.periodMatrix.filter(({ state }) => state !== 'filed')).toEqual([]);
});
