import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  inParts,
  MINUTE,
  PARTS,
  RUNS_AFTER,
  runIntoTrouble,
  standStill,
  startWorker,
  type Trouble,
  withSlowPortal,
} from '../../tests/fakes/troubled-run';
import { KEY_SUBMITTED, type SubmittedRecord } from '../submissions/records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

beforeEach(standStill);

/** Here, so that no test waits for the code to be compiled. */
let worker = await startWorker();

const SUBMIT = '/api/v1/documentsubmissions/ui';

test.each(
  inParts<[name: string, trouble: Trouble, unclear: string]>([
    ['the worker ends before any write or request', { hasEffect: false, endsWorker: true }, ''],
    ['the worker ends after any write or request', { hasEffect: true, endsWorker: true }, ''],
    [
      "the worker ends before any write or request, and the portal's page with it",
      { hasEffect: false, endsWorker: true, closesPage: true },
      `script fetch ${SUBMIT}`,
    ],
    ['any write or request fails', { hasEffect: false, endsWorker: false }, `POST ${SUBMIT}`],
    ['the answer to any write or request is lost', { hasEffect: true, endsWorker: false }, ''],
  ]),
)(
  'part %i: two invoices reach the portal once when %s',
  async (first, _name, trouble, unclear) => {
    worker = await startWorker();
    for (let nth = first; ; nth += PARTS) {
      const world = withSlowPortal();
      const invoices = [1, 2].map(() => world.queue.add({ status: 'approved' }));
      const step = await runIntoTrouble(world, worker, nth, trouble);
      if (!step) break;
      if (trouble.endsWorker) worker = await startWorker();
      const statuses = () => invoices.map(({ status }) => status).join();
      for (let after = 0; after < RUNS_AFTER && statuses() !== 'valid,valid'; after++) {
        vi.setSystemTime(Date.now() + 11 * MINUTE);
        await worker.run(world);
      }
      const copies = world.portal.sent.all.map(({ internalId }) => internalId);
      if (copies.length) {
        expect([copies.join(), statuses()], `${nth} ${step}`).toEqual(['INV-0001,INV-0002', 'valid,valid']);
        continue;
      }
      // Nobody can know that they never left, so they are the owner's, and not sent again.
      expect(step, `${nth}`).toBe(unclear);
      const records = world.platform.storage.local.records[KEY_SUBMITTED] as Record<string, SubmittedRecord>;
      const problems = Object.values(records).map(({ problem }) => problem);
      expect(problems).toEqual(['NEEDS_ATTENTION', 'NEEDS_ATTENTION']);
      expect(Object.keys(world.platform.notifications.shown)).toContain('qv-attn-INV-0002');
    }
  },
  30_000,
);
