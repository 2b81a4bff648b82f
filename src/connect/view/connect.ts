/*
 * Assembles the Connect page. install() builds a panel for each tab and for both connect flows,
 * then hands them to the frame under fixed names, which the rest of the view uses to move between
 * them. The re-exports let an importer take the router's functions and the view helpers from this
 * one module.
 */
import { codesView } from '../../item-codes/map-rows';
import { createCodesTab } from '../../item-codes/view/tab/codes-tab';
import { hasProblemText, problemText } from '../../queue/problem-texts';
import { ingestSample, resultLabel } from '../api-sample';
import { cardView } from '../directory/card-view';
import { directoryView } from '../directory/directory-view';
import { errorText } from '../error-texts';
import { KINDS } from '../systems';
import { BETA_LABEL, BETA_NOTE, INGEST_RESPONSE, invoiceStatus, maskToken, rowProblemText } from '../texts';
import { formatNum, relTime } from '../times';
import { problemsCsv, templateCsv } from '../upload/csv-files';
import { mappingView, reportStats } from '../upload/mapping-view';
import * as accessBanner from './access-banner';
import { createApiTab } from './api/api-tab';
import { createOdooFlow } from './flows/odoo-flow';
import { createWooFlow } from './flows/woo-flow';
import { installFrame } from './frame';
import { createSettingsTab } from './settings/settings-tab';
import { createSystemsTab } from './systems/systems-tab';
import { createUploadTab } from './upload/upload-tab';

export { navigate, open, openCodes } from '../../navigation/view/router';
export {
  BETA_LABEL,
  BETA_NOTE,
  cardView,
  codesView,
  directoryView,
  errorText,
  formatNum,
  hasProblemText,
  INGEST_RESPONSE,
  ingestSample,
  invoiceStatus,
  KINDS,
  mappingView,
  maskToken,
  problemsCsv,
  problemText,
  relTime,
  reportStats,
  resultLabel,
  rowProblemText,
  templateCsv,
};

/** Mounts the Connect view; call it before the page's router, which opens the first tab. */
export function install(page: Document): boolean {
  accessBanner.install(page);
  // Held in a variable because the frame gets it twice: as a panel and through its showFirst. That
  // method is passed as a bare function, so it must work without `this`.
  const codes = createCodesTab();
  // The keys are panel names: both flows return to the first with enter('systems'), so a renamed
  // key needs its callers changed too.
  return installFrame(
    page,
    {
      systems: createSystemsTab(),
      upload: createUploadTab(),
      codes,
      api: createApiTab(),
      settings: createSettingsTab(),
      odoo: createOdooFlow(),
      woo: createWooFlow(),
    },
    codes.showFirst,
  );
}
