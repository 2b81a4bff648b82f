import { icon } from '../../../shared/view/icon';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { DirectoryCard } from '../../directory/card-view';

const NARROW = matchMedia('(max-width: 760px)');

export function systemCard(card: DirectoryCard, act: () => unknown): TemplateResult {
  const { kind, pill: state, action, stats } = card;
  const press = (event: Event) => {
    event.stopPropagation();
    void act();
  };
  // A thumb may press anywhere on the card; the button stays for the keyboard and for screen readers.
  const pressCard = () => {
    if (NARROW.matches) void act();
  };
  return html`<article class="card system-card" data-kind=${kind} data-state=${state.tone} @click=${pressCard}>
    <div class="system-head">
      <span class="system-logo" aria-hidden="true" style="--system: ${card.color}">${card.logo}</span>
      ${pill(state.text, state.tone)}
    </div>
    <h4>${card.name}</h4>
    <p>${card.desc}</p>
    ${card.sub && card.sub !== card.desc && !card.note ? html`<p class="system-sub">${card.sub}</p>` : nothing}
    ${
      card.note
        ? html`<p class="system-note" data-tone="wait">${icon('alert')}<span>${card.note}</span></p>`
        : nothing
    }
    ${
      stats
        ? html`<dl class="system-stats">
            ${stats.map(
              ({ label, value, mono }) =>
                html`<div><dt>${label}</dt><dd>${mono ? html`<bdi>${value}</bdi>` : value}</dd></div>`,
            )}
          </dl>`
        : nothing
    }
    <button
      type="button"
      class=${action.primary ? 'primary' : action.key === 'soon' ? 'quiet' : nothing}
      data-action=${action.key}
      aria-label="${action.text}: ${card.name}"
      @click=${press}
    >${action.text}</button>
  </article>`;
}
