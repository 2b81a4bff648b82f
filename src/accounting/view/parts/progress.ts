import type { Tone } from '../../../shared/tone';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import './progress.css';

/** Long work over the page's lower corner, where it moves nothing. */
export interface Progress {
  id: string;
  /** Begins the ids of its parts: acc-sp gives acc-sp-title, acc-sp-pct and so on. */
  part: string;
  tone: Tone;
  isRunning: boolean;
  title: string;
  percent: number;
  detail: unknown;
  steps: readonly string[];
  stepsId: string;
  /** From 1. */
  step: number;
  hasFailed: boolean;
  isDone: boolean;
  facts: readonly string[];
  actions: unknown;
}

export function progressCard(given: Progress): TemplateResult {
  const { id, part, tone, isRunning, title, percent, detail, steps, facts, actions } = given;
  const shown = Math.round(Math.min(Math.max(percent, 0), 100));
  return html`<section id=${id} class="acc-progress" role="status" data-tone=${tone}>
    <header>
      <span id="${part}-dot" class="dot ${isRunning ? 'live' : ''}" aria-hidden="true"></span>
      <h3 id="${part}-title">${title}</h3>
      <span id="${part}-pct" class="pill" data-tone=${tone}>${shown}%</span>
      ${actions}
    </header>
    <progress id="${part}-bar" max="100" value=${shown} aria-label="تقدّم المزامنة"></progress>
    <p id="${part}-detail">${detail}</p>
    <div id=${given.stepsId} class="acc-steps">${steps.map((text, index) => html`<span data-step=${index + 1} class="acc-step-chip ${stateOf(given, index + 1)}">${text}</span>`)}</div>
    ${facts.length ? html`<div id="${part}-stats" class="acc-chips">${facts.map((fact) => html`<span class="acc-stat-chip">${fact}</span>`)}</div>` : nothing}
  </section>`;
}

function stateOf({ step, isRunning, isDone, hasFailed }: Progress, chip: number): string {
  if (hasFailed && chip === step) return 'is-error';
  if (isDone || chip < step) return 'is-done';
  return chip === step && isRunning ? 'is-active' : '';
}
