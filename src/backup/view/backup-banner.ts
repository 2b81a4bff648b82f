import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { navigate } from '../../navigation/view/router';
import { quietly } from '../../shared/quietly';
import { textOf } from '../../shared/records';
import { banner } from '../../shared/view/banner';
import { follow } from '../../shared/view/follow';
import { passFocus } from '../../shared/view/keep-focus';
import { html, show } from '../../shared/view/render';
import { CARD_ADVICE, CARD_BUTTON, CARD_KEYS, lacksCard } from '../card';
import { backupBeside, hideLockedBackup, LOCKED_BACKUP_KEYS, lockedBackup } from '../locked-backup';
import type { CloudSnapshot } from '../messages';
import { invoicesIn } from '../timeline-entries';
import { OF_ANOTHER_DEVICE } from './texts';

/**
 * Offers the account's encrypted backup on every view, when only the owner's key can open it. Until he has the card
 * with that key it says so there, too: he may never look at his backups before he needs them.
 */
export function install(page: Document): boolean {
  const region = page.getElementById('cloud-restore-banner');
  if (!region) return false;
  follow([...LOCKED_BACKUP_KEYS, ...CARD_KEYS], (records) => {
    const locked = lockedBackup(records);
    const beside = backupBeside(records);
    const advice = lacksCard(records) ? SAVE_CARD : null;
    const shown = locked ? offer(locked) : beside ? offerBeside(beside) : advice;
    passFocus(() => show(region, shown), 'nav-backup');
  });
  return true;
}

const SAVE_CARD = banner({
  tone: 'wait',
  icon: 'key',
  text: CARD_ADVICE,
  actions: html`<button type="button" class="primary" @click=${() => quietly(async () => pageNeighbours.backup?.downloadCard())}>
    ${CARD_BUTTON}
  </button>`,
});

const HIDE = html`<button type="button" id="crb-dismiss" class="quiet" @click=${hideLockedBackup}>إخفاء</button>`;

const dateOf = ({ created_at }: CloudSnapshot) =>
  html`<bdi dir="ltr">${textOf(created_at).slice(0, 10)}</bdi>`;

function offerBeside(snapshot: CloudSnapshot) {
  return banner({
    tone: 'ready',
    icon: 'cloud',
    title: OF_ANOTHER_DEVICE,
    text: html`<span id="crb-detail">آخر نسخة منه بتاريخ ${dateOf(snapshot)}. لو ناقصك حاجة، رجّعه وهييجي جنب اللي هنا.</span>`,
    actions: html`<button type="button" id="crb-open" class="primary" @click=${() => navigate('backup')}>سجل النسخ</button>
      ${HIDE}`,
  });
}

function offer(snapshot: CloudSnapshot) {
  const { counts = {} } = snapshot;
  const contents = `${invoicesIn(counts)} · شركات: ${Math.max(1, counts.companies ?? 1)}`;
  return banner({
    tone: 'ready',
    icon: 'cloud',
    title: 'لقينا نسخة احتياطية مشفرة لشغلك على السيرفر',
    text: html`<span id="crb-detail">آخر نسخة مشفرة بتاريخ ${dateOf(snapshot)} (${contents}) — اكتب مفتاح الطوارئ (من بطاقة الطوارئ) لاستعادة كل بياناتك. مش معاك؟ نزّلها من جهازك التاني، أو اضغط «إخفاء» وكمّل من غيرها.</span>`,
    actions: html`<button type="button" id="crb-open" class="primary" @click=${() => navigate('backup')}>استرجاع بياناتي الآن</button>
      ${HIDE}`,
  });
}
