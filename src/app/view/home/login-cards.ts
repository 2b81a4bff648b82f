/*
 * Paints one card for the portal login and one for the SAP login, and handles saving, pausing,
 * replacing and clearing them. Both come from installCard, which gets a LoginKind and keeps a
 * state of its own in a closure. Updates go through change(), which merges them into the state,
 * derives a view with loginView and renders the card again. The worker holds the logins: messages
 * named after the kind's store read and write them, and their answers are merged into the login
 * status.
 */
import { platform } from '../../../shared/platform';
import { cardHead } from '../../../shared/view/card';
import { field } from '../../../shared/view/field';
import { onLocalChange } from '../../../shared/view/follow';
import { keepFocus } from '../../../shared/view/keep-focus';
import type { Tone } from '../../../shared/view/pill';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { errorText, send } from '../../../shared/view/send';
import { type LoginKind, PORTAL_LOGIN, SAP_LOGIN } from '../../home/login-kinds';
import { isStoreMissing, type LoginStatus, type LoginView, loginView, NO_LOGIN } from '../../home/login-view';
import { showReadiness } from './ready-strip';
import './login-cards.css';

/** The two portals that the extension can log in to by itself, once the owner wants that. */
export function install(page: Document): boolean {
  // Each paint of this card also passes its readiness on to the ready strip, so the two agree.
  const portal = installCard(page, PORTAL_LOGIN, ({ readiness }) =>
    showReadiness(page, { portal: readiness }),
  );
  const sap = installCard(page, SAP_LOGIN);
  // Both cards are installed before this line; calling installCard inside the || would skip the
  // second card whenever the first one is there.
  return portal || sap;
}

interface CardState {
  /**
   * The worker's answers, laid one after another over NO_LOGIN.
   */
  login: LoginStatus;
  /** The owner replaces a saved login. */
  editing: boolean;
  /**
   * True while permission is asked for and the save is under way; it disables the save button.
   */
  saving: boolean;
  /** The worker runs without the store of logins: there is nothing to set up. */
  missing: boolean;
  message: { text: string; tone: Tone };
}

interface CardActions {
  save(event: SubmitEvent): unknown;
  toggle(): unknown;
  edit(): void;
  cancelEdit(): void;
  clear(): unknown;
}

const NO_MESSAGE = { text: '', tone: 'ok' } as const;

function installCard(page: Document, kind: LoginKind, onPaint?: (view: LoginView) => void): boolean {
  const { store, ids, words } = kind;
  const region = page.getElementById(ids.card);
  if (!region) return false;
  let state: CardState = {
    login: NO_LOGIN,
    editing: false,
    saving: false,
    missing: false,
    message: NO_MESSAGE,
  };

  // This uses actions, which is declared further down. It works because the first call comes from
  // refresh(), after actions has its value.
  const change = (changes: Partial<CardState>) => {
    state = { ...state, ...changes };
    const view = loginView(kind, state.login);
    show(region, card(kind, view, state, actions));
    onPaint?.(view);
  };
  const say = (text: string, tone: Tone) => change({ message: { text, tone } });
  // The part is looked up at the moment of the call, so this must come after the change() that
  // renders it.
  const focus = (part: string) => keepFocus(page.getElementById(part), region);

  const readStatus = async () => {
    const answer = await send(`${store}-cred-status`);
    // An answer that isn't ok leaves the known login as it was; only missing is worked out anew.
    const login = answer?.ok ? { ...state.login, ...answer } : state.login;
    change({ login, missing: isStoreMissing(answer) });
  };

  const actions: CardActions = {
    async save(event) {
      event.preventDefault();
      // Must be read before the first await: the browser sets currentTarget to null once the event
      // has been dispatched.
      const given = new FormData(event.currentTarget as HTMLFormElement);
      const identity = String(given.get('identity')).trim();
      // Unlike the identity, the password isn't trimmed, since spaces may belong to it.
      const password = String(given.get('password'));
      if (!kind.isIdentity(identity)) return say(words.badIdentity, 'bad');
      if (!password) return say('اكتب كلمة المرور الأول.', 'bad');
      // FormData leaves out a checkbox that isn't ticked, so has() tells whether consent was
      // given.
      if (!given.has('consent')) return say('لازم توافق على علامة الحفظ المشفّر على جهازك الأول.', 'bad');

      change({ saving: true, message: { text: words.saving, tone: 'ok' } });
      // Nothing is awaited before this, because the browser takes a permission request only as
      // part of a press. Without permission the login isn't sent to the worker.
      if (!(await isPermitted(kind))) {
        return change({ saving: false, message: { text: words.noPermission, tone: 'bad' } });
      }
      // The identity goes under a name that depends on the kind. Saving also sends enabled: true,
      // so new data for a paused login turns it on again.
      const fields = { [kind.identityField]: identity, password, enabled: true };
      const answer = await send(`${store}-cred-save`, fields);
      if (!answer?.ok) {
        const text = `${words.notSaved} (${errorText(answer)}).`;
        return change({ saving: false, message: { text, tone: 'bad' } });
      }
      // has_permission stands after the answer's fields and so wins over them: the request above
      // has just been granted.
      change({
        saving: false,
        editing: false,
        login: { ...state.login, ...answer, has_permission: true },
        message: { text: words.saved, tone: 'ok' },
      });
      focus(`${ids.prefix}-toggle`);
    },

    async toggle() {
      // togglesOn tells what the press leads to, not how the login stands now.
      const enabled = loginView(kind, state.login).togglesOn;
      // The browser is asked only when the login is being turned on and permission isn't known
      // yet. A pause without permission gives false || (false && …), so no prompt opens.
      const has_permission = state.login.has_permission || (enabled && (await isPermitted(kind)));
      if (enabled && !has_permission) return say(words.needsPermission, 'bad');
      // An earlier failed login is reset only on the way to on; a pause leaves it.
      const resetFailure = enabled && state.login.auto_failed;
      const answer = await send(`${store}-cred-toggle`, { enabled, resetFailure });
      if (!answer?.ok) return;
      change({
        login: { ...state.login, ...answer, has_permission },
        message: { text: enabled ? words.enabled : words.paused, tone: 'ok' },
      });
    },

    edit() {
      change({ editing: true, message: NO_MESSAGE });
      focus(ids.identity);
    },

    cancelEdit() {
      change({ editing: false, message: NO_MESSAGE });
      focus(`${ids.prefix}-edit`);
    },

    async clear() {
      const answer = await send(`${store}-cred-clear`);
      // Spreading false or undefined adds nothing, so without an ok answer the edit form closes
      // but login and message stay.
      change({
        editing: false,
        ...(answer?.ok && {
          login: { ...state.login, ...answer },
          message: { text: words.cleared, tone: 'ok' },
        }),
      });
      focus(ids.identity);
    },
  };

  const refresh = () => void readStatus();
  // The first paint waits for the worker's answer; until then the region stays as the page had it.
  refresh();
  onLocalChange([kind.record], refresh);
  page.addEventListener('quorvalen:vault-restored', refresh);
  return true;
}

