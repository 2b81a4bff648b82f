import { codesView } from '../../item-codes/map-rows';
import { createCodesTab } from '../../item-codes/view/tab/codes-tab';
import { cardView } from '../directory/card-view';
import { directoryView } from '../directory/directory-view';
import { errorText } from '../error-texts';
import { hasProblemText, problemText } from '../problem-texts';
import { KINDS } from '../systems';
import { BETA_LABEL, BETA_NOTE, INGEST_RESPONSE, invoiceStatus, maskToken, rowProblemText } from '../texts';
import { formatNum, relTime } from '../times';
import { createOdooFlow } from './flows/odoo-flow';
import { createWooFlow } from './flows/woo-flow';
import { installFrame } from './frame';
import { laterPanel } from './panel';
import { createSystemsTab } from './systems/systems-tab';

export { navigate, open, openCodes } from '../../app/view/router';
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
  invoiceStatus,
  KINDS,
  maskToken,
  problemText,
  relTime,
  rowProblemText,
};

/** Mounts the Connect view; call it before the page's router, which opens the first tab. */
export function install(page: Document): boolean {
  const codes = createCodesTab();
  return installFrame(
    page,
    {
      systems: createSystemsTab(),
      upload: laterPanel('upload', 'رفع الملفات جاي قريب', 'هتقدر ترفع ملف مبيعاتك Excel أو CSV من هنا.'),
      codes,
      api: laterPanel('plug', 'الربط المباشر جاي قريب', 'هتلاقي هنا المفتاح اللي نظامك يبعت بيه الفواتير.'),
      settings: laterPanel('list', 'الإعدادات جاية قريب', 'هتضبط من هنا ضريبة الحساب وقواعد كل ربط.'),
      odoo: createOdooFlow(),
      woo: createWooFlow(),
    },
    codes.showFirst,
  );
}
