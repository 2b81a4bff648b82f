import { platform } from '../../shared/platform';
import { failureText } from '../../shared/text';
import { getNativeInFlightCount, trackNativeCall } from '../host-update/install-guard';
import { type DisconnectCode, disconnectCode } from './disconnect-code';

/** The signing application's native-messaging name. */
const NATIVE_HOST = 'com.kavro.eta_signer';
export const HOST_TIMEOUT_MS = 60_000;

/**
 * What became of one request; never an exception. `posted` false proves that the application never
 * got it. True proves nothing about what the application did with it.
 */
export type NativeResult = { ok: true; response: unknown; posted: boolean } | NativeFailure;

export interface NativeFailure {
  ok: false;
  error: DisconnectCode | 'HOST_TIMEOUT';
  detail: string;
  posted: boolean;
}

/**
 * One request on a port of its own, which lives until the answer, the close or the time-out. A message
 * that is no answer yet only starts the wait anew.
 */
export function callNativeRaw(
  request: object,
  timeoutMs = HOST_TIMEOUT_MS,
  isAnswer: (message: unknown) => boolean = () => true,
): Promise<NativeResult> {
  return new Promise((resolve) => {
    let port: chrome.runtime.Port;
    try {
      port = platform.runtime.connectNative(NATIVE_HOST);
    } catch (failure) {
      resolve({ ok: false, error: 'HOST_NOT_INSTALLED', detail: failureText(failure), posted: false });
      return;
    }

    let posted = false;
    const fail = (error: NativeFailure['error'], detail: string) =>
      settle({ ok: false, error, detail, posted });
    const startTimer = () =>
      setTimeout(() => fail('HOST_TIMEOUT', 'no reply from the native host'), timeoutMs);
    let timer = startTimer();
    // Only the first call counts: a promise settles once.
    const settle = (result: NativeResult) => {
      clearTimeout(timer);
      resolve(result);
      try {
        port.disconnect();
      } catch {
        // The other side has closed it.
      }
    };

    port.onMessage.addListener((response: unknown) => {
      if (isAnswer(response)) return settle({ ok: true, response, posted });
      clearTimeout(timer);
      timer = startTimer();
    });
    port.onDisconnect.addListener(() => {
      const detail = platform.runtime.lastError?.message ?? '';
      // The browser takes a request before it has started the program.
      if (/failed to start/i.test(detail)) posted = false;
      fail(disconnectCode(detail), detail);
    });
    try {
      port.postMessage(request);
      posted = true;
    } catch (failure) {
      fail('HOST_DISCONNECTED', failureText(failure));
    }
  });
}

/** Every request but `status` holds back installs of the application while it is on its way. */
export function callNative(request: object, timeoutMs?: number): Promise<NativeResult> {
  const send = () => callNativeRaw(request, timeoutMs);
  return 'cmd' in request && request.cmd === 'status' ? send() : trackNativeCall(send);
}

export function isNativeSigningActive(): boolean {
  return getNativeInFlightCount() > 0;
}
