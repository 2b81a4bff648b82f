import { isRecent } from '../../shared/recent';
import type { Tone } from '../../shared/tone';
import { type IconName, icon } from '../../shared/view/icon';
import { dot } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { CARD_ADVICE, CARD_BUTTON } from '../card';
import { formatArTime } from '../format-time';
import { stopOffering } from '../listed';
import type { TimelineEntry } from '../timeline-entries';
import type { BackupControl, BackupState, Told } from './control';
import { isolatedDigits } from './isolated-digits';
import { BRING_HERE, KEY_NEEDED, leftAtOther, NOT_KEPT, PROTECTED } from './texts';

/** As long as a snapshot gets to reach the server. */
const ON_ITS_WAY_MS = 120_000;

/** Is the owner safe, since when, and the one button. */
export function statusCard(
  state: BackupState,
  entries: readonly TimelineEntry[],
  control: BackupControl,
  downloadCard: () => void,
) {
  const [newest] = entries;
  // Another device's newer snapshot says nothing of what is here.
  const { tone, mark, summary } = standing(state, entries.find(({ hasLocal }) => hasLocal) ?? newest);
  const told = state.status ?? atRest(state);
  // The card that new snapshots need opens nothing that waits on the server.
  const lacksCard = state.lacksCard && !state.awaited;
  const [left] = control.leftAtOthers();
  return html`<section class=${`card bk-status-card ${state.awaited ? 'needs-key' : ''}`} data-tone=${tone}>
    <span class="place-mark">${icon(mark)}</span>
    <div>
      <strong id="bk-auto-summary">${summary}</strong>
      <p id="bk-last-time">${lastTime(state, newest)}</p>
    </div>
    <button
      type="button"
      id=${state.awaited ? 'bk-restore' : 'bk-quick-snapshot'}
      class=${lacksCard ? '' : 'primary'}
      ?disabled=${state.isSaving || state.isRestoring}
      @click=${() => (state.awaited ? control.restoreAwaited() : control.save('quick'))}
    >${state.awaited ? 'استرجاع من السيرفر' : 'حفظ نسخة الآن'}</button>
    <p id="bk-status" role="status" data-tone=${told?.tone ?? nothing}>${told ? toldLine(told) : nothing}</p>
    ${
      lacksCard
        ? html`<div class="bk-card-advice" data-tone="wait">
            ${icon('key')}
            <p>${CARD_ADVICE}</p>
            <button type="button" class="primary" @click=${downloadCard}>${CARD_BUTTON}</button>
          </div>`
        : nothing
    }
    ${
      left && !state.awaited
        ? html`<div class="bk-card-advice" id="bk-left" data-tone="ready">
            ${icon('cloud')}
            <p>${leftAtOther(left)}</p>
            <button type="button" ?disabled=${state.isRestoring} @click=${() => control.restoreLeft()}>${BRING_HERE}</button>
            <button type="button" class="quiet" ?disabled=${state.isRestoring} @click=${stopOffering}>إخفاء</button>
          </div>`
        : nothing
    }
  </section>`;
}

/** What stands there until something is told. Nobody is told that his data is safe where none is kept. */
function atRest({ isOn, isKept, awaited, local, lacksCard }: BackupState): Told | null {
  if (awaited) return { text: KEY_NEEDED, tone: 'wait' };
  return isOn && isKept && !lacksCard && local?.length ? { text: PROTECTED } : null;
}

export function toldLine({ text, tone, busy }: Told): TemplateResult {
  const mark = busy ? dot('ready', true) : tone === 'bad' ? icon('alert') : nothing;
  return html`${mark}<span>${isolatedDigits(text)}</span>`;
}

function standing(
  { isOn, isKept, awaited, local, cloudProblem, lacksCard }: BackupState,
  newest: TimelineEntry | undefined,
): { tone: Tone; mark: IconName; summary: string } {
  const summary = 'حماية تلقائية مزدوجة نشطة (محلياً على جهازك + سحابياً مشفّراً على السيرفر)';
  if (awaited)
    return { tone: 'wait', mark: 'key', summary: 'بياناتك على السيرفر، ومستنية مفتاحك عشان ترجع هنا' };
  if (!isOn)
    return {
      tone: 'muted',
      mark: 'shield',
      summary: 'النسخ التلقائي متوقف مؤقتاً، واللي هتعمله من دلوقتي مش محمي',
    };
  if (!isKept) return { tone: 'bad', mark: 'alert', summary: NOT_KEPT };
  // An empty device says nothing of what the account has.
  if (!newest && cloudProblem) return { tone: 'wait', mark: 'cloud', summary: cloudProblem };
  if (!newest) return { tone: 'ready', mark: 'cloud', summary };
  if (local && !newest.hasLocal)
    return { tone: 'wait', mark: 'cloud', summary: 'نسخك على السيرفر بس، ومفيش نسخة على الجهاز ده' };
  if (local && !newest.hasCloud && !isRecent(Date.parse(newest.createdAt), ON_ITS_WAY_MS))
    return { tone: 'wait', mark: 'device', summary: 'آخر نسخة محفوظة على جهازك بس، ولسه ماوصلتش للسيرفر' };
  if (lacksCard) return { tone: 'wait', mark: 'key', summary: 'نسخك محفوظة، وناقصها بطاقة الطوارئ' };
  return { tone: 'ok', mark: 'shield', summary };
}

function lastTime({ local }: BackupState, newest: TimelineEntry | undefined) {
  if (newest)
    return html`<span>آخر نسخة تلقائية: <bdi>${formatArTime(newest.createdAt)}</bdi></span> — ${isolatedDigits(newest.reason)}`;
  if (!local) return 'جاري فحص آخر نسخة تلقائية…';
  return 'سيتم حفظ أول نسخة احتياطية تلقائية مشفّرة فور وجود بيانات أو بضغطة «حفظ نسخة الآن».';
}
