import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';
import { loseLocks } from '../fakes/locks';
import { fakeRunWorld, type RunWorld } from '../fakes/run';
import { newLogin } from '../world/tax-portal/login';
import { WooShop } from '../world/woo-shop';
import { Accountant, type Paper, type Sale } from './accountant';
import type { Idle } from './idle';

const MINUTE = 60_000;
const BEGIN = Date.parse('2026-12-28T08:00:00Z');
/** The keys of a test need no strength. */
const QUICKLY = { iterations: 1000 };
const LINKED = { linked: true, email: '', checked_at: 1, company_id: '12', local_first: true };

/** An owner with his shop, his computer and the tax portal, on a clock that moves by his life alone. */
export class Life {
  readonly accountant = new Accountant();
  readonly shop = new WooShop();
  readonly orders: { id: number; sale: Sale; isRefunded: boolean }[] = [];
  /** Invoices that the owner cancelled to copy them, by their ids. */
  readonly toCopy = new Set<string>();
  world!: RunWorld;
  computer!: typeof import('./computer');
  /** The portal takes the next submission, and nobody hears of it. */
  losesAnswer: boolean = false;

  constructor(readonly idle: Idle) {}

  async begin(): Promise<void> {
    vi.setSystemTime(BEGIN);
    await this.takeComputer(fakeRunWorld({ sources: [this.shop] }));
    this.portal.sent.verdict = 'Valid';
    const { url: store_url, consumerKey: consumer_key, consumerSecret: consumer_secret } = this.shop;
    const params = { kind: 'woo', store_url, consumer_key, consumer_secret, since: this.now };
    await this.computer.send('local-connect-save', { params });
    await this.idle.rest();
  }

  /** A new one, linked to the owner's account. */
  private async takeComputer(world: RunWorld): Promise<void> {
    vi.stubGlobal('indexedDB', new IDBFactory());
    loseLocks();
    this.world = world;
    world.platform.storage.local.records.quorvalen_account = LINKED;
    world.step = async (name, effect) => {
      const answer = await effect();
      if (!this.losesAnswer || !name.startsWith('POST /api/v1/documentsubmissions')) return answer;
      this.losesAnswer = false;
      return new Response('Bad gateway', { status: 502 });
    };
    await this.start();
  }

  /** The browser starts, and opens the main page. */
  async start(): Promise<void> {
    vi.resetModules();
    this.computer = await import('./computer');
    await this.computer.start(this.world.platform);
    await this.idle.rest();
    await this.computer.backup.resumeRestore();
    await this.computer.backup.autoRestoreFromCloudIfEmpty();
    await this.idle.rest();
  }

  /** The old one is lost, soon after it has backed up; the owner's browser brings what it syncs. */
  async replaceComputer(): Promise<void> {
    await this.computer.backup.autoBackup('', 'action', QUICKLY);
    const { portal, account, platform } = this.world;
    const world = fakeRunWorld({ portal, account, sources: [this.shop] });
    world.platform.storage.sync.records = structuredClone(platform.storage.sync.records);
    await this.takeComputer(world);
  }

  get portal() {
    return this.world.portal;
  }

  get now(): string {
    return new Date().toISOString().slice(0, 19);
  }

  get month(): string {
    return this.now.slice(0, 7);
  }

  /** From one thing to the next. */
  goOn(): void {
    vi.setSystemTime(Date.now() + MINUTE / 3);
  }

  /** The browser rings each alarm once, however long it was away. */
  async pass(minutes: number): Promise<void> {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    this.portal.login = newLogin();
    const { alarms } = this.world.platform;
    const due = (await alarms.getAll()).filter(({ scheduledTime }) => scheduledTime <= Date.now());
    for (const { name, periodInMinutes } of due) {
      await (periodInMinutes ? alarms.create(name, { periodInMinutes }) : alarms.clear(name));
      this.computer.ring(name);
      await this.idle.rest();
    }
  }

  endTroubles(): void {
    const { sent } = this.portal;
    Object.assign(sent, { lagMs: 0, verdict: 'Valid' });
    for (const document of sent.all) if (document.status === 'Submitted') document.status = 'Valid';
    this.losesAnswer = false;
  }

  /** What the portal's list shows by now. */
  listed() {
    const { sent } = this.portal;
    return sent.look().filter(({ submittedAt }) => Date.now() - submittedAt >= sent.lagMs);
  }

  /** What the accountant has to say of portal and books. */
  async audit(): Promise<string[]> {
    const standing = this.portal.sent.look().filter(({ status }) => ['Valid', 'Submitted'].includes(status));
    const declared = standing.map(({ document, typeName }): Paper => {
      const { invoiceLines, netAmount, dateTimeIssued } = JSON.parse(document);
      const net = typeName === 'c' ? -netAmount : netAmount;
      return { goods: invoiceLines[0].description, net, month: dateTimeIssued.slice(0, 7) };
    });
    const faults = this.accountant.objections(declared);
    const [fromDate, toDate] = [new Date(BEGIN).toISOString().slice(0, 7), this.month];
    await this.computer.send('portal-archive-sync', { fromDate, toDate });
    for (const month of new Set([fromDate, toDate]))
      faults.push(...this.accountant.corrections(month, declared, await this.computer.monthOf(month)));
    return faults;
  }
}
