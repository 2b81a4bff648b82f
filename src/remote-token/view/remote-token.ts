import { render } from 'lit-html';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { follow } from '../../shared/view/follow';
import { html } from '../../shared/view/render';
import { remoteTokenCrypto } from '../crypto';
import { RemoteControl, type RemoteState } from './control';
import { devicesCard } from './devices';
import { folds } from './folds';
import { requestCards } from './requests';
import { clientCard, hostCard } from './roles';
import './remote-token.css';

/**
 * Installs the view that shares this computer's token or uses another's; gives what other scripts call of it,
 * and null in a page without its region.
 */
export function install(page: Document) {
  const region = page.getElementById('remote-view');
  if (!region) return null;
  const control = new RemoteControl((state) => paint(region, state, control));
  const refreshUi = () => void control.refresh();
  control.change({});
  // Also on another view: the answer tells the chip above the queue whether the account has a token paired.
  follow([KEY_ACCOUNT], refreshUi);
  pageNeighbours.remoteToken = { refreshUi };
  return { refreshUi, installPageUi: install, crypto: remoteTokenCrypto };
}

/** What the owner types, unfolds or has the keyboard on stays as it is. */
function paint(region: HTMLElement, state: RemoteState, control: RemoteControl): void {
  const { status, code, busy } = state;
  const hasRequest = Boolean(status?.pendingApprovals.length);
  const isHost = status?.pairs.some(({ role, state }) => role === 'host' && state === 'active');
  // One filled button: what the owner is most likely here for.
  const first = hasRequest || code ? '' : isHost ? 'poll' : 'create';
  render(
    html`<header class="place-head">
        <h2 id="rt-title" tabindex="-1">الفلاشة عن بُعد</h2>
        <button
          type="button"
          id="rt-poll-host-btn"
          class=${first === 'poll' ? 'primary' : ''}
          aria-busy=${busy.has('poll')}
          @click=${() => control.poll()}
        >تحديث طلبات التوقيع الواردة ↻</button>
      </header>
      ${requestCards(state, control)}
      <div class="rt-grid2">${hostCard(state, control, first === 'create')} ${clientCard(state, control)}</div>
      ${devicesCard(state, control)} ${folds(state, control)}`,
    region,
  );
}
