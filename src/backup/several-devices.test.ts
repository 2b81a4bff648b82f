import { beforeEach, expect, test, vi } from 'vitest';
import { fakeBackupDevice } from '../../tests/fakes/backup-device';
import { chanceOf } from '../../tests/lives/chance';
import { outdatedBy } from '../queue/outdated';
import type { Fields } from '../shared/records';
import { type EmployeeRecord, summarizePayroll, wagesOver } from '../tax-engine/payroll';
import { compareText } from '../tax-engine/reading';
import { autoRestoreFromCloudIfEmpty } from './auto-restore';
import { autoBackup } from './back-up';
import { cloudSnapshots } from './cloud';
import { backupEngine } from './engine';
import { deviceOf } from './envelope/counts';
import { backupEvents } from './events';
import { leftAtOthers } from './listed';
import { isOwnState, ownOrigins } from './origins';
import { listLocalSnapshots, localSnapshot, saveLocalSnapshot } from './timeline';

const quickly = { iterations: 1000 };

let owner: ReturnType<typeof fakeBackupDevice>;
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime('2026-11-01T08:00:00Z');
  owner = fakeBackupDevice();
});

const EXPENSES = 'quorvalen_expenses_100';
const FILINGS = 'quorvalen_filings_100';
const QUEUE = 'quorvalen_local_queue';

/** Works on a device, which then saves what it has; the snapshot's id. */
async function work(name: string, records: Fields = {}): Promise<string> {
  owner.takeUp(name);
  await owner.store(records);
  vi.setSystemTime(Date.now() + 60_000);
  const made = await autoBackup('', 'manual', quickly);
  if (!made.ok || made.skipped) throw new Error(JSON.stringify(made));
  return made.envelope.snapshotId;
}

async function restore(name: string, snapshot: string) {
  owner.takeUp(name);
  vi.setSystemTime(Date.now() + 60_000);
  // Where he chooses it.
  await cloudSnapshots();
  return backupEngine.restoreSnapshot(snapshot, quickly);
}

/** A device with nothing but the account takes the newest snapshot by itself; whether it says that this is all. */
async function begin(name: string): Promise<boolean> {
  owner.takeUp(name);
  vi.setSystemTime(Date.now() + 60_000);
  const told = vi.spyOn(backupEvents, 'restoredByItself');
  expect(await autoRestoreFromCloudIfEmpty()).toMatchObject({ restored: true });
  return told.mock.lastCall![0].isAll;
}

async function offered() {
  const left = leftAtOthers(await cloudSnapshots(), await ownOrigins());
  // Nothing leaves for the portal meanwhile.
  expect(owner.local().quorvalen_q_outdated).toBe(left.length > 0);
  return left.map(({ snapshot_id }) => snapshot_id);
}
const expenses = () => owner.local()[EXPENSES] as unknown as ReturnType<typeof costs>;
const spent = () =>
  expenses()
    .map(({ id, amount }) => `${id} ${amount}`)
    .sort(compareText);
const costs = (...amounts: [id: string, amount: number][]) => amounts.map(([id, amount]) => ({ id, amount }));
const sale = (id: string, totalAmount: number, status: string) => ({
  [id]: {
    ...{ id, internal_id: id, source: 'woo', status, company_id: '12' },
    document: { dateTimeIssued: '2026-11-02T10:00:00Z', receiver: { id }, totalAmount },
  },
});
const sales = () =>
  Object.values(owner.local()[QUEUE] as Record<string, Fields>)
    .map(({ id, status, document }) => `${id} ${(document as Fields).totalAmount} ${status}`)
    .sort(compareText);
const FILED = { filed: true, receiptNo: '7', filedAt: '2026-10-01' };
const OPEN = { filed: false, receiptNo: '', filedAt: '' };

