/*
 * Puts the notes of the running release into a dialog and opens it on demand. The dialog is
 * rendered once, by install; openWhatsNew just opens it by the id they share, so install must have
 * run first.
 */
import { outsideLink } from '../../../navigation/view/links';
import { releaseFor } from '../../../onboarding/releases';
import { extVersion } from '../../../shared/ext-version';
import { WELCOME_PAGE } from '../../../shared/own-pages';
import { STORE_LINKS } from '../../../shared/settings';
import { dialog, openDialog } from '../../../shared/view/dialog';
import { withEndings } from '../../../shared/view/file-endings';
import { html, show } from '../../../shared/view/render';

const DIALOG = 'qvn-wn-modal';

/** What the running version brought. */
export function install(page: Document): boolean {
  const region = page.getElementById('whats-new');
  if (!region) return false;
  // The title and the link take the version that releaseFor answers with, not extVersion() itself,
  // so they match the items listed.
  const { version, items } = releaseFor(extVersion());
  show(
    region,
    dialog({
      id: DIALOG,
      title: html`ما الجديد في كورفالين <bdi>v${version}</bdi>`,
      body: html`${items.map(({ title, text }) => html`<h3>${title}</h3><p>${withEndings(text)}</p>`)}`,
      actions: html`${outsideLink(`${WELCOME_PAGE}?whatsnew=${version}`, 'سجل الإصدارات الكامل ←')}
        ${outsideLink(STORE_LINKS.downloadsHub, 'صفحة التحميلات والمتاجر الرسمية')}`,
    }),
  );
  return true;
}

export function openWhatsNew(): void {
  openDialog(DIALOG);
}
