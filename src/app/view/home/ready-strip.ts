import { TAX_PORTAL } from '../../../shared/settings';
import { dot, type Tone } from '../../../shared/view/pill';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import './ready-strip.css';

export interface ReadyStep {
  /** What stands ready or not, in a few words. */
  text: string;
  tone: Tone;
  /** The quiet line under it. */
  more?: unknown;
}

interface Readiness {
  host: ReadyStep;
  token: ReadyStep;
  portal: ReadyStep;
}

/** The three things that signing takes, each painted from what its own card last said of it. */
const readiness: Readiness = {
  host: { text: 'جاري الفحص…', tone: 'muted' },
  token: { text: 'بنقرا الفلاشة…', tone: 'muted' },
  portal: { text: 'افتح البوابة وسجّل دخول', tone: 'wait' },
};

export function showReadiness(page: Document, changed: Partial<Readiness>): void {
  Object.assign(readiness, changed);
  const region = page.getElementById('ready-strip');
  if (!region) return;
  const { host, token, portal } = readiness;
  show(
    region,
    html`<ol class="ready">
      ${step('host', 'تطبيق الجهاز', host)} ${step('token', 'الفلاشة', token)}
      ${step('portal', 'بوابة الضرايب', { ...portal, more: PORTAL_LINK })}
    </ol>`,
  );
}

const PORTAL_LINK = html`<a href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح بوابة الفاتورة الإلكترونية</a>`;

function step(name: keyof Readiness, title: string, { text, tone, more }: ReadyStep): TemplateResult {
  return html`<li id="ready-step-${name}" data-tone=${tone}>
    ${dot(tone)}
    <span class="ready-what">${title}</span>
    <strong id="ready-${name}-state">${text}</strong>
    <small>${more}</small>
  </li>`;
}
