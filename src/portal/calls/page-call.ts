/**
 * What the worker asks the logged-in portal page to do. Only plain data crosses into the page, so a
 * file travels as a list of numbers.
 */
export interface PageCall {
  op: 'session' | 'fetch' | 'recall';
  /**
   * Names a call that may leave this page once at the most. A recall gives that call's answer, or keeps it
   * from ever leaving when it has not left yet.
   */
  once?: string;
  /** Later than this it no longer leaves. */
  until?: number;
  /** The gateway that holds where the page names none of the tax authority's. */
  apiHost?: string;
  /** The authority's domain, under which a gateway that the page names must lie. */
  domain?: string;
  /** As which company the page has to be logged in: under another one the call never leaves. */
  taxRin?: string;
  method?: string;
  path?: string;
  body?: unknown;
  contentType?: string;
  timeoutMs?: number;
  /** Sends `zipBytes` as the one file of a form in place of a body. */
  multipart?: boolean;
  field?: string;
  filename?: string;
  zipBytes?: readonly number[];
}

/**
 * Runs inside the portal's page, with the page's own login, which never leaves it. The function
 * travels there as text, so it may use nothing defined outside of it.
 */
export async function qvPortal(call: PageCall): Promise<unknown> {
  type Login = Record<string, unknown>;
  const page = globalThis as unknown as {
    localStorage?: Storage;
    sessionStorage?: Storage;
    __quorvalenCalls?: Map<string, Promise<unknown>>;
  };
  interface Storage {
    length: number;
    key(index: number): string | null;
    getItem(key: string): string | null;
  }

  const record = (value: unknown): Login => (value && typeof value === 'object' ? (value as Login) : {});

  const reasonOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure));

  /** The stored value, or its part "user", when it carries a token. */
  function loginIn(text: string | null): Login | null {
    try {
      const stored = record(JSON.parse(text ?? ''));
      const holdsToken = (login: Login) =>
        typeof login.access_token === 'string' && login.access_token !== '';
      return [stored, record(stored.user)].find(holdsToken) ?? null;
    } catch {
      return null;
    }
  }

  function loginOf(area: () => Storage | undefined, isKey: (key: string) => boolean): Login | null {
    try {
      const storage = area();
      for (let index = 0; storage && index < storage.length; index++) {
        const key = storage.key(index) ?? '';
        const login = isKey(key) ? loginIn(storage.getItem(key)) : null;
        if (login) return login;
      }
    } catch {
      // The page may not read this storage.
    }
    return null;
  }

  function endOf(login: Login): number {
    const stated = Number(login.expires_at);
    if (stated) return stated;
    try {
      const payload = String(login.access_token).split('.')[1]!.replace(/-/g, '+').replace(/_/g, '/');
      const padded = payload.padEnd(Math.ceil(payload.length / 4) * 4, '=');
      return Number(JSON.parse(atob(padded)).exp) || 0;
    } catch {
      return 0;
    }
  }

  function session(login: Login, exp: number) {
    const profile = record(login.profile);
    const taxRin = String(profile.TaxRin || profile.taxRin || profile.tax_rin || '').replace(/\D/g, '');
    const branches = profile.Branches;
    return {
      state: 'ok',
      exp,
      taxRin,
      branches: branches === undefined || branches === null || branches === '' ? null : String(branches),
    };
  }

  /** A page that was tampered with must not lead the login to another host. */
  function gateway(): string | null {
    const domain = String(call.domain).replace(/\./g, '\\.');
    const isGateway = new RegExp(`^https://[a-z0-9.-]+\\.${domain}$`, 'i');
    const named = (globalThis as Record<string, unknown>).REACT_APP_PublicGatewayApiBaseURL;
    const address = typeof named === 'string' ? named.replace(/(?<!\/)\/+$/, '') : '';
    return [address, String(call.apiHost)].find((one) => isGateway.test(one)) ?? null;
  }

  function form(bytes: readonly number[]): FormData {
    const data = new FormData();
    const file = new Blob([Uint8Array.from(bytes)], { type: 'application/zip' });
    data.append(call.field || 'bulkSubmission', file, call.filename || 'receipts.zip');
    return data;
  }

  async function send(address: string, token: unknown) {
    const headers: Record<string, string> = {
      Authorization: `Bearer ${token}`,
      Accept: 'application/json, text/plain, */*',
    };
    let body: FormData | string | undefined;
    if (call.multipart && Array.isArray(call.zipBytes)) body = form(call.zipBytes);
    else if (call.body !== undefined && call.body !== null) {
      headers['Content-Type'] = call.contentType || 'application/json';
      body = JSON.stringify(call.body);
    }
    const abort = new AbortController();
    const timer = setTimeout(() => abort.abort(), call.timeoutMs || 45_000);
    try {
      const method = call.method || 'GET';
      const answer = await fetch(address, {
        method,
        headers,
        body,
        credentials: 'omit',
        signal: abort.signal,
      });
      const text = await answer.text();
      const { status } = answer;
      try {
        return { status, body: JSON.parse(text), text: '' };
      } catch {
        return { status, body: null, text: text.slice(0, status === 200 ? 400_000 : 300) };
      }
    } catch (failure) {
      return { network: true, error: reasonOf(failure) };
    } finally {
      clearTimeout(timer);
    }
  }

  /** Whoever comes first decides what became of the call: nothing runs between the look and the sending. */
  function atMostOnce(start: () => Promise<unknown>): Promise<unknown> {
    if (!call.once) return start();
    page.__quorvalenCalls ??= new Map();
    const answer = page.__quorvalenCalls.get(call.once) ?? start();
    page.__quorvalenCalls.set(call.once, answer);
    return answer;
  }

  try {
    if (call.op === 'recall') return await atMostOnce(async () => ({ recalled: true }));
    const isOidc = (key: string) => key.startsWith('oidc.user:');
    const login =
      loginOf(
        () => page.localStorage,
        (key) => key === 'USER_DATA',
      ) ??
      loginOf(() => page.sessionStorage, isOidc) ??
      loginOf(() => page.localStorage, isOidc);
    if (!login) return { state: 'no_token' };
    const exp = endOf(login);
    if (exp && exp - Math.floor(Date.now() / 1000) < 60) return { state: 'expired', exp };
    const present = session(login, exp);
    if (call.op === 'session') return present;
    if (call.taxRin && call.taxRin !== present.taxRin) return { state: 'no_token' };

    const host = gateway();
    const path = typeof call.path === 'string' ? call.path : '';
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
    const isPath = /^\/api\/v1(?:\.0)?\//i.test(path) && !/[\s\u0000-\u001f]/.test(path);
    if (call.op !== 'fetch' || !host || !isPath) return { status: 0, error: 'BAD_REQUEST' };
    return await atMostOnce(async () => {
      const isLate = call.until !== undefined && Date.now() > call.until;
      return isLate ? { recalled: true } : send(host + path, login.access_token);
    });
  } catch (failure) {
    return { state: 'error', status: 0, error: reasonOf(failure) };
  }
}
