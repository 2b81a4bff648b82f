import { IDBFactory } from 'fake-indexeddb';
import { vi } from 'vitest';
import { fakeRunWorld, type RunWorld } from '../fakes/run';
import { type SentDocument, sentDocument } from '../world/tax-portal/gateway/sent-documents';
import { newLogin } from '../world/tax-portal/login';
import { WooShop } from '../world/woo-shop';
import { Accountant, type Paper, type Sale } from './accountant';
import type { Invoice } from './computer';
import { layOutEarlier, type Order, type SheetRow } from './earlier-life';
import { CODE, PIECE, VAT } from './goods';
import type { Idle } from './idle';

const MINUTE = 60_000;
const BEGIN = Date.parse('2026-12-28T08:00:00Z');
/** In place of a signature. */
const TYPED = 'typed';
const LINKED = { linked: true, email: '', checked_at: 1, company_id: '12', local_first: true };

type Pages = typeof import('./computer');

/** An owner with his shop, his computer and the tax portal, on a clock that moves by his life alone. */
export class Life {
  readonly accountant = new Accountant();
  readonly shop = new WooShop();
  readonly orders: Order[] = [];
  /** Of his sales that are in a spreadsheet. */
  readonly sheet: SheetRow[] = [];
  /** The portal's ids of what he has typed in his books, by the ids there; empty where the portal doesn't have it. */
  readonly typed = new Map<string, string>();
  /** Invoices that the owner cancelled to copy them, by their ids. */
  readonly toCopy = new Set<string>();
  /** How often he has tried to send an invoice again, by its id. */
  readonly tries = new Map<string, number>();
  /** At which computer he has taken up what, and for which total. */
  private readonly tasks = new Map<string, { disk: IDBFactory; total: number }>();
  /** Where a written invoice may stand as it was before he corrected it at another computer, by its goods. */
  private readonly uncorrected = new Map<string, IDBFactory[]>();
  /** The one at which he sits comes first. */
  readonly computers: { world: RunWorld; token: object; disk: IDBFactory; pages: Pages }[] = [];
  /** When his computers last asked his shop what it has changed. */
  private askedShopAt = '';
  /** The portal takes the next submission, and nobody hears of it. */
  losesAnswer: boolean = false;

  constructor(readonly idle: Idle) {
    vi.setSystemTime(BEGIN);
  }

  async begin(): Promise<void> {
    await this.takeComputer(this.newWorld());
    this.portal.past.receipts = [];
    const { url: store_url, consumerKey: consumer_key, consumerSecret: consumer_secret } = this.shop;
    const params = { kind: 'woo', store_url, consumer_key, consumer_secret, since: this.now };
    await this.computer.send('local-connect-save', { params });
    await this.idle.rest();
  }

  /** He has had the version before until now. */
  async goOnFromEarlier(): Promise<void> {
    const world = this.newWorld();
    const { at, shop, accountant, owner } = await layOutEarlier(world);
    vi.setSystemTime(at);
    Object.assign(this.shop, shop);
    Object.assign(this.accountant, accountant);
    const known = <T extends { sale: Sale }>(one: T): T => ({
      ...one,
      sale: this.accountant.sales.find(({ goods }) => goods === one.sale.goods)!,
    });
    this.orders.push(...owner.orders.map(known));
    this.sheet.push(...owner.sheet.map(known));
    for (const id of owner.toCopy) this.toCopy.add(id);
    for (const [id, uuid] of owner.typed) this.typed.set(id, uuid);
    await this.takeComputer(world, indexedDB as IDBFactory);
  }

  private newWorld(): RunWorld {
    const world = fakeRunWorld({ sources: [this.shop] });
    Object.assign(world.portal.sent, { verdict: 'Valid', cancellableMs: 3 * 24 * 60 * MINUTE });
    return world;
  }

  get world(): RunWorld {
    return this.computers[0]!.world;
  }

  get computer(): Pages {
    return this.computers[0]!.pages;
  }

  /** A new one, linked to the owner's account. */
  private async takeComputer(world: RunWorld, disk: IDBFactory = new IDBFactory()): Promise<void> {
    world.platform.storage.local.records.quorvalen_account = LINKED;
    world.step = async (name, effect) => {
      const answer = await effect();
      if (!this.losesAnswer || !name.startsWith('POST /api/v1/documentsubmissions')) return answer;
      this.losesAnswer = false;
      return new Response('Bad gateway', { status: 502 });
    };
    this.computers.unshift({ world, token: world.token, disk, pages: undefined as never });
    await this.start();
  }

  /** The browser starts, and opens the main page. */
  async start(): Promise<void> {
    const computer = this.computers[0]!;
    vi.stubGlobal('indexedDB', computer.disk);
    vi.resetModules();
    const pages = await import('./computer');
    computer.pages = pages;
    await pages.start(computer.world.platform);
    await this.idle.rest();
    await pages.backup.resumeRestore();
    await pages.backup.autoRestoreFromCloudIfEmpty();
    await pages.takeBackups();
    await this.idle.rest();
  }

