import { platform } from '../../shared/platform';
import { type Fields, isFields, textOf } from '../../shared/records';
import { NATIVE_HOST } from '../signing-app/client';
import { disconnectCode } from '../signing-app/disconnect-code';
import type { UpdateOperation } from './port-lease';

export interface UpdateRequest {
  op: UpdateOperation;
  device_id?: string;
  ext_version?: string;
}

/** The application's final answer as it came, with `ok` and, after a failure, `error` always set. */
export type UpdateAnswer = Fields & { ok: boolean };

/** An application that says nothing for this long has stopped. */
const UPDATE_PORT_IDLE_TIMEOUT_MS = 120_000;
const PROGRESS_PHASES = ['checking', 'downloading', 'unpacking', 'verifying'];

/** Asks for one step of the application's update and waits for its end, however long it reports progress. */
export function exchangeUpdate(
  request: UpdateRequest,
  onProgress?: (progress: Fields) => void,
): Promise<UpdateAnswer> {
  return new Promise((resolve) => {
    let port: chrome.runtime.Port;
    try {
      port = platform.runtime.connectNative(NATIVE_HOST);
    } catch {
      resolve({ ok: false, error: 'HOST_NOT_INSTALLED' });
      return;
    }
    let watchdog: ReturnType<typeof setTimeout>;
    const finish = (answer: UpdateAnswer) => {
      clearTimeout(watchdog);
      port.disconnect();
      resolve(answer);
    };
    const watch = () => {
      clearTimeout(watchdog);
      watchdog = setTimeout(
        () => finish({ ok: false, phase: 'failed', error: 'HOST_TIMEOUT' }),
        UPDATE_PORT_IDLE_TIMEOUT_MS,
      );
    };

    port.onMessage.addListener((message: unknown) => {
      watch();
      if (isFields(message) && PROGRESS_PHASES.includes(textOf(message.phase))) onProgress?.(message);
      else finish(finalAnswer(message));
    });
    port.onDisconnect.addListener(() => {
      const detail = platform.runtime.lastError?.message ?? '';
      finish({ ok: false, error: disconnectCode(detail), detail });
    });
    watch();
    try {
      port.postMessage({ cmd: 'update', ...request });
    } catch {
      finish({ ok: false, error: 'HOST_DISCONNECTED' });
    }
  });
}

const ERROR_OF_PHASE: Record<string, string> = {
  busy: 'HOST_BUSY',
  failed: 'UPDATE_FAILED',
  rolled_back: 'UPDATE_FAILED',
};

function finalAnswer(message: unknown): UpdateAnswer {
  if (!isFields(message)) return { ok: false, error: 'UPDATE_FAILED' };
  const failure = ERROR_OF_PHASE[textOf(message.phase)] ?? (message.ok === false ? 'UPDATE_FAILED' : '');
  if (!failure) return { ...message, ok: true };
  return { ...message, ok: false, error: textOf(message.error) || failure };
}
