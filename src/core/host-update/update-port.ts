import { type Fields, isFields, textOf } from '../../shared/records';
import { callNativeRaw } from '../signing-app/client';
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

let open = 0;

/** True while the application downloads or installs an update for this worker. */
export function isUpdatePortOpen(): boolean {
  return open > 0;
}

/** Asks for one step of the application's update and waits for its end, however long it reports progress. */
export async function exchangeUpdate(
  request: UpdateRequest,
  onProgress?: (progress: Fields) => void,
): Promise<UpdateAnswer> {
  open += 1;
  const result = await callNativeRaw(
    { cmd: 'update', ...request },
    UPDATE_PORT_IDLE_TIMEOUT_MS,
    (message) => {
      if (!isFields(message) || !PROGRESS_PHASES.includes(textOf(message.phase))) return true;
      onProgress?.(message);
      return false;
    },
  );
  open -= 1;
  if (result.ok) return finalAnswer(result.response);
  return { ok: false, phase: 'failed', error: result.error, detail: result.detail };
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
