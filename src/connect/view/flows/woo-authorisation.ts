import { type Fields, fieldsOf } from '../../../shared/records';
import { errorText } from '../../error-texts';
import { call } from '../call';
import { connections } from '../connections';
import { findConn } from './saved-connection';

const POLL_MS = 3000;
/** How long the shop's page stays open for the owner when the server names no time. */
const OPEN_MS = 30 * 60_000;

interface Listener {
  /** A passing fault; empty when it is over. */
  fault(text: string): void;
  /** The wait is over without the shop's keys. */
  ended(text: string): void;
  connected(answer: Fields): void;
}

/** The owner agrees on a page of his own shop; the account server then gets the keys, and this page asks for them. */
export class WooAuthorisation {
  url = '';
  private openMs = OPEN_MS;
  private deadline = 0;
  private storeUrl = '';
  /** Each wait has a number, so that an answer which comes after its end changes nothing. */
  private wait = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly listener: Listener) {}

  offer(url: string, expiresIn: unknown, storeUrl: string): void {
    this.url = url;
    this.storeUrl = storeUrl;
    this.openMs = Number(expiresIn) > 0 ? Number(expiresIn) * 1000 : OPEN_MS;
  }

  openPage(): void {
    window.open(this.url, '_blank', 'noopener');
    this.stop();
    this.deadline = Date.now() + this.openMs;
    this.askLater(this.wait);
  }

  stop(): void {
    this.wait++;
    clearTimeout(this.timer);
  }

  private askLater(wait: number): void {
    this.timer = setTimeout(() => void this.ask(wait), POLL_MS);
  }

  private async ask(wait: number): Promise<void> {
    if (Date.now() > this.deadline)
      return this.listener.ended('انتهت مهلة التفويض (30 دقيقة). ابدأ تاني من الخطوة 1.');
    const reply = await call('list');
    if (wait !== this.wait) return;
    if (reply.ok) connections.list = fieldsOf(reply.body);
    this.listener.fault(reply.ok ? '' : errorText(reply));
    const hasKeys = reply.ok && fieldsOf(findConn('woocommerce')?.summary).keys_received === true;
    if (hasKeys) await this.finish(wait);
    else this.askLater(wait);
  }

  /** One more call tests the keys and puts the connection to work. */
  private async finish(wait: number): Promise<void> {
    const reply = await call('connect', { kind: 'woocommerce', store_url: this.storeUrl });
    if (wait !== this.wait) return;
    const answer = fieldsOf(reply.body);
    if (!reply.ok) this.listener.ended(errorText(reply));
    else if (answer.step === 'connected') this.listener.connected(answer);
    else this.askLater(wait);
  }
}
