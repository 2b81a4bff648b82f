import { vi } from 'vitest';
import { corrected } from '../../src/localfirst/invoice/edit-invoice';
import type { SentReceipt, SentReceipts } from '../world/tax-portal/gateway/receipts';
import { newLogin } from '../world/tax-portal/login';
import { atRightTime, goByClock } from './clock';
import { type Device, type OwnDevice, startDevice, startOwnDevice, worldOfSecond } from './devices';
import { loseLocks, onOtherComputer } from './locks';
import { fakeRunWorld, type RunWorld } from './run';
import { shopDocument } from './shop-document';

const MINUTE = 60_000;

/** What becomes of what stands on the portal; a buyer refuses valid invoices. */
type Verdict = 'Valid' | 'Invalid' | 'Submitted' | 'Rejected';

export interface Trouble {
  at: string;
  nth: number;
  kind:
    | 'fails'
    | 'answer lost'
    | 'refuses'
    | 'page before'
    | 'page after'
    | 'worker ends before'
    | 'worker ends after'
    | 'other device runs'
    | 'time passes'
    | 'login ends'
    | 'storage is full';
}

export type Step =
  | { do: 'run'; device: number; troubles: readonly Trouble[] }
  | {
      do: 'approve' | 'answer' | 'change kind' | 'change till' | 'close page' | 'back up' | 'restore';
      device: number;
    }
  | { do: 'hear of change'; device: number; quantity: number }
  | { do: 'wait' | 'lag'; minutes: number }
  | { do: 'refuse known'; as: SentReceipts['knownAs'] }
  | { do: 'set clock'; device: number; minutes: number }
  | { do: 'move'; isServed: boolean }
  | { do: 'judge'; verdict: Verdict }
  | { do: 'token'; device: number; isOut: boolean };

/** What the portal's page asks, it asks without the worker. */
const isOfPage = (name: string) => /^\w+ \/api\/v1/i.test(name);
const plain: RunWorld['step'] = (_name, effect) => effect();
const nothingMore = new Promise<never>(() => undefined);

/** A company with two devices, to which anything may happen; an empty portal knows its documents by number. */
abstract class Company<Kind extends Device> {
  devices: Kind[] = [];
  /** How many minutes each device's clock is ahead. */
  private readonly clocks = [0, 0];
  private snapshot?: Record<string, unknown>;
  /** What happened, for whoever reads a failure. */
  readonly log: string[] = [];

  protected abstract start(world: RunWorld): Promise<Kind>;
  protected abstract fill(): Promise<void>;
  /** Its account goes over to the account server's queue, or comes back. */
  protected async move(_isServed: boolean) {}
  /** What a device reads of a sale that its source has changed. */
  protected async hearOfChange(_device: Kind, _quantity: number) {}
  /** The owner has what was refused entered again. */
  protected abstract approve(device: Kind): Promise<void>;
  /** His e-receipts come from another point of sale. */
  protected changeTill(_device: Kind) {}
  /** He makes an invoice of an e-receipt, or the reverse. */
  protected async changeKind(_device: Kind) {}
  abstract outcome(): { found: object; expected: object };

  async open() {
    const first = await this.start(fakeRunWorld());
    this.devices = [first, await this.start(worldOfSecond(first))];
    this.portal.sent.verdict = 'Valid';
    this.lag(15);
    await this.fill();
  }

  get portal() {
    return this.devices[0]!.world.portal;
  }

  async take(step: Step) {
    this.log.push(JSON.stringify(step));
    if (step.do === 'wait') await this.wait(step.minutes);
    if (step.do === 'judge') this.judge(step.verdict);
    if (step.do === 'lag') this.lag(step.minutes);
    if (step.do === 'refuse known') this.portal.receipts.knownAs = step.as;
    if (step.do === 'move') await this.move(step.isServed);
    if (!('device' in step)) return;
    const device = this.devices[step.device]!;
    if (step.do === 'set clock') this.clocks[step.device] = step.minutes;
    if (step.do === 'run') await this.run(step.device, step.troubles);
    if (step.do === 'approve') await this.at(device, () => this.approve(device));
    if (step.do === 'hear of change') await this.at(device, () => this.hearOfChange(device, step.quantity));
    if (step.do === 'answer') await this.at(device, () => this.answer(device));
    if (step.do === 'change kind') await this.at(device, () => this.changeKind(device));
    if (step.do === 'change till') this.changeTill(device);
    if (step.do === 'token') device.world.signError = step.isOut ? 'TOKEN_NOT_READY' : '';
    if (step.do === 'back up') this.snapshot = structuredClone(device.world.platform.storage.local.records);
    if (step.do === 'restore' && this.snapshot) await device.restore(this.snapshot);
    if (step.do === 'close page') device.world.page += '+';
  }