  /** The owner's browser brings what it syncs, and the rest comes from the last backup, made soon after the last change. */
  async addComputer(): Promise<void> {
    await this.computer.backUp();
    const { portal, account, platform } = this.world;
    const world = fakeRunWorld({ portal, account, sources: [this.shop] });
    world.platform.storage.sync.records = structuredClone(platform.storage.sync.records);
    await this.takeComputer(world);
  }

  async loseComputer(): Promise<void> {
    await this.addComputer();
    const [lost] = this.computers.splice(1, 1);
    // The new one has from the backup what he had begun there.
    for (const task of this.tasks.values()) if (task.disk === lost?.disk) task.disk = this.computers[0]!.disk;
  }

  /** Each backs up by itself whatever is changed there. */
  async changeSeat(): Promise<void> {
    await this.computer.backUp();
    this.computers.push(this.computers.shift()!);
    vi.stubGlobal('indexedDB', this.computers[0]!.disk);
  }

  /** The invoices of all his computers. */
  everywhere(): Invoice[] {
    return this.computers.flatMap(({ pages }) => pages.invoices());
  }

  /** What he has begun at one of his computers he doesn't do once more at another. */
  isHisTask(task: string, total = 0): boolean {
    if (this.tasks.get(task)?.total !== total) this.takeUp(task, total);
    return this.tasks.get(task)?.disk === this.computers[0]!.disk;
  }

  isBegunElsewhere(task: string): boolean {
    const { disk = this.computers[0]!.disk } = this.tasks.get(task) ?? {};
    return disk !== this.computers[0]!.disk;
  }

  takeUp(task: string, total = 0): void {
    this.tasks.set(task, { disk: this.computers[0]!.disk, total });
  }

  /** A computer that he sets up later has to know of it by itself. */
  correctedHere(goods: string): void {
    const others = this.computers.slice(1).map(({ disk }) => disk);
    this.uncorrected.set(goods, others);
  }

