/*
 * Shows a banner about the last update until the owner dismisses it. follow hands over the stored
 * update record, and one without seenInApp paints the banner. The button doesn't touch the page:
 * it marks that same record as seen, and the banner goes when follow reports the change.
 */
import { KEY_LAST_UPDATE } from '../../../core/whats-new';
import { releaseFor } from '../../../onboarding/releases';
import { extVersion } from '../../../shared/ext-version';
import { changeRecord } from '../../../shared/storage';
import { banner } from '../../../shared/view/banner';
import { follow } from '../../../shared/view/follow';
import { icon } from '../../../shared/view/icon';
import { html, nothing, show } from '../../../shared/view/render';
import { announce, UNEXPECTED_ERROR } from '../../../shared/view/status-line';

const SAFE = 'تم الحفاظ على تشفيرك ومفاتيحك ومزامنتك بالكامل 100% دون أي مساس.';

/** Tells once that the extension brought itself up to date. */
export function install(page: Document): boolean {
  const region = page.getElementById('qvn-whatsnew-banner');
  if (!region) return false;
  follow([KEY_LAST_UPDATE], ({ [KEY_LAST_UPDATE]: update }) =>
    show(region, update && !update.seenInApp ? news(update.to || extVersion()) : nothing),
  );
  return true;
}

const news = (version: string) =>
  banner({
    tone: 'ready',
    title: html`تم التحديث تلقائياً إلى كورفالين <bdi>v${version}</bdi>`,
    text: html`${releaseFor(version).items.map(({ title }) => `• ${title} `)}<br />${icon('lock')} ${SAFE}`,
    actions: html`<button type="button" @click=${hide}>فهمت، إخفاء</button>`,
  });

async function hide(): Promise<void> {
  try {
    // Without a record the falsy value goes back as it is, so no record is made up that holds
    // seenInApp alone. The spread keeps the other fields.
    await changeRecord(KEY_LAST_UPDATE, (update) => update && { ...update, seenInApp: true });
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
  }
}