/** Asks the owner through the browser; must follow a press at once. */
async function isPermitted({ origins }: LoginKind): Promise<boolean> {
  // Where there is no permissions API, nothing can be asked and the answer is yes. A request that
  // fails counts as a refusal.
  if (!platform.permissions) return true;
  return platform.permissions.request({ origins }).catch(() => false);
}

function card(kind: LoginKind, view: LoginView, state: CardState, actions: CardActions): TemplateResult {
  const { ids, words } = kind;
  const { login, editing, missing, message } = state;
  const head = cardHead({
    title: words.title,
    state: html`<span id="${ids.prefix}-pill" class="pill" data-tone=${view.pill.tone}>${view.pill.text}</span>`,
    note: missing ? 'هيكون متاح قريب. لحد وقتها سجّل دخولك بنفسك على البوابة وإحنا نكمّل.' : words.subtitle,
  });
  // Without a store the card is its head alone, with a note in place of the subtitle and no
  // controls.
  if (missing) return head;
  return html`${head}
    <div class="card-body login-body">
      <p id="${ids.prefix}-alert" class="login-alert" data-tone=${login.auto_failed ? 'bad' : 'wait'} ?hidden=${!view.alert}>
        ${view.alert}
      </p>
      ${login.saved && !editing ? savedLogin(kind, view, actions) : loginForm(kind, state, actions)}
      <p id="${ids.prefix}-msg" class="note" data-tone=${message.tone} role="status">${message.text}</p>
    </div>`;
}

/**
 * Shown for a saved login that isn't being edited. The toggle stands out as primary only when
 * pressing it would turn the login on.
 */
function savedLogin({ ids }: LoginKind, view: LoginView, actions: CardActions): TemplateResult {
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

/**
 * The names identity, password and consent are what save() reads. The inputs have no bound value,
 * so a repaint for a message leaves what was typed. novalidate turns off the browser's own checks,
 * and save() answers in the card's words instead.
 */
function loginForm(kind: LoginKind, { login, saving }: CardState, actions: CardActions): TemplateResult {
  const { ids, words } = kind;
  const { prefix } = ids;
  return html`<form id="${prefix}-form" class="login-form" novalidate @submit=${actions.save}>
    ${field({
      id: ids.identity,
      label: html`${words.identity} (<bdi>${words.host}</bdi>)`,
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
      <button id="${prefix}-save" class="primary" ?disabled=${saving}>${words.save}</button>
      ${
        login.saved
          ? html`<button type="button" id="${prefix}-cancel-edit" @click=${actions.cancelEdit}>إلغاء</button>`
          : nothing
      }
    </div>
    <p class="note">${words.promise[0]}<strong>مشفّرة AES-256 على جهازك فقط</strong>${words.promise[1]}</p>
  </form>`;
}
