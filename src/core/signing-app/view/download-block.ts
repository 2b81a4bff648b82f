import { closeDeviceDrawer } from '../../../navigation/view/device-drawer';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate } from '../../../navigation/view/router';
import { withEndings } from '../../../shared/view/file-endings';
import { hostOs } from '../../../shared/view/host-os';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { OS_DOWNLOADS } from '../downloads';

/** The signing application for the owner's system, while none answers. */
export function downloadBlock(): TemplateResult {
  const { label, url, altLabel, altUrl } = OS_DOWNLOADS[hostOs()];
  const link = (id: string, text: string, address: string, look: string) =>
    html`<a id=${id} class="button ${look}" href=${address} target="_blank" rel="noopener noreferrer">${withEndings(text)}</a>`;
  return html`<div id="qvn-os-dl-wrap" class="row">
    ${link('qvn-os-dl-link', label, url, 'primary')} ${link('qvn-os-dl-alt-link', altLabel, altUrl, '')}
    ${
      pageNeighbours.remoteToken
        ? html`<button type="button" class="quiet" @click=${toRemoteToken}>أو وقّع عبر فلاشة جهاز تاني (عن بُعد)</button>`
        : nothing
    }
  </div>`;
}

function toRemoteToken(): void {
  closeDeviceDrawer();
  navigate('remote');
}
