import { codesView } from '../../item-codes/map-rows';
import { createCodesTab } from '../../item-codes/view/tab/codes-tab';
import { errorText } from '../error-texts';
import { hasProblemText, problemText } from '../problem-texts';
import { KINDS } from '../systems';
import { BETA_LABEL, BETA_NOTE, INGEST_RESPONSE, invoiceStatus, maskToken, rowProblemText } from '../texts';
import { formatNum, relTime } from '../times';
import { installFrame } from './frame';
import { laterPanel } from './panel';

export { navigate, open, openCodes } from '../../app/view/router';
export {
  BETA_LABEL,
  BETA_NOTE,
  codesView,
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

const SYSTEMS_LATER = 'هتقدر تربط نظام مبيعاتك من هنا، وفواتيره توصل طابور التوقيع لوحدها.';

/** Mounts the Connect view; call it before the page's router, which opens the first tab. */
export function install(page: Document): boolean {
  const codes = createCodesTab();
  return installFrame(
    page,
    {
      systems: laterPanel('link', 'دليل الأنظمة جاي قريب', SYSTEMS_LATER),
      upload: laterPanel('upload', 'رفع الملفات جاي قريب', 'هتقدر ترفع ملف مبيعاتك Excel أو CSV من هنا.'),
      codes,
      api: laterPanel('plug', 'الربط المباشر جاي قريب', 'هتلاقي هنا المفتاح اللي نظامك يبعت بيه الفواتير.'),
      settings: laterPanel('list', 'الإعدادات جاية قريب', 'هتضبط من هنا ضريبة الحساب وقواعد كل ربط.'),
      odoo: laterPanel('link', 'ربط Odoo جاي قريب', SYSTEMS_LATER),
      woo: laterPanel('link', 'ربط WooCommerce جاي قريب', SYSTEMS_LATER),
    },
    codes.showFirst,
  );
}
