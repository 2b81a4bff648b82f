import { CORE_TAX_PORTAL, SAP_HOME_URL } from '../../../src/shared/settings';
import { CORE_TAX_LOOK, LoginPage } from '../login-page';
import { type Answer, hostOf, html, redirect, type System, type WorldRequest } from '../system';
import { applicationPage } from './application';
import { PortalData } from './portal-data';
import { ReturnForm } from './return-form';
import { companyOfThreeYears } from './three-years';

const { authOrigin, authPort, origin, port, workspaceOrigin } = CORE_TAX_PORTAL;
const HANDOVER = '/saml2/acs';

/** The core-taxation portal: an application that hands whoever is not logged in to its login page. */
export class CoreTaxPortal implements System {
  readonly hosts = [hostOf(origin), hostOf(`${origin}:${port}`), hostOf(workspaceOrigin)];
  loggedIn: boolean = false;
  /** Whose login it is. */
  account = companyOfThreeYears();
  /** Whether the application's page tells others about itself. */
  withRuntime: boolean = true;
  /** The VAT return that is open there. */
  form = new ReturnForm();
  readonly data = new PortalData(
    () => this.account,
    (request) => this.form.answer(request),
    () => this.form.drafts(),
  );
  readonly loginPage = new LoginPage([hostOf(authOrigin), hostOf(`${authOrigin}:${authPort}`)], {
    ...CORE_TAX_LOOK,
    enter: () => `${origin}:${port}${HANDOVER}`,
  });

  answer(request: WorldRequest): Answer | Promise<Answer> {
    // The page that takes the login over lies on the application's host, but it is not the application.
    if (request.path === HANDOVER) {
      this.loggedIn = true;
      return html(`<script>location.replace(${JSON.stringify(SAP_HOME_URL)})</script>`);
    }
    if (request.host === hostOf(workspaceOrigin)) return html('<h1>مساحة عمل الممول</h1>');
    if (!this.loggedIn) return redirect(`${authOrigin}:${authPort}/auth`);
    if (this.data.owns(request)) return this.data.answer(request);
    return applicationPage(this.account, this.form, { withRuntime: this.withRuntime });
  }
}
