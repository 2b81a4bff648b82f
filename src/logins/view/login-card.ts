import { cardHead } from '../../shared/view/card';
import { field } from '../../shared/view/field';
import type { Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { LoginKind } from '../login-kinds';
import type { LoginStatus, LoginView } from '../login-view';
import './login-card.css';

export interface LoginCardState {
  login: LoginStatus;
  /** The owner replaces a saved login. */
  editing: boolean;
  saving: boolean;
  message: { text: string; tone: Tone };
}

export interface LoginCardActions {
  save(event: SubmitEvent): unknown;
  toggle(): unknown;
  edit(): void;
  cancelEdit(): void;
  clear(): unknown;
}

export function loginCard(
  kind: LoginKind,
  view: LoginView,
  state: LoginCardState,
  actions: LoginCardActions,
): TemplateResult {
  const { ids, words } = kind;
  const { login, editing, message } = state;
  const head = cardHead({
    title: words.title,
    state: html`<span id="${ids.prefix}-pill" class="pill" data-tone=${view.pill.tone}>${view.pill.text}</span>`,
    note: words.subtitle,
  });
  return html`${head}
    <div class="card-body login-body">
      <p id="${ids.prefix}-alert" class="login-alert" data-tone=${login.auto_failed ? 'bad' : 'wait'} ?hidden=${!view.alert}>
        ${view.alert}
      </p>
      ${login.saved && !editing ? savedLogin(kind, view, actions) : loginForm(kind, state, actions)}
      <p id="${ids.prefix}-msg" class="note" data-tone=${message.tone} role="status">${message.text}</p>
    </div>`;
}

function savedLogin({ ids }: LoginKind, view: LoginView, actions: LoginCardActions): TemplateResult {
  const { prefix } = ids;
  return html`<div id="${prefix}-saved" class="login-saved">
    <p class="row">
      <bdi id=${ids.masked}>${view.identity}</bdi>
      <span id="${prefix}-perm-pill" class="pill" data-tone=${view.permission.tone}>${view.permission.text}</span>
    </p>
    <div class="row">
      <button type="button" id="${prefix}-toggle" class=${view.togglesOn ? 'primary' : nothing} @click=${actions.toggle}>
        ${view.toggle}
      </button>
      <button type="button" id="${prefix}-edit" @click=${actions.edit}>تغيير البيانات</button>
      <button type="button" id="${prefix}-clear" class="quiet" @click=${actions.clear}>مسح البيانات</button>
    </div>
  </div>`;
}

function loginForm(
  kind: LoginKind,
  { login, saving }: LoginCardState,
  actions: LoginCardActions,
): TemplateResult {
  const { ids, words } = kind;
  const { prefix } = ids;
  return html`<form id="${prefix}-form" class="login-form" novalidate @submit=${actions.save}>
    ${field({
      id: ids.identity,
      label: html`${words.identity} <span class="login-host">(<bdi>${words.host}</bdi>)</span>`,
      control: html`<input
        id=${ids.identity}
        name="identity"
        type=${kind.identityType}
        dir="ltr"
        placeholder=${words.example}
        autocomplete="username"
      />`,
    })}
    ${field({
      id: `${prefix}-password`,
      label: 'كلمة المرور',
      control: html`<input
        id="${prefix}-password"
        name="password"
        type="password"
        dir="ltr"
        autocomplete="current-password"
      />`,
    })}
    <label class="tick"><input id="${prefix}-consent" name="consent" type="checkbox" /><span>${words.consent}</span></label>
    <div class="row">
      <button id="${prefix}-save" ?disabled=${saving}>${words.save}</button>
      ${
        login.saved
          ? html`<button type="button" id="${prefix}-cancel-edit" @click=${actions.cancelEdit}>إلغاء</button>`
          : nothing
      }
    </div>
    <p class="note">${words.promise[0]}<strong>مشفّرة AES-256 على جهازك</strong>${words.promise[1]}</p>
  </form>`;
}
