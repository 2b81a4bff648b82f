import 'fake-indexeddb/auto';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OwnCompany, ServedCompany } from '../../tests/fakes/companies';
import { startOwnDevice } from '../../tests/fakes/devices';
import { fakeRunWorld } from '../../tests/fakes/run';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

/**
 * Two devices of a company hold the same invoices, and runs of both meet several troubles at once, in random
 * order. What came of it is judged from outside: by the portal's own records.
 */

/** What happens at one write or request of a run: the nth whose name has this in it. */
const aTrouble = fc.record({
  at: fc.constantFrom(
    '',
    'write',
    'write quorvalen_submitted',
    'write quorvalen_local_queue',
    '/account/',
    'POST /api/v1/documentsubmissions',
    'GET /api/v1/documents/recent',
  ),
  nth: fc.integer({ min: 1, max: 12 }),
  kind: fc.constantFrom(
    'fails',
    'answer lost',
    'worker ends before',
    'worker ends after',
    'other device runs',
    'time passes',
  ),
});

const device = fc.nat(1);
const doing = <Name extends string>(name: Name) => fc.constant(name);
const aStep = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({ do: doing('run'), device, troubles: fc.array(aTrouble, { maxLength: 3 }) }),
  },
  { weight: 2, arbitrary: fc.record({ do: doing('wait'), minutes: fc.constantFrom(2, 11, 31) }) },
  { weight: 2, arbitrary: fc.record({ do: doing('approve'), device }) },
  {
    weight: 1,
    arbitrary: fc.record({
      do: doing('judge'),
      verdict: fc.constantFrom('Valid' as const, 'Invalid' as const, 'Submitted' as const),
    }),
  },
  { weight: 1, arbitrary: fc.record({ do: doing('lag'), minutes: fc.constantFrom(0, 15) }) },
  { weight: 1, arbitrary: fc.record({ do: doing('set clock'), minutes: fc.constantFrom(-120, 45) }) },
  { weight: 1, arbitrary: fc.record({ do: doing('token'), device, isOut: fc.boolean() }) },
  { weight: 1, arbitrary: fc.record({ do: doing('close page'), device }) },
);
const schedules = fc.array(aStep, { minLength: 3, maxLength: 12, size: 'max' });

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

test.each([
  ['the devices themselves', OwnCompany],
  ['the account server', ServedCompany],
])(
  'each document of a company stands on the portal once, whatever comes together: kept by %s',
  async (_name, Company) => {
    await fc.assert(
      fc.asyncProperty(schedules, async (schedule) => {
        const company = new Company();
        await company.open();
        for (const step of schedule) await company.take(step);
        await company.settle();
        const { found, expected } = company.outcome();
        expect(found, company.log.join('\n')).toEqual(expected);
      }),
      { numRuns: 8, seed: 7, endOnFailure: true },
    );
  },
  60_000,
);
