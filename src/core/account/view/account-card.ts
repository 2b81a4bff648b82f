import { localArea, type Stored, storageSet } from '../../../shared/storage';
import { banner } from '../../../shared/view/banner';
import { follow } from '../../../shared/view/follow';
import { html, nothing, show } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../../shared/view/status-line';
import { KEY_CONSENT, TERMS_VERSION } from '../consent';
import { consentGate } from './consent-gate';
import { linkCard } from './link-card';
import './account-card.css';

export { maskEmail } from '../masked-email';
export { GOOGLE_LINK_URL } from './link-card';

export const VERIFY_TEXT = 'تعذر التحقق من الحساب — هنحاول تاني';

const RECORDS = [KEY_CONSENT, 'quorvalen_account', 'quorvalen_link_notice', 'quorvalen_link_verify'] as const;

/** Shows the owner one of three faces: the privacy terms, the account link, or the app. */
export function install(page: Document): boolean {
  const gate = page.getElementById('consent-gate');
  const link = page.getElementById('account-off');
  const app = page.getElementById('account-on');
  const verify = page.getElementById('account-verify');
  if (!link || !app || !verify) return false;

  let face: HTMLElement | null = null;
  const paint = (records: Stored<(typeof RECORDS)[number]>, reviewing = false) => {
    const agreed = records[KEY_CONSENT]?.agreed;
    const consented = !gate || agreed === true;
    const linked = records.quorvalen_account?.linked === true;
    const ended = records.quorvalen_link_notice !== undefined;
    const unsure = records.quorvalen_link_verify !== undefined;
    if (gate) {
      const declined = agreed === false && !reviewing;
      const reviewAgain = () => paint(records, true);
      show(gate, consented ? nothing : consentGate({ declined, answer, reviewAgain }));
    }
    show(link, consented && !linked ? linkCard(ended) : nothing);
    app.hidden = !consented || !linked;
    // A dialog that can't be seen would still keep the rest of the page from every press.
    if (app.hidden) for (const dialog of app.querySelectorAll('dialog')) dialog.close();
    show(verify, linked && unsure ? verifyNotice : nothing);
    const next = consented ? (linked ? app : link) : gate;
    // The pressed control went with its face: the keyboard goes on in the new one.
    if (face && next !== face && page.activeElement === page.body) next?.focus({ preventScroll: true });
    face = next;
  };
  follow(RECORDS, (records) => paint(records));
  return true;
}

const verifyNotice = banner({
  tone: 'wait',
  text: html`<span id="account-verify-text">${VERIFY_TEXT}</span>`,
});

async function answer(agreed: boolean): Promise<void> {
  try {
    await storageSet(localArea(), { [KEY_CONSENT]: { agreed, at: Date.now(), ver: TERMS_VERSION } });
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
    return;
  }
  if (agreed) await send('consent-agreed');
}
