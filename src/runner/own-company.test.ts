/*
 * Runs whole cycles in a world where one account serves two companies, and checks under whose tax
 * number invoices reach the portal. The login and the token are switched together, an invoice is
 * queued and a run started; consent comes as a message that names a tax number. A run under a
 * company other than the account's last one has to stop with OTHER_COMPANY and submit nothing
 * until that consent is given. Results are read from the issuers of the sent documents, in order,
 * and from the stored run record.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { sentDocument } from '../../tests/world/tax-portal/gateway/sent-documents';
import { newLogin } from '../../tests/world/tax-portal/login';
import { registerPortalItemCodes } from '../item-codes/registration/register-codes';
import { usePlatform } from '../shared/platform';
import { getRun } from '../submissions/run-record';
import { isRunBusy, runCycle } from './cycle/cycle';
import { runnerMessages } from './message-handlers';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const DELTA = '123456789';
const NILE = '987654321';
/**
 * Storage key of a map from tax number to company_ids, as the tests below lay it. The '12' in
 * there is the company_id of the account linked in beforeEach.
 */
const TAX_NUMBERS = 'quorvalen_tax_number_companies';

let world: RunWorld;
let local: Record<string, unknown>;

beforeEach(() => {
  world = fakeRunWorld();
  usePlatform(world.platform);
  // The live records of the storage, not a copy: tests add and delete entries here to change what
  // the next run finds.
  local = world.platform.storage.local.records;
  local.quorvalen_account = {
    linked: true,
    email: 'office@accounts.example',
    company_id: '12',
    checked_at: 1,
  };
  const { portal } = world;
  portal.sent.verdict = 'Valid';
  // The account is the accountant's, for both.
  world.queue.companies = [DELTA, NILE];
  // The second company differs from the first only in number and name, so nothing else about it
  // can stop a run.
  const { [DELTA]: delta } = portal.taxpayers.byRin;
  portal.taxpayers.byRin[NILE] = { ...delta, registrationNumber: NILE, nameSecondaryLang: 'شركة النيل' };
});

/** The accountant plugs in a client's token and logs in there. */
function serve(taxRin: string) {
  // Login and token have to change together. With a token of another company the run ends in
  // TAX_MISMATCH and never gets to the question that these tests are about.
  world.portal.login = newLogin({ taxRin });
  world.token = { ...world.token, stdout: JSON.stringify({ certificate: 'present', tax_id: taxRin }) };
}
async function enterOne(taxRin: string) {
  world.queue.add({ status: 'approved' });
  serve(taxRin);
  await runCycle('approve');
}
async function sayYes(taxNumber: string) {
  // The handler may return while the run that it started is still going, so the result is read
  // only once no run is busy.
  await runnerMessages['run-for-company'].handle({ type: 'run-for-company', taxNumber }, {});
  await vi.waitFor(() => expect(isRunBusy()).toBe(false));
}
const issuers = () => world.portal.sent.all.map(({ issuerId }) => issuerId);
const isAsked = async () => (await getRun()).code === 'OTHER_COMPANY';

test('the invoices of an account go out as one company, until its owner names another, each time', async () => {
  await enterOne(DELTA);
  await enterOne(NILE);
  const { phase, text } = await getRun();
  expect([phase, await isAsked(), issuers()]).toEqual(['waiting_login', true, [DELTA]]);
  for (const part of ['شركة الدلتا للتجارة والتوريدات (123456789)', 'شركة النيل (987654321)'])
    expect(text).toContain(part);
  // The invoice that was held back stays approved, which lets a later run take it without a new
  // approval.
  expect(world.queue.items[1]).toMatchObject({ status: 'approved' });

  await sayYes(NILE);
  expect(issuers()).toEqual([DELTA, NILE]);
  // The yes moved the account from the one company to the other, so coming back to the first is
  // asked about like any change. The third invoice waits, and goes out as NILE once that login is
  // back.
  await enterOne(DELTA);
  expect([await isAsked(), issuers()]).toEqual([true, [DELTA, NILE]]);
  serve(NILE);
  await runCycle('tick');
  expect(issuers()).toEqual([DELTA, NILE, NILE]);
});

