import { tellReadiness } from '../../core/signing-app/view/readiness';
import { platform } from '../../shared/platform';
import { onLocalChange } from '../../shared/view/follow';
import { keepFocus } from '../../shared/view/keep-focus';
import type { Tone } from '../../shared/view/pill';
import { show } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { type LoginKind, PORTAL_LOGIN, SAP_LOGIN } from '../login-kinds';
import { type LoginView, loginView, NO_LOGIN } from '../login-view';
import { type LoginCardActions, type LoginCardState, loginCard } from './login-card';

/** The two portals that the extension can log in to by itself, once the owner wants that. */
export function install(page: Document): boolean {
  const portal = installCard(page, PORTAL_LOGIN, ({ readiness }) => tellReadiness({ login: readiness }));
  const sap = installCard(page, SAP_LOGIN);
  return portal || sap;
}

const NOT_CHANGED = 'مقدرناش نعمل التغيير';
const NO_MESSAGE = { text: '', tone: 'ok' } as const;

function installCard(page: Document, kind: LoginKind, onPaint?: (view: LoginView) => void): boolean {
  const { store, ids, words } = kind;
  const region = page.getElementById(ids.card);
  if (!region) return false;
  let state: LoginCardState = {
    login: NO_LOGIN,
    editing: false,
    saving: false,
    message: NO_MESSAGE,
  };

  const change = (changes: Partial<LoginCardState>) => {
    state = { ...state, ...changes };
    const view = loginView(kind, state.login);
    show(region, loginCard(kind, view, state, actions));
    onPaint?.(view);
  };
  const say = (text: string, tone: Tone) => change({ message: { text, tone } });
  const focus = (part: string) => keepFocus(page.getElementById(part));

  const readStatus = async () => {
    const answer = await send(`${store}-cred-status`);
    if (!answer?.ok) return change({});
    // "Saved and switched on" is no longer true once a login has failed.
    const message = answer.auto_failed ? NO_MESSAGE : state.message;
    change({ login: { ...state.login, ...answer }, message });
  };

  const actions: LoginCardActions = {
    async save(event) {
      event.preventDefault();
      const given = new FormData(event.currentTarget as HTMLFormElement);
      const identity = String(given.get('identity')).trim();
      const password = String(given.get('password'));
      if (!kind.isIdentity(identity)) return say(words.badIdentity, 'bad');
      if (!password) return say('اكتب كلمة المرور الأول.', 'bad');
      if (!given.has('consent')) return say('علّم على الموافقة على حفظ البيانات الأول.', 'bad');

      change({ saving: true, message: { text: words.saving, tone: 'ok' } });
      if (!(await isPermitted(kind))) {
        return change({ saving: false, message: { text: words.noPermission, tone: 'bad' } });
      }
      const fields = { [kind.identityField]: identity, password, enabled: true };
      const answer = await send(`${store}-cred-save`, fields);
      if (!answer?.ok) {
        const text = `${words.notSaved} (${errorText(answer)}).`;
        return change({ saving: false, message: { text, tone: 'bad' } });
      }
      change({
        saving: false,
        editing: false,
        login: { ...state.login, ...answer, has_permission: true },
        message: { text: words.saved, tone: 'ok' },
      });
      focus(`${ids.prefix}-toggle`);
    },

    async toggle() {
      const enabled = loginView(kind, state.login).togglesOn;
      const has_permission = state.login.has_permission || (enabled && (await isPermitted(kind)));
      if (enabled && !has_permission) return say(words.needsPermission, 'bad');
      const resetFailure = enabled && state.login.auto_failed;
      const answer = await send(`${store}-cred-toggle`, { enabled, resetFailure });
      if (!answer?.ok) return say(`${NOT_CHANGED} (${errorText(answer)}).`, 'bad');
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
      if (!answer?.ok) return say(`${NOT_CHANGED} (${errorText(answer)}).`, 'bad');
      change({
        editing: false,
        login: { ...state.login, ...answer },
        message: { text: words.cleared, tone: 'ok' },
      });
      focus(ids.identity);
    },
  };

  const refresh = () => void readStatus();
  refresh();
  onLocalChange([kind.record], refresh);
  page.addEventListener('quorvalen:vault-restored', refresh);
  return true;
}

/** Asks the owner through the browser; must follow a press at once. */
async function isPermitted({ origins }: LoginKind): Promise<boolean> {
  if (!platform.permissions) return true;
  return platform.permissions.request({ origins }).catch(() => false);
}
