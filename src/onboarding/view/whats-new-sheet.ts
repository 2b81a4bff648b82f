import { dialog } from '../../shared/view/dialog';
import { ICON_NAMES, type IconName, icon } from '../../shared/view/icon';
import { pill, type Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { RELEASES, type ReleaseItem, releaseFor } from '../releases';
import { outsideButton } from './ways';

export const WHATS_NEW = 'whatsnew';
const TONES: Record<ReleaseItem['tone'], Tone> = { new: 'ready', better: 'ok', need: 'wait' };

/** The notes of one version, with those of all others behind them. */
export function whatsNewSheet(
  version: string,
  flags: { macUpdate: boolean },
  close: () => void,
): TemplateResult {
  const { date, items } = releaseFor(version, flags);
  const others = [...RELEASES.keys()].filter((other) => other !== version);
  return dialog({
    id: WHATS_NEW,
    title: html`الجديد في الإصدار <bdi id="wn-version">${version}</bdi>`,
    body: html`<p id="wn-date" class="note" ?hidden=${!date}>${date}</p>
      <ul id="wn-list" class="news">${items.map(newsItem)}</ul>
      <details class="all-news">
        <summary>عرض كل التغييرات</summary>
        ${others.map((other) => {
          const release = releaseFor(other, flags);
          return html`<h3><bdi>${other}</bdi> <small>${release.date}</small></h3>
            <ul class="news">${release.items.map(newsItem)}</ul>`;
        })}
      </details>`,
    actions: html`<button type="button" id="wn-ok" class="primary" autofocus @click=${close}>تمام</button>`,
  });
}

function newsItem({ tone, chip, title, text, icon: name, action }: ReleaseItem): TemplateResult {
  const look = TONES[tone] ?? 'ready';
  return html`<li>
    <span class="news-icon" data-tone=${look}>${icon(isIcon(name) ? name : 'list')}</span>
    <div>
      <h3>${title}${pill(chip, look)}</h3>
      <p>${text}</p>
      ${action ? outsideButton(action.href, action.label, 'primary small') : nothing}
    </div>
  </li>`;
}

function isIcon(name: string | undefined): name is IconName {
  return ICON_NAMES.some((known) => known === name);
}
