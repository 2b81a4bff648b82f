import { field, noteLine } from '../../shared/view/field';
import { type IconName, icon } from '../../shared/view/icon';
import { keepingFocus } from '../../shared/view/keep-focus';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { RtPolicy } from '../records';
import type { RemoteControl, RemoteState, Told } from './control';

const HOST_LABEL = 'جهاز الفلاشة الرئيسي';
const CLIENT_LABEL = 'جهاز التوقيع البعيد';

/** For the device with the token: makes a code for another one. */
export function hostCard(state: RemoteState, control: RemoteControl, isFirst: boolean): TemplateResult {
  const { status, code, host, busy } = state;
  const create = () => {
    const policy = {
      mode: typed('rt-policy-mode') as RtPolicy['mode'],
      dailyCap: Number(typed('rt-daily-cap')) || 25,
    };
    return control.createPair(policy, typed('rt-host-label') || HOST_LABEL);
  };
  return html`<section class="card rt-role">
    ${head('usb', '1. مشاركة الفلاشة من الجهاز ده (وضع المضيف)', 'اختار ده على الجهاز اللي الفلاشة متركّبة فيه')}
    <div class="card-body">
      ${field({
        id: 'rt-host-label',
        label: 'اسم الجهاز ده (بيظهر للمحاسب أو جهازك التاني)',
        control: html`<input id="rt-host-label" maxlength="80" value="جهاز الفلاشة الرئيسي" />`,
      })}
      <div class="rt-rules">
        ${field({
          id: 'rt-policy-mode',
          label: 'سياسة الأمان والحوكمة',
          control: html`<select
            id="rt-policy-mode"
            aria-describedby="rt-policy-note"
            .value=${status?.policy.mode ?? 'approve_each'}
          >
            <option value="approve_each">موافقة حية بضغطة واحدة لكل دفعة (موصى به)</option>
            <option value="bounded_auto">موافقة تلقائية محكومة بسقف يومي</option>
          </select>`,
        })}
        ${field({
          id: 'rt-daily-cap',
          label: 'السقف اليومي الأقصى (فاتورة/يوم)',
          control: html`<input
            type="number"
            id="rt-daily-cap"
            dir="ltr"
            min="1"
            max="500"
            .value=${String(status?.policy.dailyCap ?? 25)}
          />`,
        })}
      </div>
      ${noteLine({ id: 'rt-policy-note', text: 'في الحالتين كل طلب بيستنى موافقتك هنا قبل ما يتوقّع.' })}
      <output id="rt-pair-code-display" class="mono" dir="ltr" ?hidden=${!code}>${code || 'QVN-0000-0000'}</output>
      ${message('rt-host-msg', host)}
      <button
        type="button"
        id="rt-create-pair-btn"
        class=${isFirst ? 'primary' : ''}
        ?disabled=${busy.has('create')}
        @click=${keepingFocus(create)}
      >إنشاء كود إقران مشفّر لمرة واحدة (صالح 10 دقايق)</button>
      ${safe('ok', html`حماية بصمة ${ltr('SHA-256')} فقط`)}
    </div>
  </section>`;
}

/** For the device without one: takes the code. */
export function clientCard({ client, busy }: RemoteState, control: RemoteControl): TemplateResult {
  const join = async () => {
    const code = document.getElementById('rt-join-code') as HTMLInputElement;
    const text = code.value.trim().toUpperCase();
    if (!text) {
      const example = html`اكتب كود الإقران: حروف وأرقام (مثال: ${ltr('QVN-3071-T2W5')}).`;
      control.change({ client: { text: example, tone: 'bad' } });
      code.focus();
    } else if (await control.joinPair(text, typed('rt-client-label') || CLIENT_LABEL)) code.value = '';
  };
  return html`<section class="card rt-role">
    ${head('device', '2. التوقيع من جهاز بعيد بدون فلاشة (وضع الموقّع)', 'اختار ده على جهازك التاني أو جهاز المحاسب')}
    <form
      class="card-body"
      novalidate
      @submit=${(event: Event) => {
        event.preventDefault();
        void keepingFocus(join)();
      }}
    >
      ${field({
        id: 'rt-client-label',
        label: 'اسم الجهاز ده (بيظهر لصاحب الفلاشة مع طلب التوقيع)',
        control: html`<input id="rt-client-label" maxlength="80" value="جهاز المكتب / المحاسب" />`,
      })}
      ${field({
        id: 'rt-join-code',
        label: 'اكتب كود الإقران اللي ظاهر على جهاز الفلاشة',
        control: html`<input
          id="rt-join-code"
          dir="ltr"
          class="mono"
          placeholder="QVN-XXXX-XXXX"
          autocomplete="off"
          spellcheck="false"
        />`,
      })}
      ${message('rt-client-msg', client)}
      <button id="rt-join-pair-btn" ?disabled=${busy.has('join')}>ربط مشفّر طرف-لطرف مع جهاز الفلاشة</button>
      ${safe('ready', html`صفر كشف ${ltr('IP')} أو ${ltr('SSH')}`)}
    </form>
  </section>`;
}

function head(mark: IconName, title: string, text: string): TemplateResult {
  return html`<header class="card-head">
    <span class="place-mark" data-tone="ready">${icon(mark)}</span>
    <div class="card-title"><h3>${title}</h3><p>${text}</p></div>
  </header>`;
}

function message(id: string, told: Told | null): TemplateResult {
  return html`<p
    id=${id}
    class=${told?.tone === 'ok' ? 'run-pin-err run-pin-ok' : 'run-pin-err'}
    role="status"
    ?hidden=${!told}
  >${told?.text ?? nothing}</p>`;
}

function safe(tone: 'ok' | 'ready', text: TemplateResult): TemplateResult {
  return html`<p class="rt-safe">${icon('shield')}<span class="pill" data-tone=${tone}><span>${text}</span></span></p>`;
}

function typed(id: string): string {
  return (document.getElementById(id) as HTMLInputElement | HTMLSelectElement).value.trim();
}
