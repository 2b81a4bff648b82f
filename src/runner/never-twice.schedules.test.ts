import 'fake-indexeddb/auto';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OwnCompany, ServedCompany, type Step } from '../../tests/fakes/companies';
import { startOwnDevice } from '../../tests/fakes/devices';
import { fakeRunWorld } from '../../tests/fakes/run';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

/**
 * Two devices of a company hold the same invoices, and runs of both meet several troubles at once, in random
 * order. What came of it is judged from outside: by the portal's own records.
 */

/** Writes and requests of a run by what their names hold, and how many of them it makes at the most. */
const PLACES = [
  ['write', 30],
  ['write quorvalen_submitted', 4],
  ['write quorvalen_local_queue', 8],
  ['/account/', 12],
  ['POST /api/v1/documentsubmissions', 1],
  ['GET /api/v1/documents/recent', 4],
  ['PUT /api/v1/pipeline', 3],
  ['POST /api/v1/receiptbulksubmissions', 1],
  ['GET /api/v1/receipts/recent', 2],
] as const;
const aPlace = fc.oneof(
  ...PLACES.map(([at, most]) => fc.record({ at: fc.constant(at), nth: fc.integer({ min: 1, max: most }) })),
);
const aKind = fc.constantFrom(
  'fails' as const,
  'answer lost' as const,
  'refuses' as const,
  'page before' as const,
  'page after' as const,
  'worker ends before' as const,
  'worker ends after' as const,
  'other device runs' as const,
  'time passes' as const,
  'login ends' as const,
  'storage is full' as const,
);
const aTrouble = fc.tuple(aPlace, aKind).map(([place, kind]) => ({ ...place, kind }));

const device = fc.nat(1);
const doing = <Name extends string>(name: Name) => fc.constant(name);
const aStep = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({ do: doing('run'), device, troubles: fc.array(aTrouble, { maxLength: 3 }) }),
  },
  { weight: 2, arbitrary: fc.record({ do: doing('wait'), minutes: fc.constantFrom(2, 11, 31, 24 * 60) }) },
  { weight: 2, arbitrary: fc.record({ do: doing('approve'), device }) },
  { weight: 2, arbitrary: fc.record({ do: doing('answer'), device }) },
  { weight: 2, arbitrary: fc.record({ do: doing('change kind'), device }) },
  {
    weight: 1,
    arbitrary: fc.record({
      do: doing('judge'),
      verdict: fc.constantFrom(
        'Valid' as const,
        'Invalid' as const,
        'Submitted' as const,
        'Rejected' as const,
      ),
    }),
  },
  { weight: 1, arbitrary: fc.record({ do: doing('lag'), minutes: fc.constantFrom(0, 15, 90) }) },
  {
    weight: 1,
    arbitrary: fc.record({
      do: doing('refuse known'),
      as: fc.constantFrom('named' as const, 'duplicate' as const, 'out of order' as const),
    }),
  },
  { weight: 1, arbitrary: fc.record({ do: doing('change till'), device }) },
  {
    weight: 2,
    arbitrary: fc.record({ do: doing('set clock'), device, minutes: fc.constantFrom(-120, -15, -6, 0, 45) }),
  },
  { weight: 1, arbitrary: fc.record({ do: doing('move'), isServed: fc.boolean() }) },
  { weight: 1, arbitrary: fc.record({ do: doing('token'), device, isOut: fc.boolean() }) },
  {
    weight: 2,
    arbitrary: fc.record({ do: doing('hear of change'), device, quantity: fc.constantFrom(3, 4) }),
  },
  { weight: 1, arbitrary: fc.record({ do: doing('close page'), device }) },
  { weight: 1, arbitrary: fc.record({ do: doing('back up'), device }) },
  { weight: 1, arbitrary: fc.record({ do: doing('restore'), device }) },
);
const schedules = fc.array(aStep, { minLength: 3, maxLength: 12, size: 'max' });

/** Without an answer, a page or the portal's list, only the claim of a device with a slow clock holds off the other. */
const SLOW_CLOCK: Step[] = [
  { do: 'set clock', device: 0, minutes: -15 },
  {
    do: 'run',
    device: 0,
    troubles: [{ at: 'POST /api/v1/documentsubmissions', nth: 1, kind: 'answer lost' }],
  },
  { do: 'close page', device: 0 },
  { do: 'wait', minutes: 31 },
];

/** What a device learns late of an invalid invoice, the other has entered anew by then. */
const LATE_ANSWER: Step[] = [
  { do: 'judge', verdict: 'Invalid' },
  { do: 'lag', minutes: 0 },
  {
    do: 'run',
    device: 1,
    troubles: [{ at: 'write quorvalen_submitted', nth: 4, kind: 'worker ends after' }],
  },
  { do: 'run', device: 0, troubles: [] },
];

/** A device wants its invalid receipt sent anew, and the other has made an invoice of the sale and entered it by then. */
const LATE_APPROVAL: Step[] = [
  { do: 'run', device: 0, troubles: [] },
  { do: 'judge', verdict: 'Invalid' },
  { do: 'run', device: 1, troubles: [] },
  { do: 'judge', verdict: 'Valid' },
  { do: 'wait', minutes: 24 * 60 },
  { do: 'run', device: 1, troubles: [] },
  { do: 'answer', device: 1 },
  { do: 'run', device: 0, troubles: [] },
  { do: 'approve', device: 0 },
  { do: 'run', device: 0, troubles: [] },
];

/** The portal has receipts of which neither answer nor list tells, and its owner can't see them when he is asked. */
const UNSEEN_RECEIPTS: Step[] = [
  { do: 'lag', minutes: 90 },
  { do: 'refuse known', as: 'duplicate' },
  {
    do: 'run',
    device: 0,
    troubles: [{ at: 'POST /api/v1/receiptbulksubmissions', nth: 1, kind: 'answer lost' }],
  },
  { do: 'close page', device: 0 },
  { do: 'change till', device: 0 },
  { do: 'answer', device: 0 },
  { do: 'run', device: 1, troubles: [] },
  { do: 'wait', minutes: 31 },
  { do: 'answer', device: 0 },
  { do: 'answer', device: 1 },
];

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const KNOWN: [Step[]][] = [[SLOW_CLOCK], [LATE_ANSWER], [LATE_APPROVAL], [UNSEEN_RECEIPTS]];

test.each([
  ['in known schedules, kept by the devices themselves', OwnCompany, KNOWN, KNOWN.length],
  ['kept by the devices themselves', OwnCompany, [], 5],
  ['kept by the account server', ServedCompany, KNOWN, 8],
])(
  'each document of a company stands on the portal once, whatever comes together: %s',
  async (_name, Company, examples, numRuns) => {
    await fc.assert(
      fc.asyncProperty(schedules, async (schedule) => {
        const company = new Company();
        await company.open();
        for (const step of schedule) await company.take(step);
        await company.settle();
        const { found, expected } = company.outcome();
        expect(found, company.log.join('\n')).toEqual(expected);
      }),
      { numRuns, seed: 7, endOnFailure: true, examples },
    );
  },
  60_000,
);