test('invoices that name their sellers keep none of the logged-in company back, and go once theirs is', async () => {
  await enterOne(DELTA);
  // Two for NILE and one for DELTA, with DELTA logged in: the last one must go out although two
  // that can't are ahead of it in the queue.
  for (const id of [NILE, NILE, DELTA]) {
    const { document } = world.queue.add({ status: 'approved' });
    Object.assign(document, { issuer: { type: 'B', id, name: id } });
  }
  // Registered before the clock is faked, so that the real one comes back even when an expectation
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ['Date'] });
  await runCycle('approve');
  expect([issuers(), (await getRun()).text]).toEqual([[DELTA, DELTA], expect.stringContaining('شركة تانية')]);
  vi.setSystemTime(Date.now() + 11 * 60_000);
  serve(NILE);
  await runCycle('feed');
  await sayYes(NILE);
  expect(issuers()).toEqual([DELTA, DELTA, NILE, NILE]);
});

test('a yes counts for the number that was read, not for whoever has logged in since', async () => {
  const third = '111222333';
  world.portal.taxpayers.byRin[third] = { ...world.portal.taxpayers.byRin[DELTA], registrationNumber: third };
  await enterOne(DELTA);
  await enterOne(NILE);
  serve(third);
  await runCycle('tick');
  // The yes names NILE while a third company is logged in, so it lets nobody through. Nor is it
  // kept: when NILE logs in afterwards, the run asks again.
  await sayYes(NILE);
  expect([await isAsked(), issuers()]).toEqual([true, [DELTA]]);
  serve(NILE);
  await runCycle('tick');
  expect([await isAsked(), issuers()]).toEqual([true, [DELTA]]);
});

test('what went out as the one company does not go once more as the next', async () => {
  await enterOne(DELTA);
  // Its report never came to the account server.
  Object.assign(world.queue.items[0]!, { status: 'approved', eta_uuid: '' });
  await enterOne(NILE);
  await sayYes(NILE);
  expect(issuers()).toEqual([DELTA, NILE]);
  serve(DELTA);
  await runCycle('manual');
  await sayYes(DELTA);
  expect([issuers(), world.queue.items[0]]).toMatchObject([[DELTA, NILE], { status: 'valid' }]);
});

test('a first run that could enter nothing binds the account to no company', async () => {
  const { token } = world;
  serve(NILE);
  // Puts back the token from before serve, so that only the login is NILE's and the run fails
  // before it enters anything.
  world.token = token;
  world.queue.add({ status: 'approved' });
  await runCycle('approve');
  expect(await getRun()).toMatchObject({ code: 'TAX_MISMATCH' });
  serve(DELTA);
  // No yes is needed here: had the failed run bound the account to NILE, this one would ask
  // instead of entering.
  await runCycle('manual');
  expect(issuers()).toEqual([DELTA]);
});

const entered = { state: 'submitted', item_id: 'f'.repeat(32), rin: DELTA, reported: true, final: 'valid' };
test.each<[string, () => void]>([
  [
    'an older version, under one number',
    () => {
      local[TAX_NUMBERS] = { [DELTA]: { company_ids: ['12'] } };
    },
  ],
  [
    'an older version, which let both clients through',
    () => {
      // With both numbers stored the map alone can't decide, and the issuer of the last run does.
      local[TAX_NUMBERS] = { [DELTA]: { company_ids: ['12'] }, [NILE]: { company_ids: ['12'] } };
      local.quorvalen_run = { phase: 'done', issuer: { name: 'الدلتا', rin: DELTA } };
    },
  ],
  [
    'another installation, whose backup came back',
    () => {
      // No tax number is stored here; the rin in the record of a submitted invoice tells the
      // company.
      const { id, internal_id } = world.queue.add({ status: 'valid' });
      local.quorvalen_submitted = { [internal_id]: { ...entered, item_id: id, at: 1 } };
    },
  ],
  [
    'another device',
    () => {
      // Nothing local tells of a company. Only the uuid, which the queue item and a document on
      // the portal share, leads to it.
      const { internal_id } = world.queue.add({ status: 'valid', eta_uuid: 'A'.repeat(26) });
      world.portal.sent.all = [sentDocument(internal_id, { uuid: 'A'.repeat(26), status: 'Valid' })];
    },
  ],
])('nobody is asked for the company of the last run, and it holds: entered by %s', async (_by, lay) => {
  lay();
  // The last row lays a document on the portal itself, so what counts is what comes on top of it.
  const before = issuers();
  await enterOne(NILE);
  expect([await isAsked(), issuers()]).toEqual([true, before]);
  serve(DELTA);
  await runCycle('tick');
  expect([await isAsked(), issuers()]).toEqual([false, [...before, DELTA]]);
});

