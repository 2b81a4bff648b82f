import { platform } from '../shared/platform';
import { SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN } from '../shared/settings';
import { hasLoaded } from '../shared/tabs';
import { type AutoLoginResult, logIn, refused } from './automatic-login';
import { sapLogin } from './login-store';
import { isExactSapAppOrigin, isExactSapLoginOrigin } from './origins';

/** `alreadyLoggedIn`: the tab came to the application without a login. */
export type SapLoginResult = AutoLoginResult & { alreadyLoggedIn?: true };

let attemptUnderWay = false;

/** Whether the browser lets the extension into both the login page and the application. */
export function hasSapLoginPermissions(): Promise<boolean> {
  return platform.permissions
    .contains({ origins: [SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN] })
    .catch(() => false);
}

/** In the application, and past the step that hands the login over to it. */
export function isSapLandedUrl(address: string): boolean {
  return !address.includes('/saml2/') && isExactSapAppOrigin(address);
}

/** Logs the tab in to the core-taxation portal with the saved login. */
export async function attemptSapAutoLogin(
  tabId: number,
  { alreadyAttempted = false } = {},
): Promise<SapLoginResult> {
  if (attemptUnderWay || alreadyAttempted) return refused('ALREADY_ATTEMPTED');
  attemptUnderWay = true;
  try {
    const outcome = await logIn(
      {
        login: sapLogin,
        mayLogIn: hasSapLoginPermissions,
        isLoginPage: isExactSapLoginOrigin,
        async loggedIn(tab, isLastLook) {
          return isSapLandedUrl(tab.url ?? '') && (hasLoaded(tab) || isLastLook) ? {} : null;
        },
        inject: 'qvSapLoginInject',
        inspect: 'qvSapLoginInspect',
      },
      tabId,
    );
    return outcome.ok && !outcome.attempted ? { ...outcome, alreadyLoggedIn: true } : outcome;
  } finally {
    attemptUnderWay = false;
  }
}
