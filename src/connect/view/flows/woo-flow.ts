import { enter } from '../../../app/view/router';
import { type Fields, fieldsOf, isFields } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { icon } from '../../../shared/view/icon';
import { html, show, type TemplateResult } from '../../../shared/view/render';
import { errorText } from '../../error-texts';
import { formatNum } from '../../times';
import { call, isCustomerLocal } from '../call';
import { loadList } from '../connections';
import { formControls } from '../form-controls';
import type { Panel } from '../panel';
import { requestStorePermission } from './host-access';
import { disconnectConn, findConn, liveSummary, showStateOf, startSync } from './saved-connection';
import { WooAuthorisation } from './woo-authorisation';
import { consentPicture, stepCard } from './woo-steps';
import './flows.css';
import './woo-flow.css';

const EMPTY = { url: '', key: '', secret: '', since: '', status: 'completed', sku: true };
type Step = 1 | 2 | 3;

/** Three steps connect a shop: its address, the owner's consent there, and what of it reaches the queue. */
export function createWooFlow(): Panel {
  let region: HTMLElement | null = null;
  let conn: Fields | null = null;
  let isLocal = false;
  let renews = false;
  let form = { ...EMPTY };
  let step: Step = 1;
  let doneUpTo = 0;
  let isBusy = false;
  let isWaiting = false;
  let found = '';
  const errors: Record<Step, string> = { 1: '', 2: '', 3: '' };

  const paint = () => {
    if (region) show(region, template());
  };
  const tell = (at: Step) => (text: string) => {
    errors[at] = text;
    paint();
  };
  const goTo = (next: Step, done: number) => {
    step = next;
    doneUpTo = done;
    isBusy = false;
    paint();
    region?.querySelector(`#cx-woo-${next}`)?.scrollIntoView({ block: 'nearest' });
  };

  const authorisation = new WooAuthorisation({
    fault: tell(2),
    ended(text) {
      isWaiting = false;
      tell(2)(text);
    },
    connected(answer) {
      connected(answer);
      void loadList(true);
    },
  });

  function fill(): void {
    conn = findConn('woocommerce');
    const { store_url, since, status, sku_codes } = fieldsOf(liveSummary(conn));
    form = {
      ...EMPTY,
      // Keys that the owner typed before he left the flow are still his.
      key: form.key,
      secret: form.secret,
      url: asText(store_url),
      since: asText(since),
      status: status === 'processing' ? 'processing' : 'completed',
      sku: sku_codes !== false,
    };
    authorisation.stop();
    authorisation.url = '';
    isWaiting = false;
    found = '';
    Object.assign(errors, { 1: '', 2: '', 3: '' });
    showStateOf('woocommerce', conn);
    if (conn?.status === 'connected' && !renews) goTo(3, 2);
    else goTo(1, 0);
  }

  async function next(): Promise<void> {
    // The browser's question must come first in the click.
    const allowed = isLocal ? requestStorePermission(form.url, tell(1)) : true;
    errors[1] = '';
    if (!(await allowed)) return;
    isBusy = true;
    paint();
    const [storeUrl, key, secret] = [form.url, form.key, form.secret].map((text) => text.trim()) as [
      string,
      string,
      string,
    ];
    const payload = {
      kind: 'woocommerce',
      store_url: storeUrl,
      ...(key && secret && { consumer_key: key, consumer_secret: secret, local_only: true }),
      ...(form.since && { since: form.since }),
      ...(renews && { reauthorize: true }),
    };
    const tested = isLocal ? await call('test', payload) : null;
    const reply = tested && !tested.ok ? tested : await call('connect', payload);
    isBusy = false;
    if (!reply.ok) return tell(1)(errorText(reply));
    const answer = fieldsOf(reply.body);
    const authorizeUrl = asText(answer.authorize_url);
    if (answer.step === 'connected') connected(answer);
    else if (answer.step === 'authorize' && /^https:\/\//i.test(authorizeUrl)) {
      authorisation.offer(authorizeUrl, answer.expires_in, storeUrl);
      goTo(2, 1);
    } else tell(1)('السيرفر رد برد مش متوقع. جرّب تاني.');
  }

  function openShop(): void {
    authorisation.openPage();
    isWaiting = true;
    tell(2)('');
  }

  function connected({ connection, info }: Fields): void {
    conn = isFields(connection) ? connection : null;
    const { orders_since_start } = fieldsOf(info);
    found =
      typeof orders_since_start === 'number'
        ? `لقينا ${formatNum(orders_since_start)} طلب من تاريخ البداية.`
        : '';
    form.since ||= asText(fieldsOf(conn?.summary).since);
    form.key = form.secret = '';
    isWaiting = renews = false;
    errors[2] = '';
    showStateOf('woocommerce', conn);
    goTo(3, 2);
  }

  async function save(): Promise<void> {
    errors[3] = '';
    isBusy = true;
    paint();
    const reply = await call('connect', {
      kind: 'woocommerce',
      store_url: form.url.trim(),
      status: form.status,
      sku_codes: form.sku,
      ...(form.since && { since: form.since }),
    });
    if (reply.ok) await startSync(reply.body);
    else errors[3] = errorText(reply);
    isBusy = false;
    paint();
  }

  const { text, secret, choice, tick } = formControls(
    () => form,
    () => undefined,
    paint,
  );
  const error = (id: string, at: Step) =>
    html`<p id=${id} class="flow-error" role="alert" ?hidden=${!errors[at]}>${errors[at]}</p>`;

  const address = () => html`${text('url', 'cx-woo-url', 'رابط المتجر', {
    type: 'url',
    placeholder: 'https://shop.example.com',
    note: { id: 'cx-woo-url-hint', text: 'نفس اللينك اللي العملاء بيفتحوا بيه المتجر، ولازم يبدأ بـ https' },
  })}
    <div class="woo-keys" ?hidden=${!isLocal}>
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
        <button
          type="button"
          id="cx-perm-grant"
          @click=${async () => {
            const granted = await requestStorePermission(form.url, tell(1));
            if (granted) tell(1)('');
          }}
        >السماح بالاتصال بالمتجر</button>
      </div>
    </div>
    ${error('cx-woo-error', 1)}
    <button type="button" id="cx-woo-next" class="primary" ?disabled=${step !== 1 || isBusy} @click=${next}>
      ${isBusy && step === 1 ? 'بنتأكد من المتجر…' : isLocal ? 'حفظ المفاتيح والمتابعة' : 'متابعة'}
    </button>`;

  const consent = () => html`${consentPicture(URL.parse(form.url.trim())?.host || form.url)}
    <p id="cx-woo-wait" role="status" class="woo-wait" ?hidden=${!isWaiting}>مستنيين موافقتك في صفحة المتجر…</p>
    ${error('cx-woo-error2', 2)}
    <button
      type="button"
      id="cx-woo-open"
      class="primary"
      ?disabled=${step !== 2 || !authorisation.url}
      @click=${openShop}
    >افتح صفحة التفويض</button>`;

  const choices =
    () => html`<p id="cx-woo-found" class="woo-found" ?hidden=${!found}>${icon('check')}${found}</p>
    ${text('since', 'cx-woo-since', 'اجيب الفواتير من تاريخ', { type: 'date' })}
    ${choice('status', 'cx-woo-status', 'الطلب يتحول فاتورة لما حالته تبقى', [
      ['completed', 'مكتمل (Completed)'],
      ['processing', 'قيد التنفيذ (Processing)'],
    ])}
    ${tick('sku', 'cx-woo-sku', 'أكواد الأصناف بتيجي من الـ SKU')} ${error('cx-woo-error3', 3)}
    <div class="row">
      <button type="button" id="cx-woo-save" class="primary" ?disabled=${step !== 3 || isBusy} @click=${save}>
        ${isBusy && step === 3 ? 'بنحفظ ونجيب الفواتير…' : 'ابدأ المزامنة'}
      </button>
      <button type="button" id="cx-woo-back" @click=${() => enter('systems')}>رجوع لربط الأنظمة</button>
      <button
        type="button"
        id="cx-woo-disconnect"
        class="quiet flow-end"
        ?hidden=${!liveSummary(conn)}
        @click=${() => disconnectConn(conn, tell(3))}
      >افصل المتجر</button>
    </div>`;

  function template(): TemplateResult {
    const card = (n: Step, title: string, hint: string, body: () => TemplateResult) =>
      stepCard({ n, title, hint, body: body(), isDone: n < step || n <= doneUpTo, isCurrent: n === step });
    return html`<div class="woo-steps">
        ${card(1, 'عنوان المتجر', 'اكتب رابط متجرك على WooCommerce.', address)}
        ${card(2, 'التفويض من متجرك', 'هنفتحلك صفحة WooCommerce في متجرك، توافق منها مرة واحدة.', consent)}
        ${card(3, 'متجرك اتربط', 'متجرك متصل دلوقتي. فاضل تختار إيه اللي يوصل الطابور.', choices)}
      </div>
      <p class="note">الشاشات التلاتة بالترتيب: الخطوة 1 بتفتح 2، والموافقة في متجرك بترجعك على 3.</p>`;
  }

  return {
    install(given) {
      region = given;
    },
    async open(renew = false) {
      renews = renew;
      isLocal = await isCustomerLocal();
      fill();
    },
    leave() {
      authorisation.stop();
      isWaiting = false;
    },
  };
}
