import type { Filled, Inspected, LoginPageFunctions } from '../login-page';
import { isExactPortalLoginOrigin, isExactSapLoginOrigin } from '../origins';
import { type LoginForm, PORTAL_FORM, SAP_FORM } from './login-forms';

/** What the worker calls in the two login pages. */
export const loginPage: LoginPageFunctions = {
  qvPortalLoginInject: (email: string, password: string) =>
    fill(isExactPortalLoginOrigin, PORTAL_FORM, email, password),
  qvPortalLoginInspect: () => inspect(PORTAL_FORM),
  qvSapLoginInject: (username: string, password: string) =>
    fill(isExactSapLoginOrigin, SAP_FORM, username, password),
  qvSapLoginInspect: () => inspect(SAP_FORM),
};

function fill(
  isLoginPage: (address: string) => boolean,
  form: LoginForm,
  identity: string,
  password: string,
): Filled {
  try {
    if (!isLoginPage(location.href)) return { ok: false, reason: 'WRONG_ORIGIN' };
    if (document.querySelector(form.needsPerson)) return { ok: false, reason: 'CAPTCHA_OR_2FA' };
    const identityField = document.querySelector<HTMLInputElement>(form.identity);
    const passwordField = document.querySelector<HTMLInputElement>(form.password);
    const submit = document.querySelector<HTMLElement>(form.submit);
    if (!identityField || !passwordField || !submit) return { ok: false, reason: 'FORM_NOT_FOUND' };
    type(identityField, identity);
    type(passwordField, password);
    submit.click();
    return { ok: true, submitted: true };
  } catch {
    return { ok: false, reason: 'INJECT_ERROR' };
  }
}

/** As if typed: the page's own script may have put a setter of its own on the field. */
function type(field: HTMLInputElement, text: string): void {
  const native = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set;
  if (native) native.call(field, text);
  else field.value = text;
  for (const event of ['input', 'change']) field.dispatchEvent(new Event(event, { bubbles: true }));
}

function inspect(form: LoginForm): Inspected {
  const texts: string[] = [];
  for (const { textContent } of document.querySelectorAll(form.errors)) {
    const text = (textContent ?? '').replace(/\s+/g, ' ').trim();
    // A list's own text already holds those of its items.
    if (!texts.some((earlier) => earlier.includes(text))) texts.push(text);
  }
  const captcha = document.querySelector(form.needsPerson) !== null;
  return { captcha, errorText: texts.filter(Boolean).join(' · ').slice(0, 200) };
}
