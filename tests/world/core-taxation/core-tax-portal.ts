import { CORE_TAX_PORTAL } from '../../../src/shared/settings';
import { CORE_TAX_LOOK, LoginPage } from '../login-page';
import { type Answer, hostOf, html, redirect, type System, type WorldRequest } from '../system';

const { authOrigin, authPort, origin, port } = CORE_TAX_PORTAL;
const HANDOVER = '/saml2/acs';

/** The core-taxation portal: an application that hands whoever is not logged in to its login page. */
export class CoreTaxPortal implements System {
  readonly hosts = [hostOf(origin), hostOf(`${origin}:${port}`)];
  loggedIn: boolean = false;
  readonly loginPage = new LoginPage([hostOf(authOrigin), hostOf(`${authOrigin}:${authPort}`)], {
    ...CORE_TAX_LOOK,
    enter: () => `${origin}:${port}${HANDOVER}`,
  });

  answer({ path }: WorldRequest): Answer {
    // The page that takes the login over lies on the application's host, but it is not the application.
    if (path === HANDOVER) {
      this.loggedIn = true;
      return html(`<script>location.replace('/sap/bc/ui5_ui5/sap/ZETA_MCFAPP/index.html')</script>`);
    }
    return this.loggedIn ? html('<h1>الإقرارات الضريبية</h1>') : redirect(`${authOrigin}:${authPort}/auth`);
  }
}