test('phone and computer: what both wrote comes together, and the later word on each entry holds', async () => {
  await work('computer', {
    [EXPENSES]: costs(['rent', 5000], ['taxi', 90], ['typo', 7]),
    [FILINGS]: { 'vat10:2026-09': OPEN, 'vat10:2026-08': FILED },
    [QUEUE]: { ...sale('A', 114, 'approved'), ...sale('B', 20, 'review') },
  });
  await begin('phone');
  const ofPhone = await work('phone', {
    [EXPENSES]: costs(['rent', 5000], ['taxi', 95], ['typo', 7], ['lunch', 60]),
    [QUEUE]: { ...sale('A', 114, 'approved'), ...sale('B', 20, 'approved'), ...sale('P', 50, 'approved') },
  });
  await work('computer', {
    [EXPENSES]: costs(['rent', 5500], ['taxi', 90]),
    [FILINGS]: { 'vat10:2026-09': FILED, 'vat10:2026-08': OPEN },
    [QUEUE]: { ...sale('A', 57, 'review'), ...sale('B', 20, 'review') },
  });

  expect(await restore('computer', ofPhone)).toMatchObject({ isBeside: true });
  expect(spent()).toEqual(['lunch 60', 'rent 5500', 'taxi 95']);
  expect(owner.local()[FILINGS]).toEqual({ 'vat10:2026-09': FILED, 'vat10:2026-08': OPEN });
  expect(sales()).toEqual(['A 57 review', 'B 20 approved', 'P 50 approved']);

  // A week later the computer has no need of the lunch any more, and the phone has something new.
  await work('computer', { [EXPENSES]: costs(['rent', 5500], ['taxi', 95]) });
  const next = await work('phone', {
    [EXPENSES]: costs(['rent', 5000], ['taxi', 95], ['lunch', 60], ['hotel', 800]),
  });
  await restore('computer', next);
  expect(spent()).toEqual(['hotel 800', 'rent 5500', 'taxi 95']);

  // The computer is lost; the phone was in use last, and knows nothing of all that.
  const last = await work('computer', {
    [EXPENSES]: costs(['rent', 5500], ['taxi', 95], ['hotel', 800], ['desk', 900]),
  });
  await work('phone', {
    [EXPENSES]: costs(['rent', 5000], ['taxi', 95], ['lunch', 60], ['hotel', 800], ['fuel', 30]),
  });
  expect(await begin('new computer')).toBe(false);
  expect(await offered()).toEqual([last]);
  await restore('new computer', last);
  expect(spent()).toEqual(['desk 900', 'fuel 30', 'hotel 800', 'rent 5500', 'taxi 95']);
  expect(sales()).toEqual(['A 57 review', 'B 20 approved', 'P 50 approved']);
  expect(await offered()).toEqual([]);
});

test('a new computer with a restored file waits for no other device that no list can name', async () => {
  const saved = await work('computer', { [QUEUE]: sale('A', 114, 'approved') });
  const file = (await localSnapshot(saved))!;
  owner.takeUp('new computer');
  vi.spyOn(owner.vault, 'answer').mockReturnValue({ status: 403, body: { ok: false } });
  await backupEngine.restoreWithSafetyBackups(file, quickly);
  const heldBy = () => outdatedBy({ keptBy: 'device' });
  expect(await heldBy()).toBe('WORK_UNREAD');
  await expect(cloudSnapshots()).rejects.toThrow();
  expect(await heldBy()).toBe(null);
});

