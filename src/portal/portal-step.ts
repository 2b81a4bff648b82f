import type { Obstacle } from '../core/signing-app/obstacle';
import type { PortalLiveRecord } from './portal-presence';

export interface PortalStep {
  text: string;
  tone: 'muted' | 'wait' | 'ok';
  obstacle: Obstacle | null;
}

const NO_LOGIN: Obstacle = {
  pill: { text: 'محتاج دخول البوابة', tone: 'wait' },
  text: 'سجّل دخول بوابة الفاتورة الإلكترونية، وإحنا هندخّل الفواتير اللي اعتمدتها ونوقّعها.',
  help: 'open-portal',
};

/**
 * Whether invoices can go to the portal. `login` is what the card of the automatic login says of itself;
 * `reached`: the extension has worked on the portal before.
 */
export function portalStep(
  login: { text: string; tone: 'wait' | 'ok' },
  live: PortalLiveRecord | undefined,
  reached: boolean,
): PortalStep {
  if (live?.open && live.loggedIn) return { text: 'دخولك شغّال', tone: 'ok', obstacle: null };
  if (login.tone === 'ok') return { ...login, obstacle: null };
  // A closed portal may still know its taxpayer: the run finds out.
  if (reached && !live?.open) return { text: 'هنفتحها وقت الإدخال', tone: 'muted', obstacle: null };
  return { ...login, obstacle: NO_LOGIN };
}
