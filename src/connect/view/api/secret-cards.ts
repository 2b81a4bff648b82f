/*
 * Draws the cards for the API token and the webhook secret, and defines the state and actions they
 * share with their caller. Each card passes its own texts to one common secret line and one common
 * confirmation, which find their part of the state by the secret's name. Nothing here changes the
 * state: presses go out through the actions, and the caller must draw again for them to show.
 */
import { type Fields, fieldsOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { cardHead } from '../../../shared/view/card';
import { icon } from '../../../shared/view/icon';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { longDate, relTime } from '../../times';
import { copyField } from '../message-line';

export type SecretName = 'token' | 'hook';

/**
 * One object serves both cards. The records can outlive the full secrets, so a card must be
 * drawable from its record alone.
 */
export interface ApiState {
  /** What the server tells of each, without the secret; null while it is not known. */
  token: Fields | null;
  hook: Fields | null;
  /** The full secrets that the server has just handed out; they live here and nowhere else. */
  held: Record<SecretName, string>;
  /** Which of them stand on the page in full. */
  shown: Set<SecretName>;
  /** Whose renewal waits for the owner's yes. */
  confirm: SecretName | '';
}

export interface SecretActions {
  renew(name: SecretName): Promise<void>;
  /**
   * Opens the question for a name; an empty name withdraws whichever is open.
   */
  ask(name: SecretName | ''): void;
  toggle(name: SecretName): void;
}

/**
 * Three cases run through the card: record not known, known without a key, and known with one. The
 * first disables the button, the second lets it create a key at once, and the third asks first,
 * since renewing stops a key that may be in use.
 */
export function tokenCard(state: ApiState, actions: SecretActions, isLocal: boolean): TemplateResult {
  const { token } = state;
  const exists = Boolean(token?.exists);
  const [text, tone]: [string, Tone] = !token
    ? ['—', 'muted']
    : exists
      ? ['شغّال', 'ok']
      : ['مفيش مفتاح', 'muted'];
  const masked = !token ? '—' : exists ? asText(token.masked) : 'لسه مفيش مفتاح';
  // The date is formatted only when a key exists and carries one; otherwise the empty text is
  // filtered out of the facts below.
  const created = exists && token?.created_at ? longDate(token.created_at) : '';
  const used = relTime(token?.last_used_at);
  // Without a key both entries are falsy and the line is empty. With a key but no creation date,
  // only the use is told, with no stray separator.
  const facts = [created && `اتعمل ${created}`, exists && (used ? `آخر استخدام ${used}` : 'لسه ماتستخدمش')];
  return html`<section class="card" aria-labelledby="cx-token-title">
    ${cardHead({
      title: html`<span id="cx-token-title">مفتاح API</span>`,
      state: html`<span id="cx-token-pill">${pill(text, tone)}</span>`,
      note: isLocal
        ? 'بيوصّل الفواتير لحسابك على السيرفر.'
        : 'لأي نظام خاص عندك. ابعت الفواتير لكورفالين مباشرة بالمفتاح ده.',
    })}
    <div class="card-body api-body">
      ${secretLine(state, actions, 'token', {
        id: 'cx-token',
        label: 'المفتاح',
        masked,
        copy: 'نسخ المفتاح',
        eye: 'إظهار المفتاح',
        once: 'ده المفتاح كامل. انسخه دلوقتي، مش هيظهر تاني.',
      })}
      <p id="cx-token-meta" class="note">${facts.filter(Boolean).join(' · ')}</p>
      <button
        type="button"
        id="cx-token-regen"
        ?disabled=${!token}
        @click=${() => (exists ? actions.ask('token') : actions.renew('token'))}
      >
        ${icon(exists ? 'refresh' : 'plus')}<span id="cx-token-regen-label">${exists ? 'تجديد المفتاح' : 'إنشاء مفتاح'}</span>
      </button>
      <p class="note" ?hidden=${!exists}>
        التجديد بيوقف المفتاح القديم فورًا، وأي نظام بيستخدمه هيقف لحد ما تحط الجديد.
      </p>
      ${confirmation(state, actions, 'token', 'متأكد؟ المفتاح القديم هيقف فورًا.')}
    </div>
  </section>`;
}

/**
 * Unlike the token there is no create case: while the record is null the renewal button is
 * disabled, and after that it asks first every time.
 */
export function hookCard(state: ApiState, actions: SecretActions): TemplateResult {
  const { url, secret_masked, signature_header } = fieldsOf(state.hook);
  const address = asText(url);
  // The name told by the server wins; the fixed one stands in while the record is unknown or names
  // none.
  const header = asText(signature_header) || 'X-Quorva-Signature';
  return html`<section class="card" aria-labelledby="cx-hook-title">
    ${cardHead({
      title: html`<span id="cx-hook-title">استقبال Webhook</span>`,
      state: html`<span id="cx-hook-pill">${state.hook ? pill('شغّال', 'ok') : pill('—', 'muted')}</span>`,
      note: 'لو نظامك بيبعت إشعار مع كل فاتورة جديدة، حط الرابط ده عنده.',
    })}
    <div class="card-body api-body">
      <div class="api-line">
        <span>رابط الاستقبال</span>
        <div>
          <code id="cx-hook-url" dir="ltr">${address || '—'}</code>
          ${iconButton('cx-hook-copy', 'copy', 'نسخ الرابط', !address, () => copyField(address))}
        </div>
      </div>
      ${secretLine(state, actions, 'hook', {
        id: 'cx-secret',
        label: 'سر التوقيع',
        masked: asText(secret_masked) || '—',
        copy: 'نسخ السر',
        eye: 'إظهار السر',
        once: 'ده السر كامل. انسخه دلوقتي، مش هيظهر تاني.',
      })}
      <p class="note">كل طلب لازم يكون موقّع بالسر ده في الهيدر:</p>
      <code id="cx-hook-sig" dir="ltr">${header}: sha256=HMAC(body, secret)</code>
      <button type="button" id="cx-hook-regen" ?disabled=${!state.hook} @click=${() => actions.ask('hook')}>
        ${icon('refresh')}تجديد السر
      </button>
      ${confirmation(state, actions, 'hook', 'متأكد؟ السر القديم هيقف فورًا.')}
    </div>
  </section>`;
}

/**
 * The id is a prefix: 'cx-token' gives cx-token-val, cx-token-eye, cx-token-copy and
 * cx-token-once, so it must be unique on the page.
 */
interface SecretTexts {
  id: string;
  label: string;
  masked: string;
  copy: string;
  eye: string;
  once: string;
}

/** A secret as far as it may be seen; in full only right after it was made. */
function secretLine(
  { held, shown }: ApiState,
  { toggle }: SecretActions,
  name: SecretName,
  { id, label, masked, copy, eye, once }: SecretTexts,
): TemplateResult {
  const full = held[name];
  // Being marked as shown is not enough: with no full secret held, the masked text stands and both
  // buttons are disabled. Copying needs only a held secret, so it works while the value is hidden
  // too.
  const isShown = full !== '' && shown.has(name);
  // Left to right is set for a held secret or a mask with bullets. A plain phrase in its place,
  // such as the one for no key yet, keeps the direction of the page.
  return html`<div class="api-line">
      <span>${label}</span>
      <div>
        <code id="${id}-val" dir=${full || masked.includes('•') ? 'ltr' : nothing}>${isShown ? full : masked}</code>
        ${iconButton(`${id}-eye`, 'hidden', eye, !full, () => toggle(name), isShown)}
        ${iconButton(`${id}-copy`, 'copy', copy, !full, () => copyField(full))}
      </div>
    </div>
    <p id="${id}-once" class="api-once" role="status" ?hidden=${!full}>${icon('info')}${once}</p>`;
}

/**
 * Leaving out isPressed drops aria-pressed altogether, so a copy button is not announced as a
 * toggle. The eye passes true or false and is.
 */
function iconButton(
  id: string,
  name: 'copy' | 'hidden',
  label: string,
  disabled: boolean,
  press: () => unknown,
  isPressed?: boolean,
): TemplateResult {
  return html`<button
    type="button"
    id=${id}
    class="quiet small only-icon"
    aria-label=${label}
    aria-pressed=${isPressed ?? nothing}
    ?disabled=${disabled}
    @click=${press}
  >${icon(name)}</button>`;
}

function confirmation(
  { confirm }: ApiState,
  { renew, ask }: SecretActions,
  name: SecretName,
  question: string,
): TemplateResult {
  // Both cards keep their question in the page and hide it unless confirm holds their name. As
  // confirm holds one name, opening one question closes the other.
  return html`<div id="cx-${name}-confirm" class="api-confirm" role="alert" ?hidden=${confirm !== name}>
    <p>${question}</p>
    <div class="row">
      <button type="button" id="cx-${name}-confirm-yes" class="danger" @click=${() => renew(name)}>أيوه، جدّد</button>
      <button type="button" id="cx-${name}-confirm-no" @click=${() => ask('')}>لأ</button>
    </div>
  </div>`;
}
