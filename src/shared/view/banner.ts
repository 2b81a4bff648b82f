import { type IconName, icon } from './icon';
import type { Tone } from './pill';
import { html, nothing, type TemplateResult } from './render';

interface Banner {
  tone: Tone;
  icon?: IconName;
  title?: unknown;
  text?: unknown;
  /** The action that helps, first; at most one more beside it. */
  actions?: TemplateResult;
}

const TONE_ICONS: Record<Tone, IconName> = {
  muted: 'info',
  ready: 'info',
  wait: 'clock',
  bad: 'alert',
  ok: 'check',
};

/** Something that happened outside the view, said in one sentence with what to do about it. */
export function banner({
  tone,
  icon: name = TONE_ICONS[tone],
  title,
  text,
  actions,
}: Banner): TemplateResult {
  return html`<div class="banner" data-tone=${tone}>
    ${icon(name)}
    <div class="banner-text">${title ? html`<h2>${title}</h2>` : nothing}${text ? html`<p>${text}</p>` : nothing}</div>
    ${actions ? html`<div class="row">${actions}</div>` : nothing}
  </div>`;
}
