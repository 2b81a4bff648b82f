import { type Answer, html, redirect, type System, type WorldRequest } from './system';

export interface LoginPageLook {
  /** Names and ids as the real page has them; its fields need no more. */
  form: string;
  error(text: string): string;
  /** The form that asks for a one-time password after a good login. */
  secondFactor: string;
  /** Lets the owner in; resolves the address where a good login leads. */
  enter(): string;
}

/**
 * The login page of one of the tax authority's portals. Like the real ones it sends what its own
 * script learnt from the fields' input events: text that was only put into a field counts for nothing.
 */
export class LoginPage implements System {
  account = { identity: 'owner@shop.example', password: 'right' };
  asks: 'nothing' | 'captcha' | 'captcha after a refusal' | 'second factor' = 'nothing';
  /** Every login that was sent, in order. */
  readonly attempts: { identity: string; password: string }[] = [];

  constructor(
    readonly hosts: readonly string[],
    private readonly look: LoginPageLook,
  ) {}

  answer({ method, text }: WorldRequest): Answer {
    const isRefusal = method === 'POST';
    const captcha =
      this.asks === 'captcha' || (isRefusal && this.asks === 'captcha after a refusal')
        ? '<div class="g-recaptcha"></div>'
        : '';
    if (method !== 'POST') return page(this.look.form + captcha);
    const given = new URLSearchParams(text);
    const identity = given.get('identity') ?? '';
    const password = given.get('password') ?? '';
    this.attempts.push({ identity, password });
    if (identity !== this.account.identity || password !== this.account.password)
      return page(this.look.error('بيانات الدخول غير صحيحة') + this.look.form + captcha);
    return this.asks === 'second factor' ? page(this.look.secondFactor) : redirect(this.look.enter());
  }
}

function page(content: string): Answer {
  return html(`<!doctype html><html lang="ar" dir="rtl"><title>تسجيل الدخول</title><body>${content}
    <form method="post" id="sent"><input type="hidden" name="identity"><input type="hidden" name="password"></form>
    <script>
      const sent = document.getElementById('sent').elements;
      addEventListener('input', ({ target }) => {
        sent[target.type === 'password' ? 'password' : 'identity'].value = target.value;
      });
      addEventListener('submit', (event) => {
        event.preventDefault();
        document.getElementById('sent').submit();
      });
    </script>`);
}

/** The e-invoicing portal's identity page. */
export const IDENTITY_LOOK = {
  form: `<form><input id="email" name="Username"><input id="Password" name="Password" type="password">
    <button id="submit" name="button" value="login">دخول</button></form>`,
  error: (text: string) => `<div class="validation-summary-errors"><ul><li>${text}</li></ul></div>`,
  secondFactor: '<form><input name="otpCode"><button>تأكيد</button></form>',
};

/** The core-taxation portal's login page. */
export const CORE_TAX_LOOK = {
  form: `<form id="kc-form-login"><input id="username" name="username"><input id="password" name="password" type="password">
    <input id="kc-login" type="submit" name="login" value="دخول"></form>`,
  error: (text: string) => `<div class="alert-error"><span class="kc-feedback-text">${text}</span></div>`,
  secondFactor: '<form id="kc-otp-login-form"><input id="otp"><button>تأكيد</button></form>',
};
