import { platform } from '../shared/platform';

/** What became of typing a login into its page. */
export type Filled =
  | { ok: true; submitted: true }
  | { ok: false; reason: 'WRONG_ORIGIN' | 'CAPTCHA_OR_2FA' | 'FORM_NOT_FOUND' | 'INJECT_ERROR' };

/** What the page says after the login was sent. */
export interface Inspected {
  captcha: boolean;
  errorText: string;
}

/** The functions that the script `entries/login-page.ts` brings into a login page. */
export interface LoginPageFunctions {
  qvPortalLoginInject(email: string, password: string): Filled;
  qvPortalLoginInspect(): Inspected;
  qvSapLoginInject(username: string, password: string): Filled;
  qvSapLoginInspect(): Inspected;
}

/** Calls one of them in the tab; undefined when the page was left meanwhile. */
export async function inLoginPage<Name extends keyof LoginPageFunctions>(
  tabId: number,
  name: Name,
  ...args: Parameters<LoginPageFunctions[Name]>
): Promise<ReturnType<LoginPageFunctions[Name]> | undefined> {
  const target = { tabId };
  await platform.scripting.executeScript({ target, files: ['login-page.js'] });
  const [frame] = await platform.scripting.executeScript({ target, func: callByName, args: [name, args] });
  return frame?.result as ReturnType<LoginPageFunctions[Name]> | undefined;
}

/** Travels into the page as text, so it uses nothing defined outside of it. */
function callByName(name: string, args: string[]): unknown {
  const page = globalThis as unknown as Record<string, ((...given: string[]) => unknown) | undefined>;
  return page[name]?.(...args);
}