  /** The portal's lists have what they are given so much later. */
  private lag(minutes: number) {
    for (const documents of [this.portal.sent, this.portal.receipts]) documents.lagMs = minutes * MINUTE;
  }

  protected async wait(minutes: number) {
    this.pass(minutes);
  }

  protected pass(minutes: number) {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    this.portal.login = newLogin();
  }

  /** Lets a device do something by its own clock; a worker that ends in it never gives the clock back. */
  protected async at<T>(device: Kind, work: () => Promise<T>, former: number = 0): Promise<T> {
    goByClock(this.clocks[this.devices.indexOf(device)]! * MINUTE);
    try {
      return await work();
    } finally {
      goByClock(former * MINUTE);
    }
  }

  protected judge(verdict: Verdict) {
    const { sent, receipts } = this.portal;
    for (const document of sent.all) if (document.status === 'Submitted') document.status = verdict;
    sent.verdict = verdict;
    const judged = new Map(receipts.batches.flat().map((one) => [one, receipts.statusOf(one)]));
    for (const [receipt, status] of judged)
      if (status === 'Submitted') judged.set(receipt, verdict === 'Rejected' ? 'Valid' : verdict);
    receipts.statusOf = (receipt) => judged.get(receipt) ?? 'Submitted';
  }

  private set step(step: RunWorld['step']) {
    for (const { world } of this.devices) world.step = step;
  }

  private async run(which: number, troubles: readonly Trouble[]) {
    const device = this.devices[which]!;
    const left = troubles.map((trouble) => ({ ...trouble }));
    let others: Promise<unknown> | undefined;
    let hasEnded = false;
    let isFull = false;
    let end: () => void = () => undefined;
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    const meet = async (kind: Trouble['kind'], name: string, effect: () => Promise<unknown>) => {
      if (kind === 'fails') throw new TypeError(`Trouble: ${name}`);
      if (kind === 'answer lost') {
        await effect();
        if (/^(POST|GET|PUT)/.test(name)) return new Response('Bad gateway', { status: 502 });
        throw new Error(`Trouble: ${name}`);
      }
      if (kind === 'refuses')
        return isOfPage(name) ? new Response('{"errors":["No"]}', { status: 400 }) : effect();
      // A gateway answers in the portal's place, before the request gets there or after.
      if (kind === 'page before' || kind === 'page after') {
        const answer = isOfPage(name) && kind === 'page before' ? undefined : await effect();
        return isOfPage(name) ? new Response('<html>Request Rejected</html>') : answer;
      }
      if (kind === 'login ends') {
        if (!isOfPage(name)) return effect();
        this.portal.login = null;
        return new Response('{}', { status: 401 });
      }
      if (kind === 'storage is full') {
        isFull = true;
        throw new Error('Trouble: no space is left');
      }
      if (kind === 'time passes') this.pass(4);
      if (kind === 'other device runs') {
        this.step = plain;
        const other = this.devices[1 - which]!;
        others = onOtherComputer(() => this.at(other, () => other.run(), this.clocks[which]));
        await others;
        this.step = step;
      }
      if (!kind.startsWith('worker ends') || isOfPage(name)) return effect();
      hasEnded = true;
      if (kind === 'worker ends after') await effect();
      device.end();
      loseLocks();
      end();
      return nothingMore;
    };
    const step: RunWorld['step'] = async (name, effect) => {
      if (hasEnded) return isOfPage(name) ? effect() : nothingMore;
      if (isFull && name.startsWith('write')) throw new Error('Trouble: no space is left');
      const met = left.filter(({ at }) => name.includes(at)).filter((trouble) => --trouble.nth === 0);
      for (const { kind } of met) this.log.push(`  ${kind}: ${name}`);
      return met[0] ? meet(met[0].kind, name, effect) : effect();
    };
    this.step = step;
    await this.at(device, () => Promise.race([device.run(), ended]));
    // What a device tells of its invoices goes out beside its run.
    await others;
    this.step = plain;
    // The browser ends an idle worker, too: its memory may hold what it could not store.
    if (hasEnded || isFull) this.devices[which] = await this.start(device.world);
    delete device.world.platform.storage.local.records.quorvalen_run_lock;
  }

