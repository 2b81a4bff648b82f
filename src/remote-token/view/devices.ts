import { repeat } from 'lit-html/directives/repeat.js';
import type { Tone } from '../../shared/tone';
import { icon } from '../../shared/view/icon';
import { keepFocus } from '../../shared/view/keep-focus';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { ListedPair } from '../messages';
import type { RemoteControl, RemoteState } from './control';
import { problem } from './texts';

/** The states that the owner can do something about; a pair in any other is over. */
const STATES: Record<string, [text: unknown, tone: Tone]> = {
  active: [html`متصل ومشفّر ${ltr('E2EE')} ✓`, 'ok'],
  waiting_client: ['بانتظار إدخال الكود', 'wait'],
  untrusted: ['مفاتيحه مش اللي اقترنت بيها', 'bad'],
  revoked: ['ملغي من جهازك بس', 'wait'],
};

export function devicesCard(state: RemoteState, control: RemoteControl): TemplateResult {
  const { status } = state;
  const pairs = (status?.pairs ?? []).filter((pair) => Object.hasOwn(STATES, pair.state));
  return html`<section class="card">
    <header class="card-head">
      <div class="card-title">
        <h3 id="rt-devices" tabindex="-1">الأجهزة المقترنة حالياً (إلغاء فوري بضغطة واحدة)</h3>
      </div>
    </header>
    <ul id="rt-pairs-list">
      ${
        pairs.length
          ? repeat(
              pairs,
              ({ pair_id }) => pair_id,
              (pair) => row(pair, state, control),
            )
          : html`<li class="place-none">${status?.unlisted ? problem(status.unlisted) : NONE}</li>`
      }
    </ul>
  </section>`;
}

const NONE = 'مفيش أجهزة مقترنة دلوقتي. اعمل كود إقران فوق، أو اربط بجهاز الفلاشة.';

function row(pair: ListedPair, { busy }: RemoteState, control: RemoteControl): TemplateResult {
  const { pair_id, role, client_label, host_label, fingerprint } = pair;
  const [text, tone] = STATES[pair.state]!;
  const isHost = role === 'host';
  const other = isHost ? client_label : host_label;
  const use = isHost ? 'بيوقّع بفلاشتك: ' : 'بتوقّع بفلاشة: ';
  const revoke = async (event: Event) => {
    const button = event.currentTarget as HTMLElement;
    await control.revoke(pair_id);
    keepFocus(button.isConnected ? button : document.getElementById('rt-devices'));
  };
  return html`<li>
    ${icon(isHost ? 'usb' : 'device')}
    <span>
      ${use}<strong><bdi>${other || 'لسه محدش'}</bdi></strong>
      ${fingerprint ? html`<small>بصمة الجهاز التاني: <bdi dir="ltr" class="mono">${fingerprint}</bdi></small>` : nothing}
    </span>
    <span class="pill" data-tone=${tone}><span>${text}</span></span>
    <button
      type="button"
      class="quiet small"
      aria-label=${`إلغاء صلاحية الجهاز فوراً: ${other}`}
      ?disabled=${busy.has(pair_id)}
      @click=${revoke}
    >إلغاء صلاحية الجهاز فوراً ×</button>
  </li>`;
}
