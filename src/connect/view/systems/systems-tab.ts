import { enter } from '../../../navigation/view/router';
import { ACCOUNT_PAGES } from '../../../shared/settings';
import { icon } from '../../../shared/view/icon';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import type { ConnectionKind } from '../../connections/records';
import type { DirectoryCard } from '../../directory/card-view';
import { type DirectoryModel, directoryView } from '../../directory/directory-view';
import { errorText } from '../../error-texts';
import { call, isCustomerLocal } from '../call';
import { connections, loadList, onConnections } from '../connections';
import { openFlow } from '../frame';
import { say } from '../message-line';
import type { Panel } from '../panel';
import { createFeedDialog } from './feed-dialog';
import { systemCard } from './system-card';
import './systems.css';

/** The directory of the systems that the owner can connect, each with its state. */
export function createSystemsTab(): Panel {
  let region: HTMLElement | null = null;
  let isLocal = false;
  const paint = () => {
    if (!region) return;
    const { list } = connections;
    show(
      region,
      list ? html`${directory(directoryView(list), isLocal, act)} ${feed.template()}` : beforeList(),
    );
  };
  const feed = createFeedDialog(paint);
  const setups: Readonly<Record<ConnectionKind, (card: DirectoryCard) => unknown>> = {
    odoo: () => openFlow('odoo'),
    woocommerce: ({ action }) => openFlow('woo', action.key === 'reauth'),
    // Only this device can reach a program on the owner's own network.
    json_local: (card) => (isLocal ? feed.open() : tryOther(card)),
  };
  const act = (card: DirectoryCard) => {
    const { kind, action } = card;
    if (action.key === 'upload' || action.key === 'api') return enter(action.key);
    return Object.hasOwn(setups, kind) ? setups[kind as ConnectionKind](card) : tryOther(card);
  };

  return {
    install(given) {
      region = given;
      onConnections((isQuietFailure) => {
        if (!isQuietFailure) paint();
      });
    },
    async open() {
      paint();
      isLocal = await isCustomerLocal();
      return loadList();
    },
  };
}

function beforeList(): TemplateResult {
  if (!connections.error) return html`<p class="muted-line">جاري التحميل…</p>`;
  return html`<div class="card systems-failed">
    <p>${connections.error}</p>
    <button type="button" @click=${() => loadList()}>جرّب تاني</button>
  </div>`;
}

function directory(
  { stats, groups }: DirectoryModel,
  isLocal: boolean,
  act: (card: DirectoryCard) => unknown,
): TemplateResult {
  return html`<dl class="systems-stats">
      ${stats.map(
        ({ label, value, tone, sub }) => html`<div class="card" data-tone=${tone ? 'wait' : nothing}>
          <dt>${label}</dt>
          <dd><bdi>${value}</bdi> ${sub ? html`<small>${sub}</small>` : nothing}</dd>
        </div>`,
      )}
    </dl>
    <div class="systems-groups">
      ${groups.map(({ key, title, cards }) => {
        const more = key === 'direct' ? requestCard(isLocal) : nothing;
        const columns = Math.min(cards.length + (more === nothing ? 0 : 1), 4);
        return html`<section class="systems-group" aria-label=${title} style="--columns: ${columns}">
          <h3>${title} <bdi>${cards.length}</bdi></h3>
          <div class="systems-cards">${cards.map((card) => systemCard(card, () => act(card)))} ${more}</div>
        </section>`;
      })}
    </div>
    <p class="muted-line">
      ${icon('lock')}التوقيع بيفضل على جهازك بالفلاشة، والربط بيجيب الفواتير لطابور المراجعة بس.
    </p>`;
}

function requestCard(isLocal: boolean): TemplateResult {
  return html`<article class="card system-card">
    <h4>مش لاقي نظامك؟</h4>
    <p>ابعتلنا اسمه ونضيفه، ولحد ما يجهز تقدر ترفع Excel${isLocal ? '' : ' أو تستخدم الرابط المباشر'}.</p>
    <a class="button" href=${ACCOUNT_PAGES.suite} target="_blank" rel="noopener">اطلب نظام</a>
  </article>`;
}

/** Asking the server for a system that is not built yet would leave a connection that nobody can finish. */
async function tryOther({ kind, name, available }: DirectoryCard): Promise<void> {
  if (!available) {
    say(`${name} لسه مش متاح. لحد ما يجهز تقدر ترفع ملف Excel أو تستخدم الرابط المباشر.`, 'ready');
    return;
  }
  say('');
  const reply = await call('connect', { kind });
  if (!reply.ok) return say(errorText(reply));
  say('تمام.', 'ok');
  await loadList();
}