test('a new computer is offered the last work of each other device, until its owner has all of it or goes on', async () => {
  const old = await work('replaced long ago', { [EXPENSES]: costs(['first', 1]) });
  await begin('computer');
  await work('computer', { [EXPENSES]: costs(['first', 1], ['november', 2]) });
  const laptop = await work('laptop', { [EXPENSES]: costs(['laptop', 3]) });
  await work('phone', { [EXPENSES]: costs(['early', 4]) });
  const computer = await work('computer');
  const phone = await work('phone', { [EXPENSES]: costs(['phone', 5]) });
  expect(await begin('new')).toBe(false);
  expect(await offered()).toEqual([computer, laptop, old]);
  await restore('new', computer);
  expect(await offered()).toEqual([laptop]);
  // What the phone goes on to save is no part of what was lost.
  const since = await work('phone', { [EXPENSES]: costs(['phone', 6]) });
  owner.takeUp('new');
  expect(await offered()).toEqual([laptop]);
  await restore('new', laptop);
  expect(await offered()).toEqual([]);
  expect(spent()).toEqual(['first 1', 'laptop 3', 'november 2', 'phone 5']);

  // Whoever takes this one's place lacks nothing but that, and can go back to what any before it had.
  await work('new');
  await begin('next');
  expect(await offered()).toEqual([since]);
  for (const earlier of [phone, laptop, old])
    expect(await restore('next', earlier)).toMatchObject({ isBeside: false });
  expect(spent()).toEqual(['first 1']);
  expect(await restore('next', since)).toMatchObject({ isBeside: true });
});

test('a new computer goes back to what the lost one had before, and not to what the phone has done since', async () => {
  const good = await work('lost', { [EXPENSES]: costs(['rent', 5]) });
  await work('lost', { [EXPENSES]: [] });
  await begin('new');
  await begin('phone');
  const ofPhone = await work('phone', { [EXPENSES]: costs(['taxi', 9]) });
  await work('new');
  expect(await restore('new', good)).toMatchObject({ isBeside: false });
  expect(spent()).toEqual(['rent 5']);
  expect(await restore('new', ofPhone)).toMatchObject({ isBeside: true });
  expect(spent()).toEqual(['rent 5', 'taxi 9']);
});

test('a new computer that takes its backup by itself while its owner asks for it has not gone back to it', async () => {
  await work('lost', { [EXPENSES]: costs(['rent', 5000]) });
  await begin('phone');
  const later = await work('lost', { [EXPENSES]: costs(['rent', 5500]) });
  const ofPhone = await work('phone');
  owner.takeUp('new');
  const pressed = backupEngine.restoreSnapshot(ofPhone, quickly);
  await begin('new');
  expect(await pressed).toMatchObject({ ok: true, isBeside: false });
  expect(spent()).toEqual(['rent 5000']);
  await restore('new', later);
  expect(spent()).toEqual(['rent 5500']);
});

test('two computers with copies of one browser profile are two devices', async () => {
  await work('first', { [EXPENSES]: costs(['rent', 5]) });
  const [records, snapshots] = [structuredClone(owner.local()), await listLocalSnapshots()];
  owner.takeUp('second');
  await owner.store(records);
  for (const snapshot of snapshots) await saveLocalSnapshot(snapshot);
  const ofSecond = await work('second', { [EXPENSES]: costs(['rent', 5], ['taxi', 9]) });
  const ofFirst = await work('first', { [EXPENSES]: costs(['rent', 5], ['desk', 7]) });
  expect(await restore('first', ofSecond)).toMatchObject({ isBeside: true });
  expect(spent()).toEqual(['desk 7', 'rent 5', 'taxi 9']);
  await restore('second', ofFirst);
  expect(spent()).toEqual(['desk 7', 'rent 5', 'taxi 9']);
});

const fillDisk = () =>
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });

test('a disk that was full before this device had a name keeps no backup from the server', async () => {
  await owner.store({ [EXPENSES]: costs(['rent', 5]) });
  owner.platform.storage.local.writeError = 'QUOTA_BYTES quota exceeded';
  const noRoom = fillDisk();
  expect(await autoBackup('', 'manual', quickly)).toMatchObject({ ok: true, syncedCloud: true });
  noRoom.mockRestore();
});

test('what a full disk had no room for stays a state of its own device', async () => {
  await work('computer', { [EXPENSES]: costs(['rent', 5]) });
  const noRoom = fillDisk();
  const onServer = await work('computer', { [EXPENSES]: costs(['rent', 5], ['taxi', 9]) });
  noRoom.mockRestore();
  await work('computer', { [EXPENSES]: costs(['rent', 6]) });
  expect(await restore('computer', onServer)).toMatchObject({ isBeside: false });
  expect(spent()).toEqual(['rent 5', 'taxi 9']);
});

