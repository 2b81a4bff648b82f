import { navigate } from '../../navigation/view/router';
import { textOf } from '../../shared/records';
import { banner } from '../../shared/view/banner';
import { follow } from '../../shared/view/follow';
import { html, nothing, show } from '../../shared/view/render';
import { hideLockedBackup, LOCKED_BACKUP_KEYS, lockedBackup } from '../locked-backup';
import type { CloudSnapshot } from '../messages';
import { invoicesIn } from '../timeline-entries';

/** Offers the account's encrypted backup, when only the owner's key can open it. */
export function install(page: Document): boolean {
  const region = page.getElementById('cloud-restore-banner');
  if (!region) return false;
  follow(LOCKED_BACKUP_KEYS, (records) => {
    const locked = lockedBackup(records);
    show(region, locked ? offer(locked) : nothing);
  });
  return true;
}

function offer({ created_at, counts = {} }: CloudSnapshot) {
  const contents = `${invoicesIn(counts)} · شركات: ${Math.max(1, counts.companies ?? 1)}`;
  return banner({
    tone: 'ready',
    icon: 'cloud',
    title: 'لقينا نسخة احتياطية مشفرة لشغلك على السيرفر',
    text: html`<span id="crb-detail">آخر نسخة مشفرة بتاريخ <bdi dir="ltr">${textOf(created_at).slice(0, 10)}</bdi> (${contents}) — اكتب مفتاح الطوارئ (من بطاقة الطوارئ) لاستعادة كل بياناتك. مش معاك؟ نزّلها من جهازك التاني، أو اضغط «إخفاء» وكمّل من غيرها.</span>`,
    actions: html`<button type="button" id="crb-open" class="primary" @click=${() => navigate('backup')}>استرجاع بياناتي الآن</button>
      <button type="button" id="crb-dismiss" class="quiet" @click=${hideLockedBackup}>إخفاء</button>`,
  });
}
