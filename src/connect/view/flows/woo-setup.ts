/*
 * Keeps the state of connecting a WooCommerce shop and moves it from step to step. fill() sets it
 * from the loaded connections and picks the first step; next() then either connects at once or
 * offers the shop's consent page, for which WooAuthorisation polls. Both ways meet in connected(),
 * which opens the last step, and save() sends the choices made there. The state is drawn only when
 * paint is called, so each method changes its fields first and paints last.
 */
import { counted, ORDERS } from '../../../shared/arabic-count';
import { type Fields, fieldsOf, isFields } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { errorText } from '../../error-texts';
import { call, isCustomerLocal } from '../call';
import { loadList } from '../connections';
import { requestStorePermission } from './host-access';
import { disconnectConn, findConn, liveSummary, showStateOf, startSync } from './saved-connection';
import { WooAuthorisation } from './woo-authorisation';

export type WooStep = 1 | 2 | 3;

/**
 * Supplies the first form only. fill() builds on the current form instead, so that typed keys
 * survive.
 */
const EMPTY = { url: '', key: '', secret: '', since: '', status: 'completed', sku: true };

/** How far the owner is with connecting his shop. */
export class WooSetup {
  form = { ...EMPTY };
  step: WooStep = 1;
  isBusy: boolean = false;
  /** The shop's page is open for the owner's consent. */
  isWaiting = false;
  /** What the connected shop holds. */
  found = '';
  /** The worker reads the shop itself, with keys that the owner made there. */
  isLocal: boolean = false;
  readonly errors: Record<WooStep, string> = { 1: '', 2: '', 3: '' };
  /**
   * The wait for consent reports back here. Its faults belong under step 2, where the owner is
   * while it runs.
   */
  readonly authorisation = new WooAuthorisation({
    fault: (text) => this.tell(2, text),
    ended: (text) => {
      this.isWaiting = false;
      this.tell(2, text);
    },
    // The answer itself is enough to show the last step at once. The shared list is loaded
    // afterwards, without waiting, for the tabs that read it and for the next fill().
    connected: (answer) => {
      this.connected(answer);
      void loadList(true);
    },
  });
  private conn: Fields | null = null;
  /**
   * Asks for a fresh consent of a connected shop; set by fill(), sent as reauthorize, and cleared
   * once the shop is connected.
   */
  private renews: boolean = false;

  constructor(private readonly paint: () => void) {}

  get isLive(): boolean {
    return liveSummary(this.conn) !== null;
  }

  tell(step: WooStep, text: string): void {
    this.errors[step] = text;
    this.paint();
  }

  /**
   * Waits only for the kind of account; the rest runs in one go and is painted once, by goTo().
   * When no list is loaded or it holds no such shop, the fields fall back to their defaults and
   * step 1 opens.
   */
  async fill(renews: boolean): Promise<void> {
    this.isLocal = await isCustomerLocal();
    this.renews = renews;
    this.conn = findConn('woocommerce');
    const { store_url, since, status, sku_codes } = fieldsOf(liveSummary(this.conn));
    // Of the old form only key and secret remain, since the other fields are all set again below
    // the spread.
    this.form = {
      // Keys that the owner typed before he left are still his.
      ...this.form,
      url: asText(store_url),
      since: asText(since),
      status: status === 'processing' ? 'processing' : 'completed',
      sku: sku_codes !== false,
    };
    // Comes before the resets, so that a late answer to an earlier poll can't alter the fresh
    // state.
    this.stopWaiting();
    this.authorisation.url = '';
    this.found = '';
    Object.assign(this.errors, { 1: '', 2: '', 3: '' });
    showStateOf('woocommerce', this.conn);
    // Only the status "connected" leads straight to the choices. A shop in error, an ended
    // connection or a renewal begins at the address.
    this.goTo(this.conn?.status === 'connected' && !renews ? 3 : 1);
  }

