import { trimmed } from '../../tax-engine/reading';
import { ERP_SERVICE, SEARCH_HELP_SERVICE } from '../portals';

/** What the portal's own application says of the login. */
export interface PageLogin {
  erpServiceUrl: string;
  zgwServiceUrl: string;
  accountId: string;
  account: Record<string, unknown> | null;
}

interface Component {
  getDataProvider?(): {
    ERP?: { getServiceUrl?(): unknown; hasPendingRequests?(): boolean };
    getContextAccountId?(): unknown;
    getContextAccount?(): (Record<string, unknown> & { getData?(): Record<string, unknown> }) | null;
  };
  oModels?: { SeahlpsModel?: { sServiceUrl?: unknown } };
}

/** The global object of the portal's page, as far as the reader knows it. */
export interface PortalPage {
  sap?: { ui?: { getCore?(): { getComponent?(name: string): Component | undefined } } };
  fetch?: typeof fetch;
  /** Set by the worker to pause whatever reads in this page. */
  __quorvaSapSyncCancel?: boolean;
  /** The reading that began last. */
  __quorvaSapReading?: object;
}

/** Whatever the application doesn't tell keeps its usual value. */
export function loginOfPage(page: PortalPage): PageLogin {
  const login: PageLogin = {
    erpServiceUrl: ERP_SERVICE,
    zgwServiceUrl: SEARCH_HELP_SERVICE,
    accountId: '',
    account: null,
  };
  try {
    const core = page.sap?.ui?.getCore?.();
    const provider = core?.getComponent?.('AppComponent')?.getDataProvider?.();
    login.erpServiceUrl = serviceAt(provider?.ERP?.getServiceUrl?.()) || login.erpServiceUrl;
    login.accountId = trimmed(provider?.getContextAccountId?.());
    const account = provider?.getContextAccount?.();
    login.account = account?.getData?.() ?? account ?? null;
    const helps = core?.getComponent?.('HomeComponent')?.oModels?.SeahlpsModel?.sServiceUrl;
    login.zgwServiceUrl = serviceAt(helps) || login.zgwServiceUrl;
  } catch {
    // What was found before stays.
  }
  return login;
}

export function serviceAt(address: unknown): string {
  return trimmed(address).replace(/(?<!\/)\/+$/, '');
}