test('who has entered his rent and desk on both devices is told that they stand twice', async () => {
  const entered = (id: string) => ({
    [EXPENSES]: [
      { id: `rent ${id}`, category: 'rent', description: 'إيجار', amount: 5000, frequency: 'monthly' },
      { id: `taxi ${id}`, category: 'taxi', description: 'تاكسي', amount: 90, frequency: 'once' },
    ],
    quorvalen_assets_100: [{ id: `desk ${id}`, name: 'مكتب', category: 'furniture', cost: 900 }],
  });
  const ofPhone = await work('phone', entered('phone'));
  await work('computer', entered('computer'));
  const { doubled } = await restore('computer', ofPhone);
  expect(doubled.map(({ name, count }) => [name, count])).toEqual([
    ['إيجار', 2],
    ['مكتب', 2],
  ]);
  expect(await restore('computer', ofPhone)).toMatchObject({ doubled: [] });
});

test('raises and new colleagues that were entered on one device are in the payroll of both', async () => {
  const STAFF = 'quorvalen_employees_100';
  const employee = (id: string, name: string, grossMonthly: number, nationalId = '') => ({
    ...{ id, name, nationalId, insuranceNo: '', grossMonthly },
  });
  const [mona, ali] = [employee('1', 'منى', 8000, '29001011234567'), employee('2', 'علي', 6000)];
  const sara = employee('8', 'سارة', 5000);
  const raise = (one: typeof mona, id: string, firstMonth: string, grossMonthly: number) => ({
    ...{ ...one, id, raiseOf: one.id, firstMonth, grossMonthly },
  });
  const wages = () => {
    const payroll = summarizePayroll(owner.local()[STAFF] as unknown as EmployeeRecord[]);
    return ['2026-11', '2026-12', '2027-01'].map((month) => wagesOver(payroll, month, month).gross);
  };
  await work('computer', { [STAFF]: [mona, ali, sara] });
  await begin('phone');
  const ofPhone = await work('phone', {
    [STAFF]: [
      ...[mona, raise(mona, '3', '2027-01', 12_000)],
      ...[ali, raise(ali, '4', '2026-12', 7000), employee('5', 'علي', 5000)],
      ...[{ ...sara, lastMonth: '2026-12' }],
    ],
  });
  // One raise he has entered on both, and one of somebody who leaves.
  await work('computer', {
    [STAFF]: [
      ...[mona, raise(mona, '6', '2026-12', 10_000), ali, raise(ali, '7', '2026-12', 7000)],
      ...[sara, raise(sara, '9', '2026-12', 6000)],
    ],
  });
  await restore('computer', ofPhone);
  const atComputer = wages();
  await restore('phone', await work('computer'));
  expect([atComputer, wages()]).toEqual([
    [24_000, 28_000, 24_000],
    [24_000, 28_000, 24_000],
  ]);
});

test('what was noted of a bill month by month on two devices is on both', async () => {
  const power = (...months: string[]) => [
    {
      id: 'power',
      amount: 500,
      overrides: Object.fromEntries(months.map((month) => [month, { paid: true }])),
    },
  ];
  await work('computer', { [EXPENSES]: power('2026-09') });
  await begin('phone');
  const ofPhone = await work('phone', { [EXPENSES]: power('2026-09', '2026-10') });
  await work('computer', { [EXPENSES]: power('2026-09', '2026-11') });
  await restore('computer', ofPhone);
  const all = power('2026-09', '2026-10', '2026-11');
  expect(expenses()).toEqual(all);
  await restore('phone', await work('computer'));
  expect(expenses()).toEqual(all);
});

