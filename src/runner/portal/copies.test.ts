/*
 * Checks that a run recognises an invoice which the portal already has and takes over its verdict
 * instead of entering it again, even where the portal's lists filter oddly, break off or refuse.
 * The tests shape the fake portal's documents and override its list calls, then run a manual cycle
 * followed by a poll for verdicts. Two things are compared: which documents the run itself
 * entered, and the status that the queue's invoices end with. With the usual setup only the second
 * invoice, INV-0002, may be entered, and both have to end as valid.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../../../tests/fakes/run';
import { type SentDocuments, sentDocument } from '../../../tests/world/tax-portal/gateway/sent-documents';
import { newLogin } from '../../../tests/world/tax-portal/login';
import { usePlatform } from '../../shared/platform';
import { KEY_SUBMITTED } from '../../submissions/records';
import { getRun } from '../../submissions/run-record';
import { runCycle } from '../cycle/cycle';
import { pollPendingSubmitted } from '../verdicts/status-watch';

vi.mock('../../shared/pause', () => ({ pause: async () => undefined }));

const DAY = 24 * 60 * 60_000;
const RECENT = /documents\/recent$/;
const SEARCH = /documents\/search$/;

let world: RunWorld;
let asked: string[];

/** Two approved invoices; the first one was entered by hand, before a dozen whose numbers contain its own. */
beforeEach(() => {
  world = fakeRunWorld();
  usePlatform(world.platform);
  const { sent, gateway } = world.portal;
  sent.verdict = 'Valid';
  for (let count = 0; count < 2; count++) world.queue.add({ status: 'approved' });
  // INV-00010 to INV-000111. With the one entered by hand they make thirteen, which don't fit on
  // one page where a test allows only ten rows.
  const newer = Array.from({ length: 12 }, (_, index) => `INV-0001${index}`);
  sent.all = ['INV-0001', ...newer].map((number) => sentDocument(number, { status: 'Valid' }));
  asked = [];
  for (const list of [RECENT, SEARCH])
    gateway.override(list, ({ path, query }) => {
      asked.push(`${path} ${query.pageNo ?? 1}`);
      return undefined;
    });
});

/** The portal's verdicts are in, too. */
async function run() {
  await runCycle('manual');
  await pollPendingSubmitted();
}
/**
 * Documents that the tests lay have no signature; those that a run submits do. This tells the two
 * apart.
 */
const entered = () =>
  world.portal.sent.all.filter(({ signature }) => signature).map(({ internalId }) => internalId);
const statuses = () => world.queue.items.map(({ status }) => status);

/**
 * What the search by date answers; undefined lets the gateway answer itself. The last one gives no
 * rows but still names a next page, so reading must not go on for as long as there is a token.
 */
const SEARCHES = {
  'knows them': undefined,
  'is closed to the account': { status: 403 },
  "isn't there": { status: 404 },
  'knows neither form of a date': { status: 400 },
  'is broken': { status: 500 },
  'finds none': { body: { result: [], metadata: { continuationToken: 'next' } } },
};
const FILTERS: SentDocuments['numberFilter'][] = ['parts', 'exact', 'never', 'ignored'];
// Four filters, counted or not, and six searches make 48 cases, with the same result expected of
// them all: neither list may be relied on to behave.
test.each(
  FILTERS.flatMap((numberFilter) =>
    [true, false].flatMap((isCounted) =>
      Object.keys(SEARCHES).map((search) => ({ numberFilter, isCounted, search })),
    ),
  ),
)('an invoice that the portal has is not entered again: %j', async ({ search, ...behaviour }) => {
  Object.assign(world.portal.sent, { mostRows: 10, ...behaviour });
  world.portal.gateway.override(SEARCH, () => SEARCHES[search as keyof typeof SEARCHES]);
  await run();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});

test.each(FILTERS)(
  'a number is the same in Arabic digits, where the portal finds it by %s',
  async (numberFilter) => {
    const { sent } = world.portal;
    sent.numberFilter = numberFilter;
    // The digits differ in both directions: here the queue has the Arabic ones and the portal the
    // Western, for the first invoice it is the other way round. The uuid shows that the third was
    // matched to just that document.
    const third = world.queue.add({ status: 'approved', internal_id: 'INV-٠٠١١٢' });
    sent.all[0]!.internalId = 'INV-٠٠٠١';
    sent.all.push(sentDocument('INV-00112', { status: 'Valid' }));
    await run();
    expect([entered(), statuses(), third.eta_uuid]).toEqual([
      ['INV-0002'],
      ['valid', 'valid', 'valid'],
      sent.all.find(({ internalId }) => internalId === 'INV-00112')!.uuid,
    ]);
  },
);

// Both dates lie 13.5 days from the 50 of the invoice here, one later and one earlier, so the
// search has to reach that far on either side.
test.each([36.5, 63.5])('one of %d days ago is found by its date, of 50 days ago here', async (days) => {
  const issued = (ago: number) => new Date(Date.now() - ago * DAY).toISOString();
  const [byHand] = world.portal.sent.all;
  Object.assign(byHand!, { submittedAt: Date.now() - 35 * DAY, dateTimeIssued: issued(days) });
  Object.assign(world.queue.items[0]!.document, { dateTimeIssued: issued(50) });
  await run();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});

