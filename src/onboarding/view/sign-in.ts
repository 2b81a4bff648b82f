import { KEY_CONSENT, TERMS_VERSION } from '../../core/account/consent';
import { localArea, storageSet } from '../../shared/storage';
import { LINKS } from '../welcome-links';
import { openTab } from './tab';

/** The account is linked only for an owner who agreed to the terms, which the press of this link says. */
export async function signIn(event: Event): Promise<void> {
  event.preventDefault();
  const consent = { agreed: true, version: TERMS_VERSION, at: Date.now(), source: 'welcome_login' } as const;
  // Without the record the sync page tells the owner what is missing.
  await storageSet(localArea(), { [KEY_CONSENT]: consent }).catch(() => undefined);
  await openTab(LINKS.login);
}