test('a correction of what held before the present rhythm of the VAT returns comes to the other device', async () => {
  const PREFS = 'quorvalen_acc_prefs_100';
  const since = (month: string) => ({
    ...{ vatFrequency: 'monthly', earlierVatFrequencies: { [month]: 'quarterly' } },
    userLockedFields: { vatFrequency: true },
  });
  await work('computer', { [PREFS]: since('2026-04') });
  await begin('phone');
  const corrected = await work('phone', { [PREFS]: since('2026-07') });
  await work('computer', { [EXPENSES]: costs(['rent', 5]) });
  await restore('computer', corrected);
  expect(owner.local()[PREFS]).toEqual(since('2026-07'));
});

test.each([
  ['computer', 'phone'],
  ['phone', 'computer'],
])(
  'after a month on two devices, and an exchange that the %s begins, both know the same',
  async (first, second) => {
    const books = (records: Record<string, unknown>) =>
      Object.fromEntries(Object.entries(records).map(([name, record]) => [`quorvalen_${name}_100`, record]));
    const mona = { id: '1', name: 'منى', nationalId: '', insuranceNo: '', grossMonthly: 8000 };
    const ali = { ...mona, id: '2', name: 'علي' };
    const raise = { ...mona, id: '3', raiseOf: '1', firstMonth: '2026-12', grossMonthly: 9000 };
    const bought = { id: 'B-1', internalId: 'B-1', direction: 'purchase', totalAmount: 114 };
    const rates = { USD: 48 };
    const common = {
      ...books({
        employees: [mona, ali],
        manual_docs: [bought],
        acc_prefs: { fxRates: rates, priorLoss: 5 },
      }),
      ...books({ expenses: costs(['rent', 5000]), assets: [{ id: 'desk', cost: 900 }], payments: [] }),
      quorvalen_cpa_companies: [{ rin: '100', name: 'النيل', kind: '' }],
    };
    const months: Record<string, Fields> = {
      computer: books({
        employees: [mona, ali, raise],
        manual_docs: [{ id: 'S-1', internalId: 'S-1', direction: 'sale', totalAmount: 57 }, bought],
        acc_prefs: { fxRates: { ...rates, EUR: 55 }, priorLoss: 5 },
        filings: { 'vat10:2026-11': FILED },
        payments: [{ id: 'p', side: 'customer', amount: 57 }],
      }),
      phone: {
        ...books({
          employees: [mona, { ...ali, lastMonth: '2026-11' }, { ...mona, id: '4', name: 'هدى' }],
          manual_docs: [{ ...bought, totalAmount: 228 }],
          acc_prefs: { fxRates: rates, priorLoss: 7 },
          expenses: costs(['rent', 5500], ['taxi', 90]),
          assets: [],
          addr_overrides: { U: 'طنطا' },
        }),
        quorvalen_cpa_companies: [{ rin: '100', name: 'النيل للأغذية', kind: '' }],
      },
    };
    await work('computer', common);
    await begin('phone');
    for (const [name, records] of Object.entries(months)) await work(name, records);
    const state = () => {
      const names = [...Object.keys({ ...common, ...months.computer, ...months.phone })];
      const sorted = (record: unknown) =>
        Array.isArray(record) ? record.toSorted((a, b) => compareText(a.id ?? '', b.id ?? '')) : record;
      return Object.fromEntries(names.map((name) => [name, sorted(owner.local()[name])]));
    };
    await restore(first, await work(second));
    const atFirst = state();
    await restore(second, await work(first));
    expect(state()).toEqual(atFirst);
    expect(atFirst).toEqual({
      ...books({
        employees: [mona, { ...ali, lastMonth: '2026-11' }, raise, { ...mona, id: '4', name: 'هدى' }],
        manual_docs: [
          { ...bought, totalAmount: 228 },
          { id: 'S-1', internalId: 'S-1', direction: 'sale', totalAmount: 57 },
        ],
        acc_prefs: { fxRates: { ...rates, EUR: 55 }, priorLoss: 7 },
        expenses: costs(['rent', 5500], ['taxi', 90]),
        assets: [],
        addr_overrides: { U: 'طنطا' },
        filings: { 'vat10:2026-11': FILED },
        payments: [{ id: 'p', side: 'customer', amount: 57 }],
      }),
      quorvalen_cpa_companies: [{ rin: '100', name: 'النيل للأغذية', kind: '' }],
    });
  },
);

