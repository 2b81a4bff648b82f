/*
 * Builds a list of commands, each with a title, a line under it and an action to run. The entries
 * are written as tuples whose optional fourth member says whether the target is there; the last
 * step filters on it and turns what stays into Command objects. What is there is looked up during
 * the call, so a list that a caller keeps doesn't follow later changes.
 */
import { openDeviceDrawer } from '../../../navigation/view/device-drawer';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate, open } from '../../../navigation/view/router';
import { copyLastInvoice, openQuickInvoice, takesInvoices } from '../../../quick-invoice/view/composer';
import { extVersion } from '../../../shared/ext-version';
import { STORE_LINKS } from '../../../shared/settings';
import { openWhatsNew } from './whats-new';

export interface Command {
  title: string;
  /** Says more of it; may be empty. */
  sub: string;
  /**
   * Typed unknown because some commands hand back whatever navigate or open returns; don't build
   * on the result.
   */
  run(): unknown;
}

/** What the owner can do from anywhere. A command into a view or tab that this page doesn't have is left out. */
export function fixedCommands(): Command[] {
  const { accounting, remoteToken, backup } = pageNeighbours;
  /** A command into a tab of the books, and whether the tab is there. */
  const books = (sub: string) =>
    [() => navigate('accounting', { sub }), accounting?.hasTab(sub) ?? false] as const;
  // Spreading books('vat10') fills the last two members at once: an arrow that navigates to that
  // tab of the accounting view, and the boolean from hasTab('vat10').
  const commands: [title: string, sub: string, run: () => unknown, isThere?: unknown][] = [
    [
      '+ إصدار وتوقيع فاتورة فورية (أو نسخ سابقة)',
      'اختصار N · رقم تسلسلي تلقائي واعتماد فوري',
      () => openQuickInvoice(),
      takesInvoices(),
    ],
    [
      'نسخ آخر فاتورة برقم جديد فوراً',
      'يملأ العميل والأصناف والضرائب بضغطة واحدة',
      copyLastInvoice,
      takesInvoices(),
    ],
    ['الفلاشة عن بُعد: توقيع مشفّر (E2EE)', '', () => navigate('remote'), remoteToken],
    [
      'تجهيز وتنزيل شيت ساب نموذج 10 (24 عموداً)',
      'فحص تلقائي للعناوين والأرقام الضريبية (0 أخطاء)',
      ...books('vat10'),
    ],
    [
      'الإقرار السنوي للضريبة على الدخل (106 / 101 وقانون 6)',
      'فلتر سنوي تلقائي ومقارنة أوفر نظام ضريبي',
      ...books('annual'),
    ],
    ['الموقف الضريبي والتزامات ساب', 'الإقرارات المفتوحة، السجل بالأرقام، والمدفوعات', ...books('sap')],
    ['دفتر الفواتير الشامل (مبيعات ومشتريات)', 'بحث وتصفية وطباعة PDF ومشاركة واتساب', ...books('ledger')],
    ['أكواد الأصناف وربطها', 'أكواد EGS و GS1 المسجلة على البوابة', () => open('codes')],
    ['ربط الأنظمة', 'أودو ووكومرس وأي نظام تاني', () => open('systems')],
    ['رفع ملف فواتير Excel أو CSV', 'مطابقة تلقائية للأعمدة وإضافة للطابور', () => open('upload')],
    [
      'إعدادات الفلاشة والدخول التلقائي للبوابة وساب',
      'حالة القارئ، طريقة التوقيع، والخزنة المحلية',
      openDeviceDrawer,
    ],
    [
      'النسخ الاحتياطي المشفر والمزامنة السحابية',
      'استرجاع وحفظ فوري بمفتاحك التلقائي',
      () => navigate('backup'),
      backup,
    ],
    ["ما الجديد في الإصدار (What's New)", `عرض تحديثات ${extVersion()}`, openWhatsNew],
    [
      'التحميلات والمتاجر الرسمية (Windows / Mac / Linux / Android)',
      'Microsoft Store · Google Play · Ubuntu Snap · Chrome Web Store',
      () => window.open(STORE_LINKS.downloadsHub, '_blank', 'noopener'),
    ],
  ];
  // The default of true takes the place of undefined only, so an entry with three members stays
  // while false or null drops it. That is why books() ends in ?? false.
  return commands
    .filter(([, , , isThere = true]) => isThere)
    .map(([title, sub, run]) => ({ title, sub, run }));
}
