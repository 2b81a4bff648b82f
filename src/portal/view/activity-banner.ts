/*
 * Draws the stored activity record as a card in the page's live region and redraws it whenever
 * `follow` hands over the records. The record is the only source of what is shown: a button sends
 * a message to the worker, and the card changes once the record does. Hiding is the exception,
 * since it empties the region at once and then has the record removed. One timer variable serves
 * both the reading time and the closing animation.
 */
import { follow } from '../../shared/view/follow';
import { dot, pill, type Tone } from '../../shared/view/pill';
import { html, nothing, show, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { KEY_PORTAL_ACTIVITY } from '../tasks/activity-record';
import { type ActivityView, activityView } from '../tasks/activity-view';
import './activity-banner.css';

const READ_MS = 4500;
/** As long as the closing animation takes. */
const CLOSING_MS = 360;

const TONES: Record<ActivityView['tone'], Tone> = { active: 'ready', ok: 'ok', bad: 'bad' };

/** What the extension is doing on the tax portal; a success leaves by itself, a failure stays to be read. */
export function install(page: Document): boolean {
  const region = page.getElementById('portal-live-hud');
  // A page without the region gets no banner, and `false` tells the caller so.
  if (!region) return false;
  let closing: ReturnType<typeof setTimeout> | undefined;

  const dismiss = () => {
    show(region, nothing);
    void send('portal-activity-dismiss');
  };
  const startClosing = () => {
    // The mark must be set before the wait: the card stays in place for the 360 ms and is emptied
    // only by `dismiss`.
    region.dataset.closing = '1';
    closing = setTimeout(dismiss, CLOSING_MS);
  };
  follow([KEY_PORTAL_ACTIVITY], (records) => {
    // A new record can arrive during the reading time or the animation. Without this the old timer
    // would dismiss the new activity, and a leftover mark would draw it as closing.
    clearTimeout(closing);
    delete region.dataset.closing;
    const view = activityView(records[KEY_PORTAL_ACTIVITY]);
    show(region, view && activity(view, dismiss));
    region.dataset.tone = view?.tone ?? '';
    // The books show their own sync themselves.
    region.dataset.action = records[KEY_PORTAL_ACTIVITY]?.action ?? '';
    // Work that ended with the tone `bad` gets no timer, even at 100 percent. A success is gone
    // after 4500 + 360 = 4860 ms.
    if (view && !view.running && view.tone === 'ok') closing = setTimeout(startClosing, READ_MS);
  });
  return true;
}

/**
 * Hiding is offered only once the work has ended; the other two buttons depend on what the view
 * allows.
 */
function activity(view: ActivityView, dismiss: () => void): TemplateResult {
  const tone = TONES[view.tone];
  return html`<div class="card activity" data-tone=${tone}>
    <header class="row">
      ${dot(tone, view.running)}
      <h2>${view.title}</h2>
      ${pill(`${view.percent}%`, tone)}
      <span class="activity-actions">
        ${
          view.again
            ? html`<button type="button" id="plh-again" class="small primary" @click=${() => send('portal-archive-sync', view.again ?? {})}>سحب الفواتير</button>`
            : nothing
        }
        ${
          view.cancellable
            ? html`<button type="button" id="plh-cancel" class="small" @click=${() => send('portal-archive-cancel')}>إيقاف</button>`
            : nothing
        }
        ${
          view.running
            ? nothing
            : html`<button type="button" id="plh-dismiss" class="small" @click=${dismiss}>إخفاء</button>`
        }
      </span>
    </header>
    <progress max="100" value=${view.percent} aria-label=${view.title}></progress>
    <p role="status">${view.detail}</p>
    ${
      view.steps.length
        ? html`<ol class="activity-steps">
            ${view.steps.map(
              ({ title, state }, index) =>
                html`<li data-state=${state} aria-current=${state === 'active' ? 'step' : nothing}>${index + 1}. ${title}</li>`,
            )}
          </ol>`
        : nothing
    }
  </div>`;
}
