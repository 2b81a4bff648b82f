import { KEY_ACCOUNT } from '../../core/account/account-record';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { navigate } from '../../navigation/view/router';
import { quietly } from '../../shared/quietly';
import { storedRecord } from '../../shared/storage';
import { banner } from '../../shared/view/banner';
import { html, nothing, show } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { backupThatNeedsKey } from '../backup-that-needs-key';

/** Offers a fresh device the account's encrypted backup, when only the owner's key can open it. */
export function install(page: Document): boolean {
  const region = page.getElementById('cloud-restore-banner');
  if (!region) return false;
  const hide = () => show(region, nothing);
  const open = () => {
    navigate('backup');
    hide();
  };
  quietly(async () => {
    const account = await storedRecord(KEY_ACCOUNT);
    if (!account?.linked || !pageNeighbours.backup) return;
    const found = await backupThatNeedsKey(pageNeighbours.backup, () =>
      send('vault-backup-cloud', { op: 'list' }),
    );
    if (found) show(region, offer(found, open, hide));
  });
  page.addEventListener('quorvalen:vault-restored', hide);
  return true;
}

function offer(found: string, open: () => void, hide: () => void) {
  return banner({
    tone: 'ready',
    icon: 'cloud',
    title: 'لقينا نسخة احتياطية مشفرة لشغلك على السيرفر',
    text: html`<span id="crb-detail">${found}</span>`,
    actions: html`<button type="button" id="crb-open" class="primary" @click=${open}>استرجاع بياناتي الآن</button>
      <button type="button" id="crb-dismiss" class="quiet" @click=${hide}>إخفاء</button>`,
  });
}
