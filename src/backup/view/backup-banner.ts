import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { navigate } from '../../navigation/view/router';
import { quietly } from '../../shared/quietly';
import { textOf } from '../../shared/records';
import { banner } from '../../shared/view/banner';
import { follow } from '../../shared/view/follow';
import { passFocus } from '../../shared/view/keep-focus';
import { html, show, type TemplateResult } from '../../shared/view/render';
import { CARD_ADVICE, CARD_BUTTON, CARD_KEYS, lacksCard } from '../card';
import { stopOffering } from '../listed';
import { hideLockedBackup, LOCKED_BACKUP_KEYS, lockedBackup } from '../locked-backup';
import type { CloudSnapshot } from '../messages';
import { invoicesIn } from '../timeline-entries';
import { BRING_HERE, leftAtOther } from './texts';

/**
 * Offers the account's encrypted backup on every view, when only the owner's key can open it. Until he has the card
 * with that key it says so there, too: he may never look at his backups before he needs them.
 */
export function install(page: Document): boolean {
  const region = page.getElementById('cloud-restore-banner');
  if (!region) return false;
  let locked: CloudSnapshot | null = null;
  let lacks = false;
  let isAdvised = false;
  paint = () => {
    const shown = locked ? offer(locked) : (left ?? (isAdvised ? SAVE_CARD : null));
    passFocus(() => show(region, shown), 'nav-backup');
  };
  // On the view that is in use it would push down what the owner is about to press: it comes with the next one.
  const beginView = () => {
    isAdvised = lacks;
    paint();
  };
  new MutationObserver(beginView).observe(page.body, { attributeFilter: ['data-view'] });
  let isOpening = true;
  follow([...LOCKED_BACKUP_KEYS, ...CARD_KEYS], (records) => {
    locked = lockedBackup(records);
    lacks = lacksCard(records);
    if (isOpening || !lacks) isAdvised = lacks;
    isOpening = false;
    paint();
  });
  return true;
}

let left: TemplateResult | null = null;
let paint = () => {};

/** The backup view knows what other devices have saved. */
export function offerOnEachView(snapshot: CloudSnapshot | undefined, restore: () => void): void {
  left = snapshot ? offerLeft(snapshot, restore) : null;
  paint();
}

const SAVE_CARD = banner({
  tone: 'wait',
  icon: 'key',
  text: CARD_ADVICE,
  actions: html`<button type="button" class="primary" @click=${() => quietly(async () => pageNeighbours.backup?.downloadCard())}>
    ${CARD_BUTTON}
  </button>`,
});

const hide = (press: () => unknown) =>
  html`<button type="button" id="crb-dismiss" class="quiet" @click=${press}>إخفاء</button>`;

function offerLeft(snapshot: CloudSnapshot, restore: () => void) {
  return banner({
    tone: 'ready',
    icon: 'cloud',
    text: leftAtOther(snapshot),
    actions: html`<button type="button" id="crb-left" class="primary" @click=${restore}>${BRING_HERE}</button>
      ${hide(stopOffering)}`,
  });
}

function offer(snapshot: CloudSnapshot) {
  const { counts = {} } = snapshot;
  const contents = `${invoicesIn(counts)} · شركات: ${Math.max(1, counts.companies ?? 1)}`;
  return banner({
    tone: 'ready',
    icon: 'cloud',
    title: 'لقينا نسخة احتياطية مشفرة لشغلك على السيرفر',
    text: html`<span id="crb-detail">آخر نسخة مشفرة بتاريخ <bdi dir="ltr">${textOf(snapshot.created_at).slice(0, 10)}</bdi> (${contents}) — اكتب مفتاح الطوارئ (من بطاقة الطوارئ) لاستعادة كل بياناتك. مش معاك؟ نزّلها من جهازك التاني، أو اضغط «إخفاء» وكمّل من غيرها.</span>`,
    actions: html`<button type="button" id="crb-open" class="primary" @click=${() => navigate('backup')}>استرجاع بياناتي الآن</button>
      ${hide(hideLockedBackup)}`,
  });
}