test('an older backup of the phone takes nothing away that a later one has brought', async () => {
  await work('computer', { [EXPENSES]: costs(['rent', 5]) });
  await begin('phone');
  const older = await work('phone', { [EXPENSES]: costs(['rent', 5], ['taxi', 9]) });
  const newer = await work('phone', { [EXPENSES]: costs(['rent', 5], ['taxi', 9], ['hotel', 80]) });
  await restore('computer', newer);
  await restore('computer', older);
  expect(spent()).toEqual(['hotel 80', 'rent 5', 'taxi 9']);
});

test('who goes back to regain an expense keeps it, though the phone has seen it removed', async () => {
  const good = await work('computer', { [EXPENSES]: costs(['rent', 5], ['desk', 900]) });
  await begin('phone');
  const ofPhone = await work('phone', { [EXPENSES]: costs(['rent', 5], ['taxi', 9]) });
  await restore('computer', ofPhone);
  expect(spent()).toEqual(['rent 5', 'taxi 9']);
  await restore('computer', good);
  const next = await work('phone', { [EXPENSES]: costs(['rent', 5], ['taxi', 9], ['hotel', 80]) });
  await restore('computer', next);
  expect(spent()).toEqual(['desk 900', 'hotel 80', 'rent 5', 'taxi 9']);
  // From here on both know of each other again.
  await work('computer', { [EXPENSES]: costs(['desk', 900], ['hotel', 80], ['rent', 5]) });
  await restore(
    'computer',
    await work('phone', { [EXPENSES]: costs(['rent', 6], ['taxi', 9], ['hotel', 80]) }),
  );
  expect(spent()).toEqual(['desk 900', 'hotel 80', 'rent 6']);
});

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'weeks on three devices, of which one is lost, leave the last word on each expense (%i)',
  async (seed) => {
    const chance = chanceOf(seed);
    const newest = new Map<string, string>();
    /** Each device changes its own expenses alone, so that there is one last word. */
    const amounts = new Map<string, number>();
    const change = async (name: string) => {
      owner.takeUp(name);
      const all = expenses();
      const one = chance.of([undefined, ...all.filter(({ id }) => id.startsWith(name))]);
      const id = one?.id ?? `${name}-${amounts.size}`;
      const isGone = one !== undefined && chance.next() < 0.4;
      amounts.set(id, isGone ? 0 : Date.now());
      const others = all.filter((entry) => entry !== one);
      const now = isGone ? others : [...others, ...costs([id, amounts.get(id)!])];
      newest.set(name, await work(name, { [EXPENSES]: now }));
    };
    const bring = async (name: string, from: string) => {
      owner.takeUp(name);
      const made = (await cloudSnapshots()).find(({ snapshot_id }) => snapshot_id === newest.get(from))!;
      const isOwn = isOwnState(await ownOrigins(), { snapshotId: made.snapshot_id, device: deviceOf(made) });
      if (!isOwn) await restore(name, made.snapshot_id);
    };
    owner.takeUp('a');
    await owner.store({ [EXPENSES]: [] });
    await change('a');
    for (const name of ['b', 'c']) {
      await begin(name);
      await change(name);
    }
    for (let day = 0; day < 12; day++) {
      const name = chance.of(['a', 'b', 'c']);
      if (chance.next() < 0.6) await change(name);
      else await bring(name, chance.of(['a', 'b', 'c']));
    }
    await begin('new');
    for (let [left] = await offered(); left; [left] = await offered()) await restore('new', left);
    const standing = [...amounts].filter(([, amount]) => amount > 0);
    expect(spent()).toEqual(standing.map(([id, amount]) => `${id} ${amount}`).sort(compareText));
  },
);
