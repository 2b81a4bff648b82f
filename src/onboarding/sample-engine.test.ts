/*
 * Checks the sample engine through its controller alone: starting counts, copies, item codes,
 * reset, the sample signature, refusals and what counts as a store. Samples are built inside the
 * tests over new maps, so no approval or signature carries over from one test to the next. The
 * refusals run as a table, with a new sample for each row.
 */
import { expect, test } from 'vitest';
import { bind, type SampleController, type SampleItem } from './sample-engine';

const newSample = () => bind({ store: new Map<string, SampleItem>() });
const statuses = (sample: SampleController) =>
  Object.fromEntries(sample.list().map(({ id, status }) => [id, status]));

test('six documents stand in an empty store, and only what is asked changes them', async () => {
  const sample = newSample();
  expect(sample.summary()).toEqual({
    total: 6,
    ready: 4,
    waiting: 1,
    approved: 0,
    submitted: 0,
    nocode: 1,
  });
  // Both writes hit copies of sample-valid, the first row. If list or get handed out the stored
  // rows, the next check would read 'submitted' or 'changed'.
  sample.list()[0]!.status = 'submitted';
  sample.get('sample-valid')!.item_code = 'changed';
  expect(sample.get('sample-valid')).toMatchObject({ status: 'ready', item_code: 'SAMPLE-ITEM' });

  expect(sample.assignItemCode('sample-nocode', '  EG-1 ')).toMatchObject({
    item_code: 'EG-1',
    status: 'waiting',
  });
  expect(sample.approve('sample-nocode').ok).toBe(true);
  expect((await sample.pin('sample-nocode', 'Ab12')).ok).toBe(true);
  // Another code means another review; what was signed stays on the document until it is signed again.
  expect(sample.assignItemCode('sample-nocode', 'EG-2')).toMatchObject({ status: 'waiting' });
  expect(sample.get('sample-nocode')).toMatchObject({ simulated: true });
  // nocode falls from 1 to 0 once the code is filled in, and waiting is 2 because sample-nocode
  // has joined sample-wait.
  expect(sample.summary()).toMatchObject({ nocode: 0, waiting: 2, submitted: 0 });

  expect(sample.reset()).toEqual({ ok: true, total: 6 });
  expect(statuses(sample)).toEqual(statuses(newSample()));
});

test('the sample signature depends on document and PIN and says what it is', async () => {
  const sample = newSample();
  sample.approve('sample-valid');
  sample.approve('sample-wait');
  const sign = async (id: string, pin: string) => {
    const answer = await sample.pin(id, pin);
    return answer.ok ? answer.signature : answer.error;
  };
  const first = await sign('sample-valid', '1234');
  expect(first).toMatch(/^SAMPLE-NOT-A-SIGNATURE-[0-9a-f]{16}$/);
  // A submitted document may be signed again, and the same id and PIN give the same digest.
  expect(await sign('sample-valid', '1234')).toBe(first);
  expect(await sign('sample-valid', '12345')).not.toBe(first);
  expect(await sign('sample-wait', '1234')).not.toBe(first);
});

type Step = (sample: SampleController) => unknown;
/**
 * In a new sample, sample-valid is ready but not approved. The PIN rows that use it therefore also
 * show that the PIN is checked before the status.
 */
const refusals: [what: string, step: Step, error: string][] = [
  ['approving an unknown document', (sample) => sample.approve('x'), 'NOT_FOUND'],
  ['approving a refused document', (sample) => sample.approve('sample-invalid'), 'NOT_WAITING'],
  ['signing before the approval', (sample) => sample.pin('sample-valid', '1234'), 'NOT_APPROVED'],
  ['a short PIN, whatever the document', (sample) => sample.pin('x', '123'), 'PIN_INVALID'],
  ['a long PIN', (sample) => sample.pin('sample-valid', '1'.repeat(17)), 'PIN_INVALID'],
  ['Arabic digits in the PIN', (sample) => sample.pin('sample-valid', '١٢٣٤'), 'PIN_INVALID'],
  ['a PIN that is no text', (sample) => sample.pin('sample-valid', 1234), 'PIN_INVALID'],
  ['a blank item code', (sample) => sample.assignItemCode('sample-nocode', '  '), 'INVALID_ITEM_CODE'],
];

test.each(refusals)('%s is refused and changes nothing', async (_what, step, error) => {
  const sample = newSample();
  // list returns copies, so a step that altered a stored row could not alter this snapshot as
  // well.
  const before = sample.list();
  // Awaiting a plain value gives the value itself, so one body serves both the synchronous steps
  // and pin.
  expect(await step(sample)).toEqual({ ok: false, error });
  expect(sample.list()).toEqual(before);
});

test('documents that were saved are used as they are; a store must be one', () => {
  const [item] = newSample().list();
  const sample = bind({ store: new Map([['mine', { ...item!, id: 'mine' }]]) });
  // The map is not empty, so nothing is seeded: the total is 1, not 7.
  expect(sample.summary().total).toBe(1);
  expect(() => bind({ store: { size: 0 } as never })).toThrow(new TypeError('store'));
  expect(() => bind(undefined as never)).toThrow(new TypeError('store'));
});
