/*
 * Learns from the page's own requests whether the portal took a save, by wrapping XMLHttpRequest
 * and fetch on the page's window. An answer to a request that holds a save goes through emit,
 * which numbers it, adds it to a history, wakes the waiters and calls the listener. The state
 * lives on the window, so scripts loaded again share one count and one wrapping. Whoever causes a
 * save reads saveCount first and then asks for a save with a higher number.
 */
import type { PageWindow } from './page';

/** A save of the return that the page itself sent, as the portal answered it. */
export interface FormBundleSaveEvent {
  transport: 'xhr' | 'fetch';
  /**
   * Also 'PUT' for a save that travelled inside a batched POST.
   */
  method: 'PUT';
  url: string;
  /** 0 when there was no answer. */
  status: number;
  ok: boolean;
  saved: boolean;
  isDraftSave: boolean;
  submitted: false;
  timestamp: number;
  /** Its number in this page, from 1. */
  seq: number;
}

export interface TimedOut {
  saved: false;
  submitted: false;
  status: 0;
  timedOut: true;
  afterSeq: number;
}

interface Waiter {
  after: number;
  timer: ReturnType<typeof setTimeout>;
  resolve(event: FormBundleSaveEvent): void;
}

interface ObservedRequest extends XMLHttpRequest {
  /**
   * Left by open for send, which isn't told the method or the URL.
   */
  __quorvaSapRequest?: { method: string; url: string; isObserved?: boolean };
}

/** What scripts that are loaded again find of the earlier ones. */
export type ObservedWindow = PageWindow & {
  __quorvaSapSaveSeq?: number;
  __quorvaLastFormBundleSave?: FormBundleSaveEvent;
  __quorvaFormBundleSaves?: FormBundleSaveEvent[];
  __quorvaSapSaveWaiters?: Waiter[];
  __quorvaSapOnResponse?: (event: FormBundleSaveEvent) => void;
};

const MAX_OBSERVER_HISTORY = 50;
/**
 * Needs the opening bracket of a key: "/FormBundles('1')" matches, a plain list request such as
 * "/FormBundles?x=1" doesn't.
 */
