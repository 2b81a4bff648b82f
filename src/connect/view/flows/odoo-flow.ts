/*
 * Draws the form that connects an Odoo server and wires its controls to an OdooSetup, which holds
 * the entered values and does the calls. Data goes round in one direction: a control changes the
 * setup, the setup calls paint, and paint draws the whole form again from the setup's state. The
 * panel must get its region through install() before open() can show anything.
 */
import { enter } from '../../../navigation/view/router';
import { asText } from '../../../shared/text';
import { icon } from '../../../shared/view/icon';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import { formControls } from '../form-controls';
import type { Panel } from '../panel';
import { firstDayOptions } from './first-day';
import { OdooSetup } from './odoo-setup';
import './flows.css';

/** The account server keeps an ordinary account's key: it is the one that reads Odoo. */
function keyHint({ isLocal, live }: OdooSetup): string {
  // Without a standing connection the hint only says where the key will be kept. With one it adds
  // that an empty field keeps the saved key, which holds because the setup's payload leaves out
  // api_key when nothing was entered.
  if (!live) return isLocal ? 'المفتاح بيتحفظ مشفّر على جهازك.' : 'المفتاح بيتحفظ في حسابك على السيرفر.';
  const place = isLocal ? 'مشفّر على جهازك' : 'في حسابك على السيرفر';
  return `المفتاح محفوظ ${place}. سيب الخانة فاضية عشان تفضل بيه، أو اكتب مفتاح جديد.`;
}

/**
 * Depends on no state, so it is built once and reused by every paint.
 */
const HELP = html`<aside class="card flow-help">
  <h3>إزاي تجيب مفتاح API من Odoo</h3>
  <ol>
    <li>ادخل Odoo بحساب المحاسب اللي بيعتمد الفواتير.</li>
    <li>افتح الإعدادات ← المستخدمين ← حسابك.</li>
    <li>من تبويب «أمان الحساب» اضغط «مفتاح API جديد».</li>
    <li>انسخ المفتاح وحطه هنا. Odoo مش هيعرضه تاني.</li>
  </ol>
  <p class="flow-lock">${icon('lock')}الربط بيقرا الفواتير بس، ومش بيعدّل أي حاجة في Odoo.</p>
</aside>`;

