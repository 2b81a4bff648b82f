/** Where a login page has what: selectors, of which the first element in page order counts. */
export interface LoginForm {
  /** Anything that only a person can answer: a CAPTCHA, a one-time password, a second factor. */
  needsPerson: string;
  identity: string;
  password: string;
  submit: string;
  errors: string;
}

const NEEDS_PERSON = [
  ...['recaptcha', 'hcaptcha', 'turnstile'].map((maker) => `iframe[src*="${maker}"]`),
  '.g-recaptcha, .h-captcha, .cf-turnstile',
  ...['captcha', 'otp'].map((word) => `input[name*="${word}" i], input[id*="${word}" i]`),
  'input[name*="twofactor" i], input[name*="2fa" i]',
].join();

export const PORTAL_FORM: LoginForm = {
  needsPerson: NEEDS_PERSON,
  identity: '#email, input[name="Username"], input[type="email"]',
  password: '#Password, input[name="Password"], input[type="password"]',
  submit:
    '#submit, button[name="button"][value="login"], form button[type="submit"], form button:not([type]), form button.logIn',
  errors:
    '.validation-summary-errors, .validation-summary-errors li, .alert-danger, .field-validation-error, [data-valmsg-summary="true"] li',
};

export const SAP_FORM: LoginForm = {
  needsPerson: `${NEEDS_PERSON}, form#kc-otp-login-form, input[name*="totp" i]`,
  identity:
    'input#username, input[name="username"], #kc-form-login input[type="text"], #kc-form-login input[type="email"]',
  password: 'input#password, input[name="password"], #kc-form-login input[type="password"]',
  submit:
    'input#kc-login, button#kc-login, input[type="submit"][name="login"], #kc-form-login [type="submit"], #kc-form-login button:not([type])',
  errors:
    '.alert-error, .alert-error .kc-feedback-text, #input-error, .kc-feedback-text, .alert-danger, .pf-m-error',
};
