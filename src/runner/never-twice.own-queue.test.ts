import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { shopDocument } from '../../tests/fakes/shop-document';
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
import { KEY_Q_ITEMS } from '../queue/records';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

beforeEach(standStill);

/** Here, so that no test waits for the code to be compiled. */
let worker = await startWorker();

test.each(
  inParts<[string, Trouble]>([
    ['the worker ends after any write or request', { hasEffect: true, endsWorker: true }],
    ['the answer to any write or request is lost', { hasEffect: true, endsWorker: false }],
  ]),
)(
  "part %i: two invoices of the device's own queue reach the portal once when %s",
  async (first, _name, trouble) => {
    for (let nth = first; ; nth += PARTS) {
      const world = withSlowPortal();
      worker = await startWorker();
      const queue = worker.openOwnQueue(world);
      const order = (id: string, quantity = '3') => {
        const { lines, ...document } = shopDocument(id);
        const changed = { ...document, lines: lines.map((line) => ({ ...line, quantity })) };
        return { id, internal_id: id, doc_kind: 'invoice', recallable: true, document: changed };
      };
      for (const id of ['A-1', 'A-2']) {
        await queue.put(order(id));
        await queue.approve(id);
      }
      const step = await runIntoTrouble(world, worker, nth, trouble);
      if (!step) break;
      if (trouble.endsWorker) worker = await startWorker();
      // Its source changes one of them, which its owner approves anew if it hasn't left.
      const present = worker.openOwnQueue(world);
      await present.put(order('A-2', '4'));
      if (present.item('A-2')?.status === 'review') await present.approve('A-2');
      const { records } = world.platform.storage.local;
      const rows = () => Object.values(records[KEY_Q_ITEMS] as Record<string, { status: string }>);
      const isThrough = () => rows().every(({ status }) => status === 'valid');
      for (let after = 0; after < RUNS_AFTER && !isThrough(); after++) {
        vi.setSystemTime(Date.now() + 11 * MINUTE);
        worker.openOwnQueue(world);
        await worker.run(world);
      }
      const copies = world.portal.sent.all.map(({ internalId }) => internalId);
      expect(copies, `${nth} ${step}`).toHaveLength(2);
      expect([copies.includes('A-1'), copies.includes('A-2'), isThrough()], `${nth} ${step}`).not.toContain(
        false,
      );
    }
  },
  60_000,
);
