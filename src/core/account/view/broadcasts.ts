import { platform } from '../../../shared/platform';
import { changeRecord } from '../../../shared/storage';
import { banner } from '../../../shared/view/banner';
import { keepFocus } from '../../../shared/view/keep-focus';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { announce, UNEXPECTED_ERROR } from '../../../shared/view/status-line';
import { type BroadcastView, broadcastView, KEY_DISMISSED } from '../broadcast-view';
import type { Broadcast } from '../broadcasts-record';
import { followBroadcasts } from './follow-broadcasts';
import './broadcasts.css';

/** What the system's maker has to tell everybody: maintenance, an outage of the portal, an update. */
export function install(page: Document): boolean {
  const region = page.getElementById('system-broadcasts');
  if (!region) return false;
  const { version } = platform.runtime.getManifest();
  let visible: Broadcast[] = [];
  let updateCheck = { busy: false, text: 'فحص التحديث الآن' };

  const paint = () => {
    const messages = visible.map((item) => message(broadcastView(item, version)));
    show(region, messages.length ? html`${messages}` : nothing);
  };
  const message = (view: BroadcastView) => {
    const actions = [
      view.link && linkTo(view.link),
      view.offersUpdateCheck && 'requestUpdateCheck' in platform.runtime && updateButton(),
      view.dismissible && hideButton(view.id),
    ].filter((action) => typeof action === 'object' && action !== null);
    return html`<div role=${view.severity === 'critical' ? 'alert' : 'status'}>
      ${banner({
        tone: view.badge.tone,
        title: html`<span class="pill" data-tone=${view.badge.tone}>${view.badge.text}</span> ${view.title}`,
        text: html`${view.body}${view.facts.length ? factsLine(view.facts) : nothing}`,
        ...(actions.length && { actions: html`${actions}` }),
      })}
    </div>`;
  };
  const updateButton = () =>
    html`<button type="button" ?disabled=${updateCheck.busy} @click=${checkForUpdate}>${updateCheck.text}</button>`;
  const checkForUpdate = async ({ currentTarget }: Event) => {
    const tell = (busy: boolean, text: string) => {
      updateCheck = { busy, text };
      paint();
    };
    const before = updateCheck.text;
    tell(true, 'جاري فحص التحديث…');
    tell(false, await updateCheckText().catch(() => before));
    keepFocus(currentTarget as Element);
  };

  followBroadcasts((now) => {
    visible = now;
    paint();
  });
  return true;
}

async function updateCheckText(): Promise<string> {
  const { status } = await platform.runtime.requestUpdateCheck();
  const found = status === 'update_available';
  return found ? 'تم العثور على تحديث — جاري التحميل ✓' : 'مفيش تحديث جاهز دلوقتي. جرّب بعد شوية.';
}

function linkTo({ address, label, primary }: NonNullable<BroadcastView['link']>): TemplateResult {
  return html`<a
    class=${primary ? 'button primary' : 'button'}
    href=${address}
    target="_blank"
    rel="noopener noreferrer"
  >${label}</a>`;
}

function hideButton(id: string): TemplateResult {
  return html`<button type="button" class="quiet" @click=${() => dismiss(id)}>إخفاء</button>`;
}

async function dismiss(id: string): Promise<void> {
  try {
    await changeRecord(KEY_DISMISSED, (dismissed) => ({ ...dismissed, [id]: Date.now() }));
  } catch {
    announce(UNEXPECTED_ERROR, 'bad');
  }
}

function factsLine(facts: BroadcastView['facts']): TemplateResult {
  return html`<small class="broadcast-facts">${facts.map(
    ({ text, value }, index) =>
      html`${index ? ' · ' : ''}${text}${value ? html`<bdi>${value}</bdi>` : nothing}`,
  )}</small>`;
}