const FORM_BUNDLE_PUT_RE = /\/FormBundles\s*\(/i;
/** The portal's framework may send several requests as the parts of one. */
const BATCHED_PUT_RE = /^PUT\s+\S*FormBundles\s*\(/im;
const SAVE_WAIT_MS = 8000;
const SAVED = 204;

type OnResponse = (event: FormBundleSaveEvent) => void;

/** Notes every save that the page sends. Its requests go on as before, and are wrapped once however often this runs. */
export function installNetworkObserver(given?: PageWindow | OnResponse, callback?: OnResponse) {
  // Called with a function alone, it observes globalThis and takes the function as the listener.
  const view = (typeof given === 'object' ? given : globalThis) as unknown as ObservedWindow;
  const onResponse = typeof given === 'function' ? (given as OnResponse) : callback;
  // A window has one listener. A later one replaces it, and a call without one leaves it in place.
  // This works after the wrapping too, since emit reads it from the window each time.
  if (onResponse) view.__quorvaSapOnResponse = onResponse;
  const wasXhrWrapped = wrapRequests(view);
  const wasFetchWrapped = wrapFetch(view);
  return {
    installed: true,
    xhrWrapped: Boolean(view.XMLHttpRequest),
    fetchWrapped: Boolean(view.fetch),
    alreadyWrapped: wasXhrWrapped || wasFetchWrapped,
    getLastSave: () => view.__quorvaLastFormBundleSave,
  };
}

function wrapRequests(view: ObservedWindow): boolean {
  const type = view.XMLHttpRequest as
    | (typeof XMLHttpRequest & { __quorvaSapXhrObserved?: boolean })
    | undefined;
  // True means that an earlier run did the wrapping. The mark sits on the constructor itself, so
  // it outlasts the script that set it.
  if (!type || type.__quorvaSapXhrObserved) return Boolean(type);
  type.__quorvaSapXhrObserved = true;
  const { open, send } = type.prototype;
  type.prototype.open = function (this: ObservedRequest, ...args: unknown[]) {
    // The strings are for the note alone. The original arguments go on unchanged, a URL object
    // included.
    const [method = 'GET', url = ''] = args.map(String);
    this.__quorvaSapRequest = { method: method.toUpperCase(), url };
    return open.apply(this, args as Parameters<typeof open>);
  } as typeof open;
  type.prototype.send = function (this: ObservedRequest, body) {
    const request = this.__quorvaSapRequest;
    if (request && !request.isObserved && holdsSave(request.method, request.url, body)) {
      request.isObserved = true;
      // 'load' comes for refused requests such as a 400 as well, but not for a network error or an
      // abort. Those leave no event, and a waiter runs into its timeout.
      this.addEventListener('load', () => {
        // Reading responseText throws for any responseType but '' and 'text', so other answers are
        // treated as empty and judged by the outer status.
        const answer = /^(text)?$/.test(this.responseType) ? this.responseText : '';
        emit(view, 'xhr', request.url, statusOf(request.method, this.status, answer));
      });
    }
    return send.call(this, body);
  };
  return false;
}

function wrapFetch(view: ObservedWindow): boolean {
  type Fetch = typeof fetch & { __quorvaSapFetchObserved?: boolean };
  const original = view.fetch as Fetch | undefined;
  if (!original || original.__quorvaSapFetchObserved) return Boolean(original);
  const observed: Fetch = async (input, init) => {
    // fetch takes a string, a URL or a Request. A URL object has no `url` property and is turned
    // into a string here.
    const asked = typeof input === 'object' && 'url' in input ? input : { url: String(input), method: 'GET' };
    const method = (init?.method ?? asked.method).toUpperCase();
    // A rejected request throws on to the page from here and is not noted.
    const answer = await original.call(view, input, init);
    if (holdsSave(method, asked.url, init?.body)) {
      const note = (text: string) => emit(view, 'fetch', asked.url, statusOf(method, answer.status, text));
      // A PUT is judged by its status alone. The answer to a batch has to be read, and from a
      // clone, because a body can be read once and the page needs it too.
      if (method === 'PUT') note('');
      // The page doesn't wait for what only concerns the filler.
      else
        void answer
          .clone()
          .text()
          .then(note, () => undefined);
    }
    return answer;
  };
  observed.__quorvaSapFetchObserved = true;
  view.fetch = observed;
  return false;
}

function holdsSave(method: string, url: string, body: unknown): boolean {
  if (method === 'PUT') return FORM_BUNDLE_PUT_RE.test(url);
  return method === 'POST' && typeof body === 'string' && BATCHED_PUT_RE.test(body);
}

/** Of several requests sent as one, a refused one speaks for all. */
function statusOf(method: string, status: number, answer: string): number {
  if (method === 'PUT' || status >= 400) return status;
  const parts = [...answer.matchAll(/^HTTP\/[\d.]+\s+(\d{3})/gm)].map(([, part]) => Number(part));
  // A batch answered 200 with parts 204 and 400 gives 400, and with parts 200 and 204 it gives
  // 204. Where no part can be read it stays 200, which doesn't count as saved.
  return parts.find((part) => part >= 400) ?? parts.find((part) => part === SAVED) ?? status;
}

function emit(
  view: ObservedWindow,
  transport: FormBundleSaveEvent['transport'],
  url: string,
  status: number,
) {
  const saved = status === SAVED;
  const seq = saveCount(view) + 1;
  const event: FormBundleSaveEvent = {
    ...{ transport, method: 'PUT', url, status, ok: saved, saved, isDraftSave: saved, submitted: false },
    ...{ timestamp: Date.now(), seq },
  };
  view.__quorvaSapSaveSeq = seq;
  view.__quorvaLastFormBundleSave = event;
  view.__quorvaFormBundleSaves = [...(view.__quorvaFormBundleSaves ?? []), event].slice(
    -MAX_OBSERVER_HISTORY,
  );
  const waiters = view.__quorvaSapSaveWaiters ?? [];
  // The list is cut down before anyone is woken. For save 4, a waiter after 3 is resolved and one
  // after 4 stays.
  view.__quorvaSapSaveWaiters = waiters.filter(({ after }) => after >= seq);
  for (const { after, timer, resolve } of waiters) {
    if (after >= seq) continue;
    clearTimeout(timer);
    resolve(event);
  }
  try {
    view.__quorvaSapOnResponse?.(event);
  } catch {
    // The page's request must not fail for whoever listens.
  }
}

export function saveCount(view: ObservedWindow): number {
  return view.__quorvaSapSaveSeq ?? 0;
}

/** The newest save after the given number. */
export function findFreshFormBundleSave(
  view: ObservedWindow,
  after: number,
): FormBundleSaveEvent | undefined {
  // Searches the history, which holds the last 50 saves, from its end.
  return view.__quorvaFormBundleSaves?.findLast(({ seq }) => seq > after);
}

/** Waits for the first save after the given number. Never rejects. */
export function waitForFormBundleSave(
  given?: PageWindow,
  { afterSeq, timeoutMs = SAVE_WAIT_MS }: { afterSeq?: number; timeoutMs?: number } = {},
): Promise<FormBundleSaveEvent | TimedOut> {
  const view = (given ?? globalThis) as unknown as ObservedWindow;
  // Without a number, saves noted before this call don't count.
  const after = afterSeq ?? saveCount(view);
  // A save may have been answered between the press and this call. It would wake nobody any more,
  // so the history is asked before waiting.
  const known = findFreshFormBundleSave(view, after);
  if (known) return Promise.resolve(known);
  return new Promise((resolve) => {
    const giveUp = () => {
      view.__quorvaSapSaveWaiters = view.__quorvaSapSaveWaiters?.filter((waiter) => waiter !== own);
      resolve({ saved: false, submitted: false, status: 0, timedOut: true, afterSeq: after });
    };
    // A timer fires after this function has ended, even at 0 ms, so `own` is set by the time
    // giveUp reads it. A negative limit is raised to 0.
    const own: Waiter = { after, resolve, timer: setTimeout(giveUp, Math.max(timeoutMs, 0)) };
    view.__quorvaSapSaveWaiters = [...(view.__quorvaSapSaveWaiters ?? []), own];
  });
}