  /** Tests what the owner gave, and leads on to the shop's own page where the server wants that. */
  async next(): Promise<void> {
    this.errors[1] = '';
    // The browser's question must come first in the click.
    if (this.isLocal && !(await this.askPermission())) return;
    this.isBusy = true;
    this.paint();
    // Taken once, so the test, the save and the later consent use the same values even if the
    // owner types meanwhile.
    const { payload } = this;
    // On the device the keys are tested first and connect is called only after a good test. A
    // failed test becomes the reply, so both failures take the same path below. An ordinary
    // account goes straight to connect.
    const tested = this.isLocal ? await call('test', payload) : null;
    const reply = tested && !tested.ok ? tested : await call('connect', payload);
    // Reached after failures too, because call() answers with ok false instead of rejecting.
    this.isBusy = false;
    if (!reply.ok) return this.tell(1, errorText(reply));
    const answer = fieldsOf(reply.body);
    const page = asText(answer.authorize_url);
    if (answer.step === 'connected') this.connected(answer);
    else if (answer.step === 'authorize' && /^https:\/\//i.test(page)) {
      // Must come before goTo(), whose paint enables the open button only if the page's address is
      // set.
      this.authorisation.offer(page, answer.expires_in, payload.store_url);
      this.goTo(2);
    } else this.tell(1, 'السيرفر رد برد مش متوقع. جرّب تاني.');
  }

  askPermission(): Promise<boolean> {
    return requestStorePermission(this.form.url, (text) => this.tell(1, text));
  }

  /**
   * The page is opened first, directly within the click, as browsers may block a window opened
   * later. Pressing again replaces the running wait, because openPage() stops the old one. tell()
   * clears the last fault and paints the waiting line.
   */
  openShop(): void {
    this.authorisation.openPage();
    this.isWaiting = true;
    this.tell(2, '');
  }

  stopWaiting(): void {
    this.authorisation.stop();
    this.isWaiting = false;
  }

  /**
   * Sends its own fields and not the payload, which would mark the connection as unfinished on the
   * device. An empty date is left out.
   */
  async save(): Promise<void> {
    this.errors[3] = '';
    this.isBusy = true;
    this.paint();
    const { url, status, sku, since } = this.form;
    const reply = await call('connect', {
      kind: 'woocommerce',
      store_url: url.trim(),
      status,
      sku_codes: sku,
      ...(since && { since }),
    });
    // Also waits for the first sync, so the button stays disabled until that is over.
    if (reply.ok) await startSync(reply.body);
    else this.errors[3] = errorText(reply);
    this.isBusy = false;
    this.paint();
  }

  disconnect(): Promise<void> {
    // The step is read when the failure arrives, so the message appears under the card that is
    // current then.
    return disconnectConn(this.conn, (text) => this.tell(this.step, text));
  }

  private get payload() {
    const { url, since } = this.form;
    // Trimmed first, so a field of spaces counts as empty. A key without its secret sends neither,
    // and local_only goes along only with the pair.
    const [key, secret] = [this.form.key.trim(), this.form.secret.trim()];
    return {
      kind: 'woocommerce',
      store_url: url.trim(),
      ...(key && secret && { consumer_key: key, consumer_secret: secret, local_only: true }),
      ...(since && { since }),
      ...(this.renews && { reauthorize: true }),
      // Which orders he wants is his next choice.
      ...(this.isLocal && { unfinished: true }),
    };
  }

  /**
   * Takes the connection from the answer, because the loaded list may not hold it yet. An order
   * count of 0 still gives a sentence; without a number the line stays hidden.
   */
  private connected({ connection, info }: Fields): void {
    this.conn = isFields(connection) ? connection : null;
    const { orders_since_start: orders } = fieldsOf(info);
    this.found = typeof orders === 'number' ? `لقينا ${counted(orders, ORDERS)} من تاريخ البداية.` : '';
    // Fills in the saved date only where the owner entered none.
    this.form.since ||= asText(fieldsOf(this.conn?.summary).since);
    // The keys have done their work. Left here they would outlive this visit, since fill() carries
    // them over.
    this.form.key = this.form.secret = '';
    this.isWaiting = this.renews = false;
    this.errors[2] = '';
    showStateOf('woocommerce', this.conn);
    this.goTo(3);
  }

  /**
   * Also ends the busy state, so the new step's button is enabled by the same paint.
   */
  private goTo(step: WooStep): void {
    this.step = step;
    this.isBusy = false;
    this.paint();
  }
}
