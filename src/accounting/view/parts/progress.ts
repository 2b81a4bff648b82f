import { isolated } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { nameOf } from '../company-name';
import { workspace } from '../workspace';
import { withKeys } from './keys';
import './progress.css';

/** What the worker tells of a sync that runs, or how the last one ended. */
interface Progress {
  running: boolean;
  phase?: string;
  /** From 1. */
  step?: number;
  percent?: number;
  detail?: string;
  /** Whose books it brings up to date. */
  taxRin?: string;
  updatedAt: number;
}

interface Card {
  id: string;
  /** Begins the ids of its parts: acc-sp gives acc-sp-title, acc-sp-pct and so on. */
  part: string;
  tone: Tone;
  title: string;
  steps: readonly string[];
  stepsId: string;
  facts?: readonly string[];
  actions: unknown;
}

/** What ended longer ago is no news. */
const NEWS_MS = 90_000;

/** Long work over the page's lower corner, where it moves nothing. */
export function progressCard(progress: Progress, card: Card): TemplateResult | typeof nothing {
  const { running, phase = 'idle', percent = 0, detail = '', updatedAt } = progress;
  const isNews = (phase !== 'idle' || detail !== '') && Date.now() - updatedAt <= NEWS_MS;
  if (!running && !isNews) return nothing;
  const { id, part, tone, title, steps, stepsId, actions } = card;
  const facts = [...otherBooks(progress), ...(card.facts ?? [])];
  const shown = Math.round(Math.min(Math.max(percent, 0), 100));
  return html`<section id=${id} class="acc-progress" role="status" data-tone=${tone}>
    <header>
      <span id="${part}-dot" class="dot ${running ? 'live' : ''}" aria-hidden="true"></span>
      <h3 id="${part}-title">${title}</h3>
      <span id="${part}-pct" class="pill" data-tone=${tone}>${shown}%</span>
      ${actions}
    </header>
    <progress id="${part}-bar" max="100" value=${shown} aria-label="تقدّم السحب"></progress>
    <p id="${part}-detail">${withKeys(detail)}</p>
    <div id=${stepsId} class="acc-steps">${steps.map((text, index) => html`<span data-step=${index + 1} class="acc-step-chip ${stateOf(progress, index + 1)}">${text}</span>`)}</div>
    ${facts.length ? html`<div id="${part}-stats" class="acc-chips">${facts.map((fact) => html`<span class="acc-stat-chip">${fact}</span>`)}</div>` : nothing}
  </section>`;
}

/** Named where another company's are on show: nothing of those was read. */
function otherBooks({ taxRin }: Progress): string[] {
  const { books } = workspace;
  if (!books || taxRin === books.company.rin) return [];
  return books.companies
    .filter(({ rin }) => rin === taxRin)
    .map((other) => `دفاتر ${isolated(nameOf(other))}`);
}

function stateOf({ running, phase, step = 1 }: Progress, chip: number): string {
  if (phase === 'error' && chip === step) return 'is-error';
  if (phase === 'done' || chip < step) return 'is-done';
  return chip === step && running ? 'is-active' : '';
}
