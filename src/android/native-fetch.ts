import { fromBase64, toBase64 } from '../shared/bytes';
import { fieldsOf, numberOf } from '../shared/records';
import { ACCOUNT_SERVER, PUBLIC_SITE } from '../shared/settings';
import { asText } from '../shared/text';
import type { AndroidBridge } from './bridge';

interface Waiting {
  resolve(response: Response): void;
  reject(failure: unknown): void;
}

/**
 * Requests to the account server and the product's site, made by the app: the server doesn't answer the
 * pages' own origin. All others stay with the web view.
 */
export function nativeFetch(bridge: AndroidBridge, webViewFetch: typeof fetch) {
  const waiting = new Map<string, Waiting>();
  let count = 0;

  async function throughApp(request: Request): Promise<Response> {
    const { method, url, headers, signal } = request;
    const body = toBase64(new Uint8Array(await request.arrayBuffer()));
    signal.throwIfAborted();
    const id = `hz_${++count}_${Date.now()}`;
    return new Promise((resolve, reject) => {
      const end = (failure: unknown) => {
        waiting.delete(id);
        reject(failure);
      };
      waiting.set(id, { resolve, reject });
      signal.addEventListener('abort', () => end(signal.reason));
      try {
        bridge.httpRequestAsync(id, method, url, JSON.stringify(Object.fromEntries(headers)), body);
      } catch (failure) {
        end(failure);
      }
    });
  }

  return {
    fetch: ((input, init) =>
      isForApp(input instanceof Request ? input.url : String(input))
        ? throughApp(requestOf(input, init))
        : webViewFetch(input, init)) as typeof fetch,
    /** The app's answer to one of them; one that nobody waits for any more is dropped. */
    answered(id: string, json: string) {
      const asker = waiting.get(id);
      waiting.delete(id);
      try {
        asker?.resolve(responseOf(json));
      } catch (failure) {
        asker?.reject(failure);
      }
    },
  };
}

function isForApp(address: string): boolean {
  const url = URL.parse(address);
  if (url?.origin === PUBLIC_SITE) return true;
  return url?.origin === ACCOUNT_SERVER.origin && url.pathname.startsWith('/account/api/');
}

/** The type of a form names the boundary between its parts, which only the web view knows. */
function requestOf(input: RequestInfo | URL, init: RequestInit = {}): Request {
  const headers = new Headers(init.headers ?? (input instanceof Request ? input.headers : undefined));
  if (init.body instanceof FormData) headers.delete('Content-Type');
  return new Request(input, { ...init, headers });
}

function responseOf(json: string): Response {
  const { network, error, status, headers, bodyBase64 } = fieldsOf(JSON.parse(json || '{}'));
  if (network === true) throw new TypeError(asText(error) || 'Network request failed');
  const bytes = fromBase64(asText(bodyBase64));
  if (!bytes) throw new TypeError('The app answered no base64');
  const response = new Response(bytes.length > 0 ? bytes : null, { status: numberOf(status) || 200 });
  for (const [name, value] of Object.entries(fieldsOf(headers)))
    try {
      response.headers.set(name, asText(value));
    } catch {
      // No page could read it either.
    }
  return response;
}
