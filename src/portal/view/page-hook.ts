import { MAX_BATCH } from '../../core/sign-gate/sign-request';
import { fieldsOf, listOf, textOf } from '../../shared/records';
import { itemDigest } from '../item-digest';
import { SIGN_BUTTON, type SignatureRequest, type Unsigned } from '../sign-messages';

export { b64ToHex, itemDigest } from '../item-digest';
export { MAX_BATCH };

interface SignError {
  error: string;
  halted: boolean;
  tries_left: unknown;
}

interface PendingRequest {
  count: number;
  digests: readonly string[];
  /** What the page listed when the request left. */
  list: string;
}

/** The portal's page: its own globals, and what the hook notes on it for whoever looks into a problem. */
export type PortalWindow = Window & {
  /** What the portal wants signed: items of `hash` and `data`, or their JSON text. */
  dataHashToBeSignedList?: unknown;
  componentCallback?: (signatures: string) => void;
  __quorvaPending?: PendingRequest | null;
  __quorvaSeen?: Record<string, true>;
  __quorvaLastError?: SignError;
  __quorvaEtaInstalled?: boolean;
  __quorvaSignListener?: boolean;
};
type PortalDocument = Document & { __quorvaItidaWatch?: boolean };

export type SignResult =
  { ok: false; error: string; signed: false } | { ok: true; signed: false; pending: true; count: number };

export function readList(page: PortalWindow): readonly unknown[] {
  const list = page.dataHashToBeSignedList;
  if (typeof list !== 'string') return listOf(list);
  try {
    return listOf(JSON.parse(list));
  } catch {
    return [];
  }
}

/** Asks for the signatures of a list of items, of one item, or of the portal's list when none is given. */
export function signHash(page: PortalWindow, input?: unknown): SignResult {
  const items: readonly unknown[] = input == null ? readList(page) : [input].flat();
  if (items.length === 0) return refusal('NO_DIGESTS');
  if (items.length > MAX_BATCH) return refusal('TOO_MANY_DIGESTS');
  const digests = items.map(itemDigest);
  if (digests.includes('')) return refusal('INVALID_DIGEST');
  const key = requestKey(items);
  if (key && page.__quorvaSeen?.[key] === true) return refusal('DUPLICATE');
  if (typeof page.postMessage !== 'function') return refusal('NO_BRIDGE');

  page.__quorvaPending = { count: digests.length, digests, list: digestsOfList(page) };
  const request: SignatureRequest = {
    source: 'quorvalen-sign',
    digests,
    signables: items.map(fieldsOf).map(({ hash, data }) => ({ hash: textOf(hash), data: textOf(data) })),
    idempotency_key: key,
  };
  page.postMessage(request, page.location?.origin || '*');
  return { ok: true, signed: false, pending: true, count: digests.length };
}

function refusal(error: string): SignResult {
  return { ok: false, error, signed: false };
}

function refuse(page: PortalWindow, error: string): void {
  page.__quorvaLastError = { error, halted: false, tries_left: null };
  tellPanel(page, error);
}

function tellPanel(page: PortalWindow, error: string): void {
  const message: Unsigned = { source: 'quorvalen-unsigned', error };
  page.postMessage?.(message, page.location?.origin || '*');
}

/** Names a request whose items all carry a key of their own; the portal's items carry none. */
function requestKey(items: readonly unknown[]): string {
  const keys = items.map((item) => fieldsOf(item).idempotency_key);
  return keys.every(Boolean) ? keys.join('|') : '';
}

function digestsOfList(page: PortalWindow): string {
  return readList(page).map(itemDigest).join();
}

/**
 * Hands a complete answer to the portal, in the order of its list; any other leaves only its error.
 * The callback belongs to the document that the page shows: once it lists another one, the signatures
 * wait in the sign gate until the first is opened and pressed again.
 */
export function onSignature(page: PortalWindow, data: unknown): boolean {
  const answer = fieldsOf(data);
  if (answer.source !== 'quorvalen-signature') return false;
  const digests = listOf(answer.digests);
  const signatures = listOf(answer.signatures);
  if (!isComplete(page, digests, signatures)) {
    const error = textOf(answer.error) || (signatures.length ? 'SIGNATURE_COUNT_MISMATCH' : '');
    if (error) {
      const { halted, tries_left = null } = answer;
      page.__quorvaLastError = { error, halted: halted === true, tries_left };
      // They belong to a document that the owner has left for another one.
      if (signatures.length > 0 && signatures.length === digests.length) tellPanel(page, 'DOCUMENT_CHANGED');
    }
    return false;
  }
  const list = digestsOfList(page);
  if (list && list !== page.__quorvaPending?.list) {
    refuse(page, 'DOCUMENT_CHANGED');
    return false;
  }
  page.__quorvaPending = null;
  const key = textOf(answer.idempotency_key);
  if (key) page.__quorvaSeen = { ...page.__quorvaSeen, [key]: true };
  page.componentCallback?.(JSON.stringify(signatures.map((signature) => ({ signature }))));
  return true;
}

/** The digests tell whose answer it is: the owner may have pressed for another document in the meantime. */
function isComplete(page: PortalWindow, digests: readonly unknown[], signatures: readonly unknown[]) {
  const wanted = page.__quorvaPending?.digests ?? [];
  return (
    wanted.length > 0 &&
    digests.length === wanted.length &&
    signatures.length === wanted.length &&
    wanted.every((digest, index) => digests[index] === digest && textOf(signatures[index]) !== '')
  );
}

/** Every press of the portal's sign button asks for the signatures; the portal's own handlers still run. */
export function watchSignButton(document: PortalDocument | undefined, page: PortalWindow): boolean {
  if (!document || document.__quorvaItidaWatch) return false;
  document.__quorvaItidaWatch = true;
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target as Element | null)?.closest?.(`#${SIGN_BUTTON}`)) return;
      event.preventDefault();
      const result = signHash(page, readList(page));
      if (!result.ok) refuse(page, result.error);
    },
    true,
  );
  return true;
}

export function install(page: PortalWindow): true {
  page.__quorvaEtaInstalled = true;
  if (!page.__quorvaSignListener) {
    page.__quorvaSignListener = true;
    page.addEventListener('message', (event) => {
      if (event.source === page && event.origin === page.location.origin) onSignature(page, event.data);
    });
  }
  watchSignButton(page.document, page);
  return true;
}