  /** The troubles are over: what is open comes to its end. */
  async settle() {
    this.lag(0);
    this.judge('Valid');
    for (const { world } of this.devices) world.signError = '';
    for (let round = 0; round < 8; round++) {
      // What the owner answered before must have counted, too.
      if (round === 2) await this.move(false);
      // Longer than one device leaves a sale to another.
      this.pass(round === 4 ? 25 * 60 : 31);
      for (const device of this.devices) {
        await this.at(device, async () => {
          await this.answer(device);
          await this.approve(device);
          await device.run();
        });
      }
    }
  }

  /** He looks for all that was lost, as what his row shows, and says what the portal's lists have at that moment. */
  private async answer(device: Kind) {
    const { sent, receipts } = this.portal;
    const listed = await atRightTime(async () => [...sent.listed(), ...receipts.listed()]);
    const isListed = (one: (typeof listed)[number]) => listed.includes(one);
    for (const { id, internal_id, buyer_name, doc_kind, issued_at } of device.lost()) {
      const isReceipt = doc_kind === 'receipt' && this.liveReceipts(isListed).includes(internal_id ?? '');
      // He knows his own document when he sees it.
      const invoice = this.live()
        .filter(isListed)
        .find(
          ({ internalId, buyer, dateTimeIssued }) =>
            doc_kind !== 'receipt' &&
            internalId === internal_id &&
            buyer === buyer_name &&
            Date.parse(dateTimeIssued) === Date.parse(issued_at ?? ''),
        );
      const answer = await device.answer(id, isReceipt || invoice !== undefined, invoice?.uuid);
      // It went as another kind of document than he is asked for.
      if (!answer.ok && ['NOT_LISTED', 'OTHER_DOCUMENT'].includes(answer.error))
        await device.answer(id, false);
    }
    await device.rest();
  }

  /** The numbers of the receipts that count on the portal. */
  protected liveReceipts(counts: (receipt: SentReceipt) => boolean = () => true): string[] {
    const { receipts } = this.portal;
    const live = receipts.batches.flat().filter((one) => receipts.statusOf(one) !== 'Invalid');
    return live.filter(counts).map(({ header }) => header.receiptNumber);
  }

  /** The documents that count on the portal. */
  protected live() {
    return this.portal.sent.all.filter(({ status }) => status !== 'Invalid');
  }
}

interface Till {
  device_serial: string;
}

/** Of two rents that have the same number, since it begins anew. */
const MONTHS = ['2025-12', '2026-01'];

/** Its devices keep the invoices; two different ones have the same number. */
export class OwnCompany extends Company<OwnDevice> {
  protected start = startOwnDevice;

  protected async fill() {
    for (const [index, { queue, world }] of this.devices.entries()) {
      const { records } = world.platform.storage.local;
      records.quorvalen_local_settings = { pos: { device_serial: `POS-${index}` } };
      const add = (
        id: string,
        internal_id: string,
        name: string,
        doc_kind = 'invoice',
        dateTimeIssued = '2026-03-01 10:20:30',
      ) => {
        const document = {
          ...shopDocument(internal_id),
          dateTimeIssued,
          receiver: { type: 'P', id: '', name },
        };
        return queue.put({ id, internal_id, doc_kind, source: 'woo', document });
      };
      await add('A-1', 'A-1', 'Mona');
      await add('A-2', 'A-2', 'Mona');
      await queue.put({
        id: 'C-1',
        internal_id: 'C-1',
        doc_kind: 'invoice',
        source: 'woo',
        document: { ...shopDocument('C-1'), documentType: 'c', references: ['A-1'] },
      });
      await add(`N-5 ${index}`, 'N-5', `Buyer ${index}`);
      await add(`1 ${MONTHS[index]}`, '1', 'Mona', 'invoice', `${MONTHS[index]}-02 09:00:00`);
      await add('R-1', 'R-1', '', 'receipt');
      await add('S-1', 'S-1', '', 'receipt');
      if (index === 1) await this.changeKind(this.devices[1]!);
      for (const { id } of queue.items()) await queue.approve(id);
    }
  }

  /** Its credit note would wait for good. */
  protected override judge(verdict: Verdict) {
    super.judge(verdict === 'Rejected' ? 'Valid' : verdict);
  }

  protected override async move(isServed: boolean) {
    for (const device of this.devices) await device.move(isServed);
  }

  protected override async hearOfChange({ queue }: OwnDevice, quantity: number) {
    const { lines, ...document } = shopDocument('A-2');
    const changed = { ...document, lines: lines.map((line) => ({ ...line, quantity: String(quantity) })) };
    const given = { id: 'A-2', internal_id: 'A-2', source: 'woo', recallable: true };
    const source_total = { total: quantity * 38, currency: 'EGP', rounding: 0.02 };
    await queue.put({ ...given, document: changed, source_total });
  }