test.each(['stored', 'known from what was submitted'])(
  'codes are registered for no other company, its number %s, and a press asks also with an empty queue',
  async (known) => {
    const register = () =>
      registerPortalItemCodes([{ name_ar: 'شاي', name_en: 'Tea', parentCode: '10007582' }], {
        reuse: false,
        externalCode: '',
      });
    await enterOne(DELTA);
    // Without the stored number the company has to be worked out from the invoice that was just
    // submitted.
    if (known !== 'stored') delete local[TAX_NUMBERS];
    serve(NILE);
    expect(await register()).toEqual({ ok: false, error: 'OTHER_COMPANY' });
    // The only invoice is valid by now, so nothing waits to be sent, and a manual run has to ask
    // all the same.
    await runCycle('manual');
    expect(await isAsked()).toBe(true);
    await sayYes(NILE);
    expect([await isAsked(), await register()]).toMatchObject([false, { ok: true, taxRin: NILE }]);
  },
);

test.each([403, 404])(
  'the portal shows an invoice of another device to its company alone: %i',
  async (status) => {
    world.queue.add({ status: 'valid', eta_uuid: 'A'.repeat(26) });
    // NILE's login is refused the details of a document that the account's queue holds as valid.
    // Both statuses have to be read as a sign that another company entered it, so the run asks.
    world.portal.gateway.override(/details$/, { status });
    await enterOne(NILE);
    expect([await isAsked(), issuers()]).toEqual([true, []]);
    await sayYes(NILE);
    expect(issuers()).toEqual([NILE]);
  },
);

test.each([
  ['looks for copies', 'GET /api/v1/documents/recent'],
  ['has it signed', 'application sign'],
  ['is about to submit', 'write quorvalen_submitted'],
])('somebody logs in as another company while a run %s: nothing goes out as that', async (_when, at) => {
  await enterOne(DELTA);
  // The switch comes after the named step has had its effect, so the run goes on with what it got
  // as DELTA while the portal is already logged in as NILE.
  world.step = async (name, effect) => {
    const done = await effect();
    if (name === at) serve(NILE);
    return done;
  };
  await enterOne(DELTA);
  world.step = (_name, effect) => effect();
  await runCycle('tick');
  expect([await isAsked(), issuers()]).toEqual([true, [DELTA]]);
  // The interrupted invoice isn't lost: back under DELTA it goes out once, and both end as valid.
  serve(DELTA);
  await runCycle('tick');
  expect([issuers(), world.queue.items.map(({ status }) => status)]).toEqual([
    [DELTA, DELTA],
    ['valid', 'valid'],
  ]);
});

test("another company's item codes are offered for no invoice", async () => {
  await enterOne(DELTA);
  // With the stored codes gone, a run that wanted to offer some would have to ask the portal, and
  // the override below would note it.
  delete local.quorvalen_item_codes;
  world.queue.add({ status: 'queued_review', problems: ['ITEM_CODE_MISSING'] });
  serve(NILE);
  const asked: string[] = [];
  // The void matters: push returns a number, while undefined leaves the answer to the gateway.
  world.portal.gateway.override(/codetypes/, ({ path }) => void asked.push(path));
  await runCycle('feed');
  await runCycle('manual');
  expect([await isAsked(), asked]).toEqual([true, []]);
});
