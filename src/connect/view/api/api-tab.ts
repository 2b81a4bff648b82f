/*
 * Runs the API tab: fetches the token and webhook records, keeps them in one state object, and
 * redraws the whole region from it after each change. The cards get that state and a set of
 * actions, and their presses come back here to change it and paint again. Full secrets enter the
 * state only through hold, which refuses them while the tab is closed, and leaving wipes them.
 */
import { connectChoices, keepChoices } from '../../../navigation/view/router';
import { type Fields, fieldsOf, listOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import { errorText } from '../../error-texts';
import { call, isCustomerLocal } from '../call';
import { loadList } from '../connections';
import type { Panel } from '../panel';
import { recentCard, sampleCard } from './api-cards';
import { type ApiState, hookCard, type SecretActions, type SecretName, tokenCard } from './secret-cards';
import './api.css';

/** The token and the webhook by which a system of the owner's own sends its invoices. */
export function createApiTab(): Panel {
  let region: HTMLElement | null = null;
  let error = '';
  let isLocal = false;
  /** A secret that arrives once the owner has left is not kept. */
  let isHere = false;
  let recent: readonly Fields[] = [];
  let sample: 'http' | 'curl' = 'http';
  const state: ApiState = {
    token: null,
    hook: null,
    held: { token: '', hook: '' },
    shown: new Set(),
    confirm: '',
  };

  // Does nothing until install has given the region, so the other functions may call it freely.
  const paint = () => {
    if (region) show(region, template());
  };

  // The token goes first: if it fails, the webhook is not asked for and its record stays as it
  // was. If only the webhook fails, the token card is still filled and the error shows above it.
  async function load(): Promise<void> {
    error = '';
    const token = await call('api_token', { op: 'show_masked' });
    if (!token.ok) {
      state.token = null;
      error = errorText(token);
      return paint();
    }
    state.token = fieldsOf(token.body);
    recent = listOf(state.token.recent).map(fieldsOf);
    const hook = await call('webhook', { op: 'info' });
    if (hook.ok) takeHook(fieldsOf(hook.body));
    else error = errorText(hook);
    paint();
  }

  /** The server tells a full secret once; it is kept apart from the record, and only while the tab is open. */
  function takeHook({ secret, ...facts }: Fields): void {
    // Facts is the reply without its secret, so the record that stays after leaving holds no full
    // value.
    state.hook = facts;
    const arrived = listOf(facts.recent).map(fieldsOf);
    if (arrived.length) recent = arrived;
    // A reply without a secret leaves the one already held untouched.
    if (secret) hold('hook', secret);
  }

  function hold(name: SecretName, secret: unknown): void {
    if (!isHere) return;
    state.held[name] = asText(secret);
    state.shown.add(name);
  }

  // The question is closed before the call, so its yes button is hidden while the server answers.
  // If the owner leaves meanwhile, the new record is still taken but hold drops the secret.
  async function renew(name: SecretName): Promise<void> {
    state.confirm = '';
    isHere = true;
    paint();
    const reply = await call(name === 'token' ? 'api_token' : 'webhook', { op: 'regenerate' });
    error = reply.ok ? '' : errorText(reply);
    if (reply.ok && name === 'hook') takeHook(fieldsOf(reply.body));
    if (reply.ok && name === 'token') {
      const { token, masked, created_at } = fieldsOf(reply.body);
      hold('token', token);
      // Built anew rather than merged, so the old key's last use does not carry over to the new
      // one.
      state.token = { exists: true, masked, created_at };
    }
    paint();
  }

  const actions: SecretActions = {
    renew,
    ask(name) {
      state.confirm = name;
      paint();
    },
    toggle(name) {
      // Set.delete tells whether the name was there: if so it is now hidden, otherwise it is added
      // and shown.
      if (!state.shown.delete(name)) state.shown.add(name);
      paint();
    },
  };

  function template(): TemplateResult {
    return html`<p id="cx-api-error" class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
      <div class="api-cards">
        ${tokenCard(state, actions, isLocal)} ${hookCard(state, actions)} ${sampleCard(
          state,
          sample,
          isLocal,
          (form) => {
            sample = form;
            keepChoices({ sample: form });
            paint();
          },
        )}
        ${recentCard(recent)}
      </div>`;
  }

  return {
    install(given) {
      region = given;
    },
    async open() {
      isHere = true;
      paint();
      isLocal = await isCustomerLocal();
      sample = connectChoices()?.sample ?? sample;
      await load();
      // The same trouble is not told twice.
      if (!error) void loadList(true);
    },
    leave() {
      isHere = false;
      // Assigned into the same object because the other closures hold on to it. The records of
      // token and hook stay; secrets, their visibility and any open question go.
      Object.assign(state, { held: { token: '', hook: '' }, shown: new Set(), confirm: '' });
      paint();
    },
  };
}