test('days that the search refuses keep it from finding none of the others', async () => {
  const [byHand] = world.portal.sent.all;
  const issued = new Date(Date.now() - 40 * DAY).toISOString();
  Object.assign(byHand!, { submittedAt: Date.now() - 35 * DAY, dateTimeIssued: issued });
  // The numbers are swapped so that the invoice of today comes first. Its search is refused, and
  // the one after it, for 40 days ago, must still be made. The number stands in the item and in
  // its document, and both have to change.
  const [today, old] = world.queue.items;
  Object.assign(today!, { internal_id: 'INV-0002' });
  Object.assign(today!.document, { internalID: 'INV-0002' });
  Object.assign(old!, { internal_id: 'INV-0001' });
  Object.assign(old!.document, { internalID: 'INV-0001', dateTimeIssued: issued });
  const tomorrow = new Date(Date.now() + DAY).toISOString();
  // ISO times sort as text, so this refuses just the periods that end later than a day from now.
  world.portal.gateway.override(SEARCH, ({ query }) =>
    query.issueDateTo! > tomorrow ? { status: 400, body: {} } : undefined,
  );
  await run();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});

test('a busy company is searched by date only for days from before the list of the newest documents', async () => {
  const { sent } = world.portal;
  const past = (ago: number, number: string) => {
    const submittedAt = Date.now() - ago * DAY;
    const dateTimeIssued = new Date(submittedAt).toISOString();
    return sentDocument(number, { status: 'Valid', submittedAt, dateTimeIssued });
  };
  // 25 documents a day for 40 days, oldest first: index 0 is 1000 / 25 = 40 days old, index 999
  // about an hour.
  sent.all = Array.from({ length: 1000 }, (_, index) => past((1000 - index) / 25, `N-${index}`));
  await run();
  expect([entered(), asked.filter((page) => SEARCH.test(page.split(' ')[0]!))]).toEqual([
    ['INV-0001', 'INV-0002'],
    [],
  ]);

  // This one is dated 25 days ago and its copy on the portal 35, ten days apart. It has to be
  // found, so the number of entered invoices stays at two.
  const old = world.queue.add({ status: 'approved' });
  Object.assign(old.document, { dateTimeIssued: new Date(Date.now() - 25 * DAY).toISOString() });
  sent.all.unshift(past(35, old.internal_id));
  await run();
  expect(statuses()).toEqual(['valid', 'valid', 'valid']);
  expect(entered()).toHaveLength(2);
});

test('an account that may not see drafts enters invoices', async () => {
  // readDrafts takes a 403 as the end of the drafts and not as a failure, so the run goes on to
  // submit.
  world.portal.gateway.override(/documents\/drafts$/, { status: 403 });
  await run();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});

test('what is read as a whole is read once for all invoices', async () => {
  const { sent } = world.portal;
  sent.numberFilter = 'never';
  for (let count = 0; count < 18; count++) world.queue.add({ status: 'approved' });
  // Together with the thirteen from the setup the portal now has 1000 documents.
  sent.all.unshift(...Array.from({ length: 987 }, (_, index) => sentDocument(`OLD-${index}`)));
  await run();
  expect(entered()).toHaveLength(19);
  const further = asked.filter((page) => !page.endsWith(' 1'));
  // Eighteen pages beyond a first one, for twenty invoices. Reading nine further pages anew for
  // each of them would make 180.
  expect(further).toHaveLength(2 * 9);
});

test.each([
  ['refuses one call and then no more', 1, 'done', ['valid', 'valid']],
  ['goes on refusing', 1000, 'error', ['signing', 'signing']],
])('a portal that is asked too often and %s', async (_name, refusals, phase, left) => {
  const { sent, gateway } = world.portal;
  Object.assign(sent, { mostRows: 10, numberFilter: 'never' });
  let refused = 0;
  // Only requests for page 2 are counted, as the second condition isn't evaluated for others. One
  // refusal is got over within the run; when they go on, the run ends in an error and leaves both
  // invoices at signing, for the run after restore() to finish.
  const restore = gateway.override(RECENT, ({ query }) =>
    query.pageNo === '2' && refused++ < refusals ? { status: 429 } : undefined,
  );
  await run();
  expect([(await getRun()).phase, statuses()]).toEqual([phase, left]);
  restore();
  await run();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});

test('a list that gives the same page again and again proves nothing', async () => {
  const { sent, gateway } = world.portal;
  Object.assign(sent, { mostRows: 10, isCounted: false });
  const restore = gateway.override(RECENT, (request, own) => {
    // Changed in the request before own() reads it, so that whichever page is asked for, the first
    // one comes back.
    request.query.pageNo = '1';
    return own();
  });
  gateway.override(SEARCH, { status: 404 });
  await run();
  expect(await getRun()).toMatchObject({ phase: 'error', code: 'PORTAL_ERROR' });
  // The run can't tell whether INV-0001 is on a page that it never saw, so it enters neither
  // invoice. A missing record and an empty one both mean that no submission was noted.
  expect([entered(), world.platform.storage.local.records[KEY_SUBMITTED] ?? {}]).toEqual([[], {}]);
  restore();
  await run();
  expect(entered()).toEqual(['INV-0002']);
});

test('the owner is left to look only for what no list of the portal has', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { sent, gateway } = world.portal;
  sent.numberFilter = 'never';
  // INV-0002 reaches the portal, but the run gets a 504 and can't know that. The later run has to
  // find it in the lists instead of sending it again or leaving it open.
  const restore = gateway.override(/documentsubmissions/, (_request, own) => {
    own();
    return { status: 504 };
  });
  await run();
  restore();
  world.page = 'the next one';
  vi.setSystemTime(Date.now() + 31 * 60_000);
  world.portal.login = newLogin();
  await run();
  // Ahead of the expectation, so that a failing one doesn't leave the date faked.
  vi.useRealTimers();
  expect([entered(), statuses()]).toEqual([['INV-0002'], ['valid', 'valid']]);
});