/** One form connects an Odoo server: its address, the key, and what of it reaches the queue. */
export function createOdooFlow(): Panel {
  // Null until install(). Until then paint() does nothing, so it never reaches form(), which is
  // defined further down.
  let region: HTMLElement | null = null;
  const paint = () => {
    if (region) show(region, html`<div class="flow-columns">${form()} ${HELP}</div>`);
  };
  const setup = new OdooSetup(paint);
  // The form is handed over as a function because fill() and the setup replace the whole object; a
  // reference taken here would go on pointing at the first one.
  const { text, secret, choice, tick } = formControls(
    () => setup.form,
    paint,
    () => {
      // test() reads this flag. With a standing connection, no new key and nothing typed, it tests
      // the saved connection by its id; after typing, it sends the form's values instead, and a
      // good test also saves them.
      setup.isTyped = true;
    },
  );

  // novalidate lets any input reach save(), so faults are told in the error paragraph and not by
  // the browser. preventDefault keeps the page from loading anew. For an account on the device,
  // save() begins with the browser's question for access, which has to come straight from the
  // press: put no wait before it.
  const form = () => html`<form
    class="card flow-form"
    novalidate
    @submit=${(event: Event) => {
      event.preventDefault();
      void keepingFocus(() => setup.save())();
    }}
  >
    ${server()} ${choices()}
    <p id="cx-odoo-error" class="flow-error" role="alert" ?hidden=${!setup.error}>${setup.error}</p>
    <div class="row">
      <button type="submit" id="cx-odoo-save" class="primary" ?disabled=${setup.busy !== null}>
        ${setup.busy === 'save' ? 'بنحفظ ونجيب الفواتير…' : 'حفظ وابدأ المزامنة'}
      </button>
      <button type="button" id="cx-odoo-cancel" @click=${() => enter('systems')}>إلغاء</button>
      <button
        type="button"
        id="cx-odoo-disconnect"
        class="quiet flow-end"
        ?hidden=${!setup.live}
        @click=${() => setup.disconnect()}
      >افصل الربط</button>
    </div>
  </form>`;

  // fill() leaves the user field empty even when a name is saved, and shows that name as the
  // placeholder. Leaving the field empty keeps it, since the payload omits an empty user while a
  // connection stands. Both action buttons are disabled during either step, so a test and a save
  // can't overlap from here.
  const server = (): TemplateResult => html`<fieldset>
    <legend>بيانات السيرفر</legend>
    ${text('url', 'cx-odoo-url', 'رابط Odoo', { type: 'url', placeholder: 'https://company.odoo.com' })}
    ${text('db', 'cx-odoo-db', 'قاعدة البيانات', { placeholder: 'example_prod' })}
    ${text('user', 'cx-odoo-user', 'اسم المستخدم (الإيميل)', {
      placeholder: asText(setup.live?.user) || 'accountant@company.com',
    })}
    ${secret('key', 'cx-odoo-key', 'مفتاح API', {
      eye: { id: 'cx-odoo-eye', label: 'إظهار المفتاح اللي كتبته' },
      note: { id: 'cx-odoo-key-hint', text: keyHint(setup) },
    })}
    <div class="row flow-wide">
      <button type="button" id="cx-odoo-test" ?disabled=${setup.busy !== null} @click=${keepingFocus(() => setup.test())}>
        ${icon('plug')}<span id="cx-odoo-test-label"
          >${setup.busy === 'test' ? 'بنختبر الاتصال…' : 'اختبر الاتصال'}</span
        >
      </button>
      <p id="cx-odoo-result" class="flow-result" role="status" data-tone=${setup.result?.tone ?? 'muted'}>
        ${setup.result?.text}
      </p>
    </div>
  </fieldset>`;

  // The company number counts only while the choice is "id". With "7" entered the payload sends 7;
  // back on the main company it sends 0, though the hidden field still holds "7". Text that is no
  // number, or a negative one, also gives 0. The box for posted invoices is fixed and bound to no
  // form value: it only informs.
  const choices = (): TemplateResult => html`<fieldset>
    <legend>إيه اللي يوصل الطابور</legend>
    ${text('since', 'cx-odoo-since', 'نجيب الفواتير من تاريخ', firstDayOptions('cx-odoo-since', setup.isLocal))}
    ${choice('company', 'cx-odoo-company', 'الشركة في Odoo', [
      ['', 'الشركة الرئيسية'],
      ['id', 'شركة تانية (برقمها)…'],
    ])}
    <div ?hidden=${setup.form.company !== 'id'}>
      ${text('companyId', 'cx-odoo-company-id', 'رقم الشركة', {
        type: 'number',
        placeholder: 'رقم الشركة في Odoo',
      })}
    </div>
    <div class="flow-wide">
      <label class="tick"
        ><input id="cx-odoo-posted" type="checkbox" checked disabled />الفواتير المعتمدة (Posted) بس</label
      >
      ${tick('credit', 'cx-odoo-credit', 'ومعاها الإشعارات الدائنة والمدينة')}
      ${tick('refcode', 'cx-odoo-refcode', 'أكواد الأصناف من «المرجع الداخلي» في Odoo')}
      <p class="note">بنسحب الفواتير الجديدة كل 5 دقايق.</p>
    </div>
  </fieldset>`;

  // install() only remembers the region; the first drawing comes from open().
  return {
    install(given) {
      region = given;
    },
    // Each opening starts from the saved settings, so unsaved input, a typed key included, is
    // dropped.
    open: () => setup.fill(),
  };
}
