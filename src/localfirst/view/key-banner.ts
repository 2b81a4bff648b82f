import { LOCKED_BACKUP_KEYS, lockedBackup } from '../../backup/locked-backup';
import { open } from '../../navigation/view/router';
import { banner } from '../../shared/view/banner';
import { follow } from '../../shared/view/follow';
import { html, show } from '../../shared/view/render';
import { KEY_TROUBLE_KEYS, type KeyTrouble, keyTrouble } from '../company-key/key-trouble';

const WORDS: Readonly<Record<KeyTrouble, { title: string; text: string; button: string }>> = {
  apart: {
    title: 'الجهاز ده لسه منضمش لأجهزة شركتك',
    text: 'مفيش فاتورة هتتدخل من هنا لحد ما ينضم، عشان متتدخلش مرتين.',
    button: 'ضم الجهاز',
  },
  lost: {
    title: 'مفتاح الشركة مش بيفتح على الجهاز ده',
    text: 'مفيش فاتورة هتتدخل من هنا لحد ما ترجّعه برمز الاسترداد أو بدعوة من جهازك التاني.',
    button: 'رجّع المفتاح',
  },
};

/**
 * Says on every view that this device enters nothing, and leads to what helps. The account's backup brings
 * the company's key along: while it waits for its owner, its own banner stands in place of this one.
 */
export function install(page: Document): boolean {
  const region = page.getElementById('company-key-card');
  if (!region) return false;
  const help = () => {
    open('settings');
    const field = page.getElementById('cx-invite-accept-input');
    page.getElementById('cx-key-trouble')?.scrollIntoView({ block: 'center' });
    field?.focus({ preventScroll: true });
  };
  follow([...KEY_TROUBLE_KEYS, ...LOCKED_BACKUP_KEYS], (records) => {
    const trouble = lockedBackup(records) ? null : keyTrouble(records);
    const { title, text, button } = WORDS[trouble ?? 'apart'];
    const actions = html`<button type="button" class="primary" @click=${help}>${button}</button>`;
    show(region, trouble && banner({ tone: 'bad', title, text, actions }));
  });
  return true;
}
