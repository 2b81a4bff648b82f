import { fieldsOf } from '../../shared/records';

/** An answer that showed a token stands this long for whoever only comes back to the page. */
const TOKEN_REFRESH_GAP_MS = 5000;
const EMPTY_GAP_MS = 1000;
const TOKEN_HOTPLUG_POLL_MS = 3000;
const BUSY_RETRY_MS = 1500;
const COLD_WAKE_MS = 250;

interface TokenWatchOptions {
  askWorker(): Promise<{ reached: boolean; answer: unknown }>;
  /** Whether the owner can see the page, and the page waits for the application or the token. */
  isWaiting(): boolean;
  /** Hears of every answer, also of one that brought nothing new. */
  onAnswer(): void;
}

export interface TokenWatch {
  /** The last answer: undefined until the first, null when nothing came back. */
  readonly status: unknown;
  /** Asks at once, unless a request is under way. */
  ask(): void;
  /** Asks, unless the last answer is still fresh. */
  askWhenStale(): void;
  /** Asks again and again while the page waits; called after whatever may change that. */
  plan(): void;
}

/** Keeps the page's knowledge of the token fresh, and asks no more than that takes. */
export function watchToken({ askWorker, isWaiting, onAnswer }: TokenWatchOptions): TokenWatch {
  let status: unknown;
  let answeredAt = Number.NEGATIVE_INFINITY;
  let asking = false;
  let wokeWorker = false;
  let poll: ReturnType<typeof setTimeout> | undefined;
  let busyRetry: ReturnType<typeof setTimeout> | undefined;

  const plan = () => {
    clearTimeout(poll);
    if (!asking && isWaiting()) poll = setTimeout(() => isWaiting() && ask(), TOKEN_HOTPLUG_POLL_MS);
  };

  const ask = () => void request();
  const request = async () => {
    if (asking) return;
    clearTimeout(poll);
    asking = true;
    const { reached, answer } = await askWorker();
    asking = false;
    if (!reached && !wokeWorker) {
      wokeWorker = true;
      setTimeout(ask, COLD_WAKE_MS);
      return;
    }
    // The token is signing: what was known of it still holds.
    if (fieldsOf(answer).busy === true) {
      clearTimeout(busyRetry);
      busyRetry = setTimeout(ask, BUSY_RETRY_MS);
    } else {
      status = answer ?? null;
      answeredAt = Date.now();
      plan();
    }
    onAnswer();
  };

  return {
    get status() {
      return status;
    },
    ask,
    askWhenStale() {
      const age = Date.now() - answeredAt;
      if (fieldsOf(status).cert_sha256 && age < TOKEN_REFRESH_GAP_MS) return;
      if (status == null && age < EMPTY_GAP_MS) return;
      ask();
    },
    plan,
  };
}
