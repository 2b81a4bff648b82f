/*
 * Draws two cards of the API tab: the latest requests, and a sample request with its reply. Both
 * are built wholly from their arguments and keep nothing between draws, so the caller holds the
 * list and the chosen form and must draw again after a choice.
 */
import type { Fields } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { cardHead } from '../../../shared/view/card';
import { icon } from '../../../shared/view/icon';
import { pill } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import { ingestSample, resultLabel } from '../../api-sample';
import { channelName } from '../../systems';
import { INGEST_RESPONSE, maskToken } from '../../texts';
import { relTime } from '../../times';
import type { ApiState } from './secret-cards';

const SHOWN = 10;

export function recentCard(recent: readonly Fields[]): TemplateResult {
  // Cut before mapping, so of 25 requests the first 10 are drawn, in the order given. Nothing is
  // sorted here, so the newest must already come first.
  const rows = recent.slice(0, SHOWN).map(({ ref, channel, created_at, result }) => {
    const { text, tone } = resultLabel(result);
    return html`<li>
      <code>${asText(ref) || '—'}</code>
      <span>${channelName(channel)}</span>
      <small>${relTime(created_at)}</small>
      ${pill(text, tone)}
    </li>`;
  });
  return html`<section class="card" aria-labelledby="cx-recent-requests">
    ${cardHead({ title: html`<span id="cx-recent-requests">آخر الطلبات اللي وصلت</span>` })}
    <ul id="cx-api-recent" class="card-body api-recent">
      ${rows.length ? rows : html`<li class="note">لسه مفيش طلبات وصلت.</li>`}
    </ul>
  </section>`;
}

const ON_SERVER = 'الفواتير اللي بتتبعت بالطريقة دي بتوصل حسابك على السيرفر، ومش بتظهر في طابور الجهاز ده.';
const IN_QUEUE =
  'الفاتورة بتدخل الطابور «جديدة»، ومش هتتوقّع غير لما تعتمدها، إلا لو سمحت بالاعتماد التلقائي.';

/**
 * A press on a chip only reports its key through choose; which chip looks pressed follows from the
 * form passed in at the next draw.
 */
export function sampleCard(
  { token, held }: ApiState,
  form: 'http' | 'curl',
  isLocal: boolean,
  choose: (form: 'http' | 'curl') => void,
): TemplateResult {
  // The sample takes a masked token, not the full one. The record's own mask goes first; if that
  // is empty, the held token is masked here; with no existing token the text is empty.
  const masked = token?.exists ? asText(token.masked) || maskToken(held.token) : '';
  const chip = (key: 'http' | 'curl', text: string) => html`<button
    type="button"
    data-sample=${key}
    aria-pressed=${key === form}
    @click=${() => choose(key)}
  >${text}</button>`;
  return html`<section class="card api-sample" aria-labelledby="cx-sample-title">
    ${cardHead({
      title: html`<span id="cx-sample-title">مثال طلب</span>`,
      actions: html`<div class="segments" role="group" aria-label="شكل المثال">
        ${chip('http', 'HTTP')} ${chip('curl', 'cURL')}
      </div>`,
    })}
    <div class="card-body api-body">
      <pre id="cx-sample-req" dir="ltr" tabindex="0">${ingestSample(masked, form)}</pre>
      <h3>الرد</h3>
      <pre id="cx-sample-res" dir="ltr" tabindex="0">${INGEST_RESPONSE}</pre>
      <p class="flow-lock">${icon('lock')}${isLocal ? ON_SERVER : IN_QUEUE}</p>
    </div>
  </section>`;
}
