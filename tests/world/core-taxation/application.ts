/*
 * Builds the HTML of the application's page from the logged-in account and the open return. The
 * script that imitates the runtime comes first, because the form's script may draw its screen at
 * once and then extends the window.sap it finds.
 */
import { type Answer, html } from '../system';
import type { ReturnForm } from './return-form';
import type { TaxAccount } from './tax-account';

const SERVICES = '/sap/opu/odata/sap';

/** The core-taxation application's page, with as much of its own scripts' interface as others may ask for. */
export function applicationPage(
  { accountId, name }: TaxAccount,
  form: ReturnForm,
  { withRuntime = true } = {},
): Answer {
  return html(`<!doctype html><html lang="ar" dir="rtl"><title>المنظومة الضريبية</title>
    <body><h1>الإقرارات الضريبية</h1>${withRuntime ? `<script>${runtime(accountId, name)}</script>` : ''}
    <script>${form.script(`${SERVICES}/ERP_FMCA_MC_SRV`)}</script>`);
}

/**
 * The account's id and name go in through JSON.stringify, so quotes in a name can't end the
 * script's own strings.
 */
function runtime(accountId: string, name: string): string {
  return `const ERP = { getServiceUrl: () => '${SERVICES}/ERP_FMCA_MC_SRV/' };
  const components = {
    AppComponent: { getDataProvider: () => ({
      ERP,
      getContextAccountId: () => ${JSON.stringify(accountId)},
      getContextAccount: () => ({ getData: () => (${JSON.stringify({ FullName: name })}) }),
    }) },
    HomeComponent: { oModels: { SeahlpsModel: { sServiceUrl: '${SERVICES}/ZGW_SEARCHHELPS_MCF_SRV/' } } },
  };
  window.sap = { ui: { getCore: () => ({ getComponent: (name) => components[name] }) } };`;
}
