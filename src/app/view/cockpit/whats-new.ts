import { outsideLink } from '../../../navigation/view/links';
import { WELCOME_PAGE } from '../../../shared/own-pages';
import { STORE_LINKS } from '../../../shared/settings';
import { dialog, openDialog } from '../../../shared/view/dialog';
import { withEndings } from '../../../shared/view/file-endings';
import { html, show } from '../../../shared/view/render';

const DIALOG = 'qvn-wn-modal';

const NEWS = [
  '• التوقيع المشفّر بالفلاشة عن بُعد',
  '• فلاتر ربع سنوية ديناميكية متزامنة بين الإقرار السنوي ونموذج 10 ونموذج 41 وساب بدون تعارض.',
  '• تصفير أخطاء شيت رفع ساب نموذج 10 (استكمال العنوان الناقص، ضبط الخصم، ومعالجة المشتريات والمرتجعات).',
  '• دعم أصلي لويندوز (.msi / .exe / Microsoft Store) وماك (.dmg / .pkg) وأوبونتو (.deb / Snap) والأندرويد (Google Play / .apk).',
];

/** What the present release brought. */
export function install(page: Document): boolean {
  const region = page.getElementById('whats-new');
  if (!region) return false;
  show(
    region,
    dialog({
      id: DIALOG,
      title: 'ما الجديد في كورفالين (v0.1.11 + Desktop/Android 1.0.0)',
      body: html`${NEWS.map((line) => html`<p>${withEndings(line)}</p>`)}`,
      actions: html`${outsideLink(`${WELCOME_PAGE}?whatsnew=0.1.11`, 'سجل الإصدارات الكامل ←')}
        ${outsideLink(STORE_LINKS.downloadsHub, 'صفحة التحميلات والمتاجر الرسمية')}`,
    }),
  );
  return true;
}

export function openWhatsNew(): void {
  openDialog(DIALOG);
}
