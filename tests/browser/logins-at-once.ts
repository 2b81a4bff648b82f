import { attemptPortalAutoLogin } from '../../src/logins/portal-login';

/** Runs inside the worker: several parts of the extension need the portal's login in the same moment. */
export const logInAtOnce = (tabs: readonly number[]) =>
  Promise.all(tabs.map((tabId) => attemptPortalAutoLogin(tabId, {})));
