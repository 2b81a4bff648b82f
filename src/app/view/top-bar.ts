/*
 * Paints the bar at the top: the brand and the slot for support in either case, the command search
 * and the account menu only for a linked account. Three values in install's closure drive it: the
 * account record, the state of a logout and the advice to save a card. follow brings the first and
 * the last, unlink reports the state, and each report paints the bar again.
 */
import { CARD_ADVICE, CARD_BUTTON, CARD_KEYS, lacksCard } from '../../backup/card';
import type { AccountRecord } from '../../core/account/account-record';
import { maskEmail } from '../../core/account/masked-email';
import { NOT_UNLINKING, type UnlinkState, unlink } from '../../core/account/view/unlink';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { quietly } from '../../shared/quietly';
import { follow } from '../../shared/view/follow';
import { hostOs } from '../../shared/view/host-os';
import { icon } from '../../shared/view/icon';
import { passFocus } from '../../shared/view/keep-focus';
import { menu } from '../../shared/view/menu';
import { html, nothing, show, type TemplateResult } from '../../shared/view/render';
import { openCommandPalette } from './cockpit/command-palette';
import './top-bar.css';

const PRODUCT = 'كورفالين';

/** The brand, and the linked account with its menu. */
export function install(page: Document): boolean {
  const region = page.getElementById('top-bar');
  if (!region) return false;
  let account: AccountRecord | undefined;
  let state = NOT_UNLINKING;
  let advice: TemplateResult | typeof nothing = nothing;
  const paint = () => {
    // Until the first record arrives account is undefined, which counts as not linked, as does
    // anything but a strict true.
    const linked = account?.linked === true;
    // Written as '1' or '0' on each paint, so the body carries the state for the rest of the page
    // in both cases.
    page.body.dataset.linked = linked ? '1' : '0';
    show(
      region,
      html`${BRAND}<div class="top-actions">${SUPPORT}${linked ? html`${SEARCH}${accountBlock(account?.email ?? '', state, startUnlink, advice)}` : nothing}</div>`,
    );
  };
  // unlink calls back with each new state; the menu's message and its disabled button are painted
  // from it.
  const startUnlink = () =>
    unlink((next) => {
      state = next;
      paint();
    });
  // Gives the page its brand without waiting for the stored records.
  paint();
  follow(['quorvalen_account', ...CARD_KEYS], (records) => {
    account = records.quorvalen_account;
    advice = lacksCard(records) ? SAVE_CARD : nothing;
    // This paint can take away the menu that holds the focus, so it goes through passFocus instead
    // of running directly.
    passFocus(paint, 'account-unlink');
  });
  return true;
}

const BRAND = html`<div class="brand">
  <span class="brand-mark">${icon('check')}</span>
  <h1>${PRODUCT}</h1>
  <span class="brand-line">توقيع الفواتير والمحاسبة المصرية بالفلاشة</span>
</div>`;

/**
 * Built once, when the module loads, so the key shown depends on what hostOs() says at that
 * moment: ⌘K for macOS, Ctrl K for the rest.
 */
const SEARCH = html`<button type="button" id="qvn-topbar-cmdk" aria-label="بحث وأوامر سريعة" @click=${openCommandPalette}>
  ${icon('search')}<span>بحث وأوامر سريعة</span><kbd aria-hidden="true">${hostOs() === 'macos' ? '⌘K' : 'Ctrl K'}</kbd>
</button>`;

/** The support desk's own view fills it. */
const SUPPORT = html`<div id="fb-entry"></div>`;

/** Who logs out may come back on another computer. It stands last: the button must not move away from who presses it. */
const SAVE_CARD = html`<p class="note" data-tone="wait">${CARD_ADVICE}</p>
  <button type="button" id="account-card" @click=${() => quietly(async () => pageNeighbours.backup?.downloadCard())}>
    ${CARD_BUTTON}
  </button>`;

/**
 * The chip shows the masked email, and the full one stands only inside the menu. The avatar is the
 * first letter in upper case, so an email that starts with s gives S; an empty email falls back to
 * the first letter of PRODUCT, and the avatar isn't left blank.
 */
function accountBlock(
  email: string,
  state: UnlinkState,
  startUnlink: () => unknown,
  advice: TemplateResult | typeof nothing,
): TemplateResult {
  return html`<div id="acct">
    ${menu({
      id: 'acct-menu',
      triggerId: 'acct-chip',
      triggerClass: 'quiet account-chip',
      trigger: html`<span id="acct-avatar" aria-hidden="true">${(email || PRODUCT).charAt(0).toUpperCase()}</span>
        <span class="sr-only">الحساب</span>
        <bdi id="acct-mail">${maskEmail(email)}</bdi>${icon('chevron')}`,
      items: html`<p id="account-linked">${icon('lock')} مربوط بحساب Google (<bdi>${email}</bdi>)</p>
        <button type="button" id="account-unlink" ?disabled=${state.busy} @click=${startUnlink}>
          تسجيل الخروج وحفظ النسخة
        </button>
        <p
          id="account-unlink-msg"
          class="note"
          data-tone=${state.tone ?? nothing}
          role="status"
          ?hidden=${!state.text}
        >${state.text}</p>
        ${advice}`,
    })}
  </div>`;
}