  wasCorrectedElsewhere(goods: string): boolean {
    return Boolean(this.uncorrected.get(goods)?.includes(this.computers[0]!.disk));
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

  /** He opens his browsers one after the other. Each rings its alarms once, however long it was away. */
  async pass(minutes: number): Promise<void> {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    this.askedShopAt = this.now;
    this.portal.login = newLogin();
    for (const { world, disk, pages } of this.computers.toReversed()) {
      vi.setSystemTime(Date.now() + 5 * MINUTE);
      vi.stubGlobal('indexedDB', disk);
      const { alarms } = world.platform;
      const due = (await alarms.getAll()).filter(({ scheduledTime }) => scheduledTime <= Date.now());
      for (const { name, periodInMinutes } of due) {
        await (periodInMinutes ? alarms.create(name, { periodInMinutes }) : alarms.clear(name));
        pages.ring(name);
        await this.idle.rest();
      }
    }
  }

  /** His shop has changed it since, or given some of it back: that has yet to come to his computers. */
  isNewsToCome(goods: string): boolean {
    const order = this.orders.find(({ sale }) => sale.goods === goods);
    const { date_modified_gmt: changedAt } = this.shop.orders.find(({ id }) => id === order?.id) ?? {};
    return changedAt !== undefined && String(changedAt) > this.askedShopAt;
  }

  endTroubles(): void {
    const { sent } = this.portal;
    Object.assign(sent, { lagMs: 0, verdict: 'Valid' });
    for (const document of sent.all) if (document.status === 'Submitted') document.status = 'Valid';
    this.losesAnswer = false;
    this.insertToken();
  }

  takeTokenOut(): void {
    for (const { world } of this.computers)
      Object.assign(world, { token: { ok: true, stdout: '{}' }, signError: 'TOKEN_NOT_READY' });
  }

  insertToken(): void {
    for (const { world, token } of this.computers) Object.assign(world, { token, signError: '' });
  }

  /** On its own page, some time ago: no list can lag so long that he could approve it here before it is there. */
  typeOnPortal({ goods, pieces }: Sale, internalID: string, name: string, invoice = ''): void {
    const [netAmount, dateTimeIssued] = [pieces * PIECE, `${this.now}Z`];
    const vat = { taxType: 'T1', amount: netAmount * VAT };
    const totalAmount = netAmount + vat.amount;
    const line = {
      ...{ description: goods, itemCode: CODE, unitType: 'EA', quantity: pieces, netTotal: netAmount },
      ...{ unitValue: { currencySold: 'EGP', amountEGP: PIECE }, salesTotal: netAmount, total: totalAmount },
      taxableItems: [{ ...vat, subType: 'V009', rate: VAT * 100 }],
    };
    const document = {
      ...{ internalID, documentType: 'I', dateTimeIssued, receiver: { type: 'P', name } },
      ...{ invoiceLines: [line], netAmount, totalAmount, taxTotals: [vat] },
      ...(invoice && { documentType: 'C', references: [invoice] }),
    };
    const typeName = invoice ? 'c' : 'i';
    const told = { typeName, dateTimeIssued, buyer: name, total: totalAmount, signature: TYPED };
    const submittedAt = Date.now() - 120 * MINUTE;
    const whole = { ...told, status: 'Valid' as const, submittedAt, document: JSON.stringify(document) };
    this.portal.sent.all.push(sentDocument(internalID, whole));
  }

  /** What he has typed there himself of these goods, and hasn't given back. */
  typedOnPortal(goods: string, kind: 'i' | 'c' = 'i'): SentDocument | undefined {
    return this.standing().find(
      (paper) =>
        paper.signature === TYPED &&
        paper.typeName === kind &&
        paper.document.includes(`"${goods}"`) &&
        !this.isGivenBack(paper),
    );
  }

  takeBackOnPortal(paper: SentDocument, sale: Sale): void {
    if (this.portal.sent.isCancellable(paper) && !this.isNoted(paper.uuid)) {
      paper.status = 'Cancelled';
      return;
    }
    this.typeOnPortal(sale, `${paper.internalId}-C`, paper.buyer, paper.uuid);
    // The invoice stays there under its number, which the sale can't have any more.
    const order = this.orders.find(({ sale: { goods } }) => goods === sale.goods);
    if (order) this.shop.change(order.id, this.now, { number: `${paper.internalId}-2` });
  }

  /** The portal's id of an invoice that its owner can still cancel there, and has given nothing back of; else empty. */
  cancellable({ cancellable }: Invoice): string {
    const { sent } = this.portal;
    const isOpen = sent.all.some((one) => one.uuid === cancellable && sent.isCancellable(one));
    return isOpen && !this.isNoted(cancellable) ? cancellable : '';
  }

  private isNoted(uuid: string): boolean {
    return this.standing().some(({ document }) => document.includes(`"references":["${uuid}"]`));
  }

  /** What the portal's list shows by now. */
  listed() {
    const { sent } = this.portal;
    return sent.look().filter(({ submittedAt }) => Date.now() - submittedAt >= sent.lagMs);
  }

  standing() {
    return this.portal.sent.look().filter(({ status }) => ['Valid', 'Submitted'].includes(status));
  }

  /** Under a number that this computer's invoice doesn't have: he alone can tell that it is one sale. */
  wasSentElsewhere(goods: string, number = ''): boolean {
    const isSale = (paper: SentDocument) => paper.typeName === 'i' && paper.document.includes(`"${goods}"`);
    return (
      this.computers.length > 1 &&
      this.standing().some((paper) => isSale(paper) && paper.internalId !== number)
    );
  }

  private months(): string[] {
    const first = new Date(BEGIN);
    const months: string[] = [];
    for (; first.getTime() <= Date.now(); first.setUTCMonth(first.getUTCMonth() + 1, 1))
      months.push(first.toISOString().slice(0, 7));
    return months;
  }

  private declared(): Paper[] {
    const goodsOf = ({ document }: SentDocument): string => JSON.parse(document).invoiceLines[0].description;
    return this.standing().map((paper) => {
      const { netAmount, dateTimeIssued, references } = JSON.parse(paper.document);
      const net = paper.typeName === 'c' ? -netAmount : netAmount;
      const invoice = this.portal.sent.all.find(({ uuid }) => references?.includes(uuid));
      const from = invoice && goodsOf(invoice);
      return { goods: goodsOf(paper), net, month: dateTimeIssued.slice(0, 7), from };
    });
  }

  declaredPieces(goods: string): number {
    const papers = this.declared().filter((paper) => paper.goods === goods);
    return papers.reduce((sum, { net }) => sum + net / PIECE, 0);
  }

  /** How many of the sale's invoices are there that no notes give back in full. */
  invoicesLeft(goods: string): number {
    const papers = this.standing().filter(({ document }) => document.includes(`"${goods}"`));
    return papers.filter((paper) => paper.typeName === 'i' && !this.isGivenBack(paper)).length;
  }

  /** In full. */
  private isGivenBack({ uuid, total }: SentDocument): boolean {
    const notes = this.standing().filter(({ document }) => document.includes(`"references":["${uuid}"]`));
    return notes.reduce((sum, note) => sum + note.total, 0) >= total;
  }

  uploadSheet(): Promise<void> {
    return this.computer.upload(this.sheet.map(({ sale, ...row }) => ({ ...sale, ...row })));
  }

  /** He has his books brought up to date, and answers what they ask. */
  async lookAtBooks(): Promise<number> {
    const [fromDate, toDate] = [new Date(BEGIN).toISOString().slice(0, 7), this.month];
    await this.computer.send('portal-archive-sync', { fromDate, toDate });
    return this.computer.answerDoubts((own) => Boolean(this.typed.get(own)));
  }

  /** What the accountant has to say of portal and books. */
  async audit(): Promise<string[]> {
    const declared = this.declared();
    const faults = this.accountant.objections(declared);
    if (this.computers.length > 1) {
      await this.changeSeat();
      await this.changeSeat();
      await this.computer.takeBackups(true);
    }
    const answers = await this.lookAtBooks();
    if (answers > 2 * this.typed.size) faults.push(`The books ask ${answers} questions`);
    for (const month of this.months())
      faults.push(...this.accountant.corrections(month, declared, await this.computer.monthOf(month)));
    return faults;
  }
}
