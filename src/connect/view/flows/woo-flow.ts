/*
 * Draws the cards that connect a WooCommerce shop and binds their controls to a WooSetup, which
 * holds the values, the current step and the errors. Every change ends in paint, which draws all
 * the cards again from that state. An ordinary account goes from the address to the consent page
 * and then to the choices, while an account on the device gives its own keys and can skip the
 * consent. Leaving the panel must stop the wait for consent, which otherwise keeps asking the
 * server.
 */
import { enter } from '../../../navigation/view/router';
import { icon } from '../../../shared/view/icon';
import { keepFocus } from '../../../shared/view/keep-focus';
import { html, nothing, show, type TemplateResult } from '../../../shared/view/render';
import { formControls, sending } from '../form-controls';
import { say } from '../message-line';
import type { Panel } from '../panel';
import { firstDayOptions } from './first-day';
import { WooSetup, type WooStep } from './woo-setup';
import { consentPicture, stepCard } from './woo-steps';
import './flows.css';
import './woo-flow.css';

/**
 * Shown as the last card's hint, and only once that step is reached.
 */
const CONNECTED = 'متجرك متصل دلوقتي. اختار إيه اللي يوصل الطابور.';

/** Three steps connect a shop: its address, the owner's consent there, and what of it reaches the queue. */
export function createWooFlow(): Panel {
  // Null until install(), so a paint before then draws nothing.
  let region: HTMLElement | null = null;
  const paint = () => {
    if (region) show(region, template());
  };
  const setup = new WooSetup(paint);
  // Reads the form anew through a function, because fill() replaces the object.
  const { text, secret, choice, tick } = formControls(() => setup.form, paint);
  // Each step has its own message, so a fault of the consent step doesn't appear under the
  // address. The paragraph stays in the page and is only hidden while its text is empty.
  const error = (id: string, step: WooStep) =>
    html`<p id=${id} class="flow-error" role="alert" ?hidden=${!setup.errors[step]}>${setup.errors[step]}</p>`;

  // A refusal is already told under step 1 by askPermission(). A grant clears that message, which
  // could still be there from an earlier try.
  const grant = async () => {
    if (!(await setup.askPermission())) return;
    setup.tell(1, '');
    // A browser that has allowed it before asks nothing.
    say('تم السماح بالاتصال بالمتجر ✓', 'ok');
  };
  // Only hidden, not left out, for an ordinary account. The keys go out as a pair: with one of the
  // two fields empty, the payload holds neither.
  const ownKeys = () => html`<div class="woo-keys" ?hidden=${!setup.isLocal}>
    <p class="note">
      اكتب رابط المتجر ومفاتيح REST API للقراءة فقط من WooCommerce ← الإعدادات ← متقدم ← REST API.
    </p>
    ${secret('key', 'cx-woo-ck', 'Consumer Key', { placeholder: 'ck_…' })}
    ${secret('secret', 'cx-woo-cs', 'Consumer Secret', { placeholder: 'cs_…' })}
    <div class="woo-permission">
      <p>
        <b>صلاحية المتصفح للمتجر:</b> الإضافة هتسحب الطلبات مباشرة من متجرك على جهازك من غير ما تمرّ على سيرفر
        كورفالين. اضغط الزرار اللي تحت للموافقة على الدومين ده بس.
      </p>
      <button type="button" id="cx-perm-grant" @click=${grant}>السماح بالاتصال بالمتجر</button>
    </div>
  </div>`;

  /** Also in the first step, where a shop in error begins. */
  const disconnect = (step: WooStep) =>
    setup.isLive && setup.step === step
      ? html`<button type="button" id="cx-woo-disconnect" class="quiet flow-end" @click=${() => setup.disconnect()}>
          افصل المتجر
        </button>`
      : nothing;

  // The step is read after next() has settled, so the focus follows the outcome: after a failure
  // it goes to the first input or primary button of card 1, after success to that of the card now
  // current. The selector relies on each card having the id "cx-woo-" and its step number.
  const next = async () => {
    await setup.next();
    keepFocus(region?.querySelector(`#cx-woo-${setup.step} :is(input, .primary)`));
  };
  // The button has no type, which makes it the form's submit button; the press and the Enter key
  // thus share one path through next().
  const address = () => html`<form novalidate @submit=${sending(next)}>${text(
    'url',
    'cx-woo-url',
    'رابط المتجر',
    {
      type: 'url',
      placeholder: 'https://shop.example.com',
      note: {
        id: 'cx-woo-url-hint',
        text: 'نفس اللينك اللي العملاء بيفتحوا بيه المتجر، ولازم يبدأ بـ https',
      },
    },
  )}
    ${ownKeys()} ${error('cx-woo-error', 1)}
    <div class="row">
      <button
        id="cx-woo-next"
        class="primary"
        ?disabled=${setup.step !== 1 || setup.isBusy}
      >${setup.isBusy ? 'بنتأكد من المتجر…' : setup.isLocal ? 'حفظ المفاتيح والمتابعة' : 'متابعة'}</button>
      ${disconnect(1)}
    </div>
  </form>`;

  // The picture shows just the host, so an address with a path is cut down to its host. Text that
  // can't be parsed as a URL is shown as typed. The open button needs more than step 2: the
  // address of the shop's page must have been offered, and fill() empties it.
  const consent = () => html`${consentPicture(URL.parse(setup.form.url.trim())?.host || setup.form.url)}
    <p id="cx-woo-wait" role="status" class="woo-wait" ?hidden=${!setup.isWaiting}>مستنيين موافقتك في صفحة المتجر…</p>
    ${error('cx-woo-error2', 2)}
    <button
      type="button"
      id="cx-woo-open"
      class="primary"
      ?disabled=${setup.step !== 2 || !setup.authorisation.url}
      @click=${() => setup.openShop()}
    >افتح صفحة التفويض</button>`;

  // No form surrounds these fields, so only a press of the button saves. The line about found
  // orders stays hidden while its text is empty.
  const choices = () => html`<p id="cx-woo-found" class="woo-found" ?hidden=${!setup.found}>
      ${icon('check')}${setup.found}
    </p>
    ${text('since', 'cx-woo-since', 'نجيب الفواتير من تاريخ', firstDayOptions('cx-woo-since', setup.isLocal))}
    ${choice('status', 'cx-woo-status', 'الطلب يتحول فاتورة لما حالته تبقى', [
      ['completed', 'مكتمل (Completed)'],
      ['processing', 'قيد التنفيذ (Processing)'],
    ])}
    ${tick('sku', 'cx-woo-sku', 'أكواد الأصناف بتيجي من الـ SKU')} ${error('cx-woo-error3', 3)}
    <div class="row">
      <button
        type="button"
        id="cx-woo-save"
        class="primary"
        ?disabled=${setup.step !== 3 || setup.isBusy}
        @click=${() => setup.save()}
      >${setup.isBusy ? 'بنحفظ ونجيب الفواتير…' : 'ابدأ المزامنة'}</button>
      <button type="button" id="cx-woo-back" @click=${() => enter('systems')}>رجوع لربط الأنظمة</button>
      ${disconnect(3)}
    </div>`;

  // At step 2, for example, card 1 is done, card 2 is current and card 3 is neither.
  const card = (n: WooStep, title: string, hint: string, body: TemplateResult) =>
    stepCard({ n, title, hint, body, isCurrent: n === setup.step, isDone: n < setup.step });
  // With keys that the owner made himself his shop needs no further consent.
  const consentHint = () =>
    setup.isLocal
      ? 'مش محتاجها: المفاتيح اللي كتبتها في الخطوة 1 كفاية.'
      : 'هنفتحلك صفحة WooCommerce في متجرك، توافق منها مرة واحدة.';
  // All the cards are in the page at every step. That is why the main button in each one checks
  // the step itself before it is enabled.
  const template = () => html`<div class="woo-steps">
      ${card(1, 'عنوان المتجر', 'اكتب رابط متجرك على WooCommerce.', address())}
      ${card(2, 'التفويض من متجرك', consentHint(), consent())}
      ${card(3, 'متجرك اتربط', setup.step === 3 ? CONNECTED : '', choices())}
    </div>
    <p class="note" ?hidden=${setup.isLocal}>الشاشات التلاتة بالترتيب: الخطوة 1 بتفتح 2، والموافقة في متجرك بترجعك على 3.</p>`;

  return {
    install(given) {
      region = given;
    },
    // With renews set, a shop that is already connected starts again at step 1 instead of going to
    // its choices.
    open: (renews = false) => setup.fill(renews),
    // Ends the polling timer and makes an answer still on its way count for nothing.
    leave: () => setup.stopWaiting(),
  };
}