  protected async approve({ queue, isInSight }: OwnDevice) {
    if (!isInSight()) return;
    for (const { id, status, error_text = '' } of queue.items())
      if (['review', 'invalid', 'rejected'].includes(status) && !error_text.startsWith('NUMBER_TAKEN'))
        await queue.approve(id);
  }

  protected override changeTill({ world }: OwnDevice) {
    const settings = world.platform.storage.local.records.quorvalen_local_settings as { pos: Till };
    settings.pos = { device_serial: `${settings.pos.device_serial}+` };
  }

  protected override async changeKind({ queue }: OwnDevice) {
    await queue.updateItem('S-1', (item) =>
      corrected(item, { doc_kind: item.doc_kind === 'receipt' ? 'invoice' : 'receipt' }),
    );
  }

  outcome() {
    const invoices = this.live().map(({ internalId }) => internalId);
    const receipts = this.liveReceipts();
    const sale = [...invoices, ...receipts].filter((number) => number === 'S-1');
    const isOther = (number: string) => number !== 'S-1';
    const winner = this.live().find(({ internalId }) => internalId === 'N-5')?.buyer;
    const rent = this.live().find(({ internalId }) => internalId === '1')?.dateTimeIssued ?? '';
    const told = (isOnPortal: boolean) => (isOnPortal ? 'valid' : 'rejected');
    const total = this.live().find(({ internalId }) => internalId === 'A-2')?.total ?? 0;
    // One that had read the change before it learned that the other had entered the sale as it was.
    const toldOfChanged = this.devices.map(({ queue }) => {
      const own = queue.item('A-2')?.document as { totalAmount?: number } | undefined;
      return told(Math.abs((own?.totalAmount ?? 0) - total) < 1);
    });
    return {
      found: {
        invoices: invoices.filter(isOther).sort(),
        receipts: receipts.filter(isOther),
        sale,
        told: this.devices.map(statusesOf),
      },
      expected: {
        invoices: ['1', 'A-1', 'A-2', 'C-1', 'N-5'],
        receipts: ['R-1'],
        sale: ['S-1'],
        told: MONTHS.map((month, index) => [
          told(rent.startsWith(month)),
          'valid',
          toldOfChanged[index],
          'valid',
          told(winner === `Buyer ${index}`),
          'valid',
          'valid',
        ]),
      },
    };
  }
}

/** The table shows news of a sale first. Receipts that were taken count as valid. */
const statusesOf = ({ queue }: OwnDevice) =>
  ['1', 'A-1', 'A-2', 'C-1', 'N-5', 'R-1', 'S-1'].map((number) => {
    const item = queue.items().find(({ internal_id }) => internal_id === number);
    return item?.doc_kind === 'receipt' && item.status === 'submitted' ? 'valid' : item?.status;
  });

/** The account server keeps its invoices. */
export class ServedCompany extends Company<Device> {
  protected start = startDevice;
  private get items() {
    return this.devices[0]!.world.queue.items;
  }

  protected async fill() {
    // No clock that is set back makes them invoices of the future.
    const issued_at = new Date(Date.now() - 7 * 24 * 60 * MINUTE).toISOString();
    for (let count = 0; count < 2; count++) {
      const { document } = this.devices[0]!.world.queue.add({ status: 'approved', issued_at });
      Object.assign(document, { dateTimeIssued: issued_at });
    }
  }

  /** An invoice that may be on the portal stays with a device whose runs renew its claim. */
  protected override async wait(minutes: number) {
    for (let passed = 0; passed < minutes; passed += 5) {
      this.pass(5);
      for (const device of this.devices) await this.at(device, () => device.run('feed'));
    }
  }

  protected async approve() {
    for (const item of this.items)
      if (['invalid', 'failed'].includes(item.status))
        Object.assign(item, { status: 'approved', eta_uuid: '' });
  }

  outcome() {
    const live = this.live();
    const toTell = ({ internal_id }: { internal_id: string }) =>
      live.find(({ internalId }) => internalId === internal_id)?.status === 'Rejected'
        ? 'cancelled'
        : 'valid';
    return {
      found: {
        invoices: live.map(({ internalId }) => internalId).sort(),
        told: this.items.map(({ status }) => status),
      },
      expected: { invoices: ['INV-0001', 'INV-0002'], told: this.items.map(toTell) },
    };
  }
}
