import { closeDialog, dialog, openDialog } from '../../shared/view/dialog';
import { html, show } from '../../shared/view/render';

const DRAWER = 'qvn-device-drawer';

/** The frame for what is set up once: the cards in it belong to their own views and stay up to date. */
export function install(page: Document): boolean {
  const region = page.getElementById('device-settings');
  if (!region) return false;
  show(
    region,
    dialog({
      id: DRAWER,
      shape: 'drawer',
      title: 'إعدادات الفلاشة والدخول التلقائي المشفّر',
      body: html`<section id="token-card" class="card" aria-label="الفلاشة" data-state="loading" hidden></section>
        <section id="mode-card" class="card" aria-label="طريقة التوقيع" hidden></section>
        <section id="portal-login-card" class="card" aria-label="دخول بوابة الفاتورة الإلكترونية" hidden></section>
        <section id="sap-login-card" class="card" aria-label="دخول بوابة ساب" hidden></section>
        <section id="explainer"></section>`,
    }),
  );
  return true;
}

export function openDeviceDrawer(): void {
  openDialog(DRAWER);
}

export function closeDeviceDrawer(): void {
  closeDialog(DRAWER);
}
