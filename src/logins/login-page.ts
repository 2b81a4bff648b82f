import { callInTab, type TabAnswer } from '../shared/in-tab';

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

/** Calls one of them in the tab. */
export function inLoginPage<Name extends keyof LoginPageFunctions>(
  tabId: number,
  name: Name,
  ...args: Parameters<LoginPageFunctions[Name]>
): Promise<TabAnswer<ReturnType<LoginPageFunctions[Name]>>> {
  type Called = (name: string, args: string[]) => ReturnType<LoginPageFunctions[Name]>;
  return callInTab({ tabId }, callByName as Called, [name, args], { files: ['login-page.js'] });
}

/** Travels into the page as text, so it uses nothing defined outside of it. */
function callByName(name: string, args: string[]): unknown {
  const page = globalThis as unknown as Record<string, ((...given: string[]) => unknown) | undefined>;
  return page[name]?.(...args);
}
