import { enter } from '../../../app/view/router';
import { type Fields, fieldsOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { icon } from '../../../shared/view/icon';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import { errorText } from '../../error-texts';
import type { ConnectReply } from '../../messages';
import { formatNum } from '../../times';
import { call, isCustomerLocal } from '../call';
import { loadList } from '../connections';
import { formControls } from '../form-controls';
import type { Panel } from '../panel';
import { requestStorePermission } from './host-access';
import { disconnectConn, findConn, liveSummary, showStateOf, startSync } from './saved-connection';
import './flows.css';

const EMPTY = {
  url: '',
  db: '',
  user: '',
  key: '',
  since: '',
  company: '',
  companyId: '',
  credit: true,
  refcode: true,
};
type Form = typeof EMPTY;

/** One form connects an Odoo server: its address, the key, and what of it reaches the queue. */
export function createOdooFlow(): Panel {
  let region: HTMLElement | null = null;
  let conn: Fields | null = null;
  let isLocal = false;
  let form: Form = { ...EMPTY };
  /** The owner typed into a text field since the form was filled. */
  let isTyped = false;
  let busy: 'test' | 'save' | null = null;
  let result: { text: string; tone: Tone } | null = null;
  let error = '';

  const paint = () => {
    if (region) show(region, template());
  };
  const tell = (text: string) => {
    error = text;
    paint();
  };

  function fill(): void {
    conn = findConn('odoo');
    const summary = liveSummary(conn);
    const { url, db, since, include_credit_notes, codes_from_internal_ref } = fieldsOf(summary);
    const companyId = Number(fieldsOf(conn?.summary).company_id) || 0;
    form = {
      ...EMPTY,
      url: asText(url),
      db: asText(db),
      since: asText(since),
      company: companyId ? 'id' : '',
      companyId: companyId ? String(companyId) : '',
      credit: include_credit_notes !== false,
      refcode: codes_from_internal_ref !== false,
    };
    isTyped = false;
    busy = result = null;
    error = '';
    showStateOf('odoo', conn);
  }

  function payload(): Fields {
    const user = form.user.trim();
    const since = form.since.trim();
    return {
      kind: 'odoo',
      url: form.url.trim(),
      db: form.db.trim(),
      // What is left out stays as it is saved.
      ...((user || !liveSummary(conn)) && { user }),
      ...(form.key && { api_key: form.key }),
      ...(since && { since }),
      company_id: form.company === 'id' ? Math.max(0, Number.parseInt(form.companyId, 10) || 0) : 0,
      include_credit_notes: form.credit,
      codes_from_internal_ref: form.refcode,
    };
  }

  /** The worker reads the server itself for an account that keeps its invoices on the device. */
  const mayReach = async () => !isLocal || (await requestStorePermission(form.url, tell));

  async function test(): Promise<void> {
    const allowed = mayReach();
    error = '';
    if (!(await allowed)) return;
    busy = 'test';
    result = null;
    paint();
    const isUntouched = Boolean(liveSummary(conn)) && !form.key && !isTyped;
    const reply = await (isUntouched ? testSaved() : testForm());
    busy = null;
    if (!reply.ok) {
      result = { text: errorText(reply), tone: 'bad' };
      return paint();
    }
    const info = infoText(fieldsOf(fieldsOf(reply.body).info));
    const saved = isUntouched ? '' : ' وبيانات الدخول اتحفظت';
    result = { text: `الاتصال شغّال${saved}${info && ` · ${info}`}`, tone: 'ok' };
    if (!isUntouched) {
      form.key = '';
      isTyped = false;
      await loadList(true);
      conn = findConn('odoo');
      showStateOf('odoo', conn);
    }
    paint();
  }

  function testSaved(): Promise<ConnectReply> {
    return call('test', { id: conn?.id, ...(isLocal && { kind: 'odoo' }) });
  }

  /** The server tests what it is to save; on the device only what was tested is saved. */
  async function testForm(): Promise<ConnectReply> {
    const tested = isLocal ? await call('test', payload()) : null;
    return tested && !tested.ok ? tested : call('connect', payload());
  }

  async function save(): Promise<void> {
    const allowed = mayReach();
    error = '';
    if (!(await allowed)) return;
    busy = 'save';
    paint();
    const reply = await call('connect', payload());
    if (reply.ok) {
      form.key = '';
      await startSync(reply.body);
    } else error = errorText(reply);
    busy = null;
    paint();
  }

  const { text, secret, choice, tick } = formControls(
    () => form,
    () => {
      isTyped = true;
    },
    paint,
  );

  function template(): TemplateResult {
    const live = liveSummary(conn);
    const isBusy = busy !== null;
    const submit = (event: Event) => {
      event.preventDefault();
      void save();
    };
    return html`<div class="flow-columns">
      ${HELP}
      <form class="card flow-form" novalidate @submit=${submit}>
        <fieldset>
          <legend>بيانات السيرفر</legend>
          ${text('url', 'cx-odoo-url', 'رابط Odoo', { type: 'url', placeholder: 'https://company.odoo.com' })}
          ${text('db', 'cx-odoo-db', 'قاعدة البيانات', { placeholder: 'example_prod' })}
          ${text('user', 'cx-odoo-user', 'اسم المستخدم (الإيميل)', {
            placeholder: asText(live?.user) || 'accountant@company.com',
          })}
          ${secret('key', 'cx-odoo-key', 'مفتاح API', {
            eye: { id: 'cx-odoo-eye', label: 'إظهار المفتاح اللي كتبته' },
            note: { id: 'cx-odoo-key-hint', text: live ? KEY_SAVED : 'المفتاح بيتحفظ مشفّر على جهازك.' },
          })}
          <div class="row flow-wide">
            <button type="button" id="cx-odoo-test" ?disabled=${isBusy} @click=${test}>
              ${icon('plug')}<span id="cx-odoo-test-label">${busy === 'test' ? 'بنختبر الاتصال…' : 'اختبر الاتصال'}</span>
            </button>
            <p id="cx-odoo-result" class="flow-result" role="status" data-tone=${result?.tone ?? 'muted'}>${result?.text}</p>
          </div>
        </fieldset>
        <fieldset>
          <legend>إيه اللي يوصل الطابور</legend>
          ${text('since', 'cx-odoo-since', 'اجيب الفواتير من تاريخ', { type: 'date' })}
          ${choice('company', 'cx-odoo-company', 'الشركة في Odoo', [
            ['', 'الشركة الرئيسية'],
            ['id', 'شركة تانية (برقمها)…'],
          ])}
          <div ?hidden=${form.company !== 'id'}>
            ${text('companyId', 'cx-odoo-company-id', 'رقم الشركة', { type: 'number', placeholder: 'رقم الشركة في Odoo' })}
          </div>
          <div class="flow-wide">
            <label class="tick"
              ><input id="cx-odoo-posted" type="checkbox" checked disabled />الفواتير المعتمدة (Posted) بس</label
            >
            ${tick('credit', 'cx-odoo-credit', 'ومعاها إشعارات الخصم والإضافة')}
            ${tick('refcode', 'cx-odoo-refcode', 'أكواد الأصناف من «المرجع الداخلي» في Odoo')}
            <p class="note">بنسحب الفواتير الجديدة كل 5 دقايق.</p>
          </div>
        </fieldset>
        <p id="cx-odoo-error" class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
        <div class="row">
          <button type="submit" id="cx-odoo-save" class="primary" ?disabled=${isBusy}>
            ${busy === 'save' ? 'بنحفظ ونجيب الفواتير…' : 'حفظ وابدأ المزامنة'}
          </button>
          <button type="button" id="cx-odoo-cancel" @click=${() => enter('systems')}>إلغاء</button>
          <button
            type="button"
            id="cx-odoo-disconnect"
            class="quiet flow-end"
            ?hidden=${!live}
            @click=${() => disconnectConn(conn, tell)}
          >افصل الربط</button>
        </div>
      </form>
    </div>`;
  }

  return {
    install(given) {
      region = given;
    },
    async open() {
      isLocal = await isCustomerLocal();
      fill();
      paint();
    },
  };
}

const KEY_SAVED = 'المفتاح محفوظ مشفّر على جهازك. سيب الخانة فاضية عشان تفضل بيه، أو اكتب مفتاح جديد.';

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

/** What a test found out about the server. */
function infoText({ version, found_last_30_days }: Fields): string {
  return [
    version ? `Odoo ${asText(version)}` : '',
    typeof found_last_30_days === 'number'
      ? `لقينا ${formatNum(found_last_30_days)} فاتورة مبيعات معتمدة في آخر 30 يوم`
      : '',
  ]
    .filter(Boolean)
    .join(' · ');
}
