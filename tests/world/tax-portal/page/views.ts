import { html, nothing, type TemplateResult } from 'lit-html';
import type { PortalDocument } from '../documents';
import { change, go, portal, toSign } from './state';

const amount = new Intl.NumberFormat('en-US', { minimumFractionDigits: 2 });
export const money = (value: number) => html`<bdi>${amount.format(value)}</bdi>`;
const date = (iso: string) =>
  html`<bdi>${new Date(iso).toLocaleString('en-GB', { timeZone: 'Africa/Cairo', dateStyle: 'short', timeStyle: 'short' })}</bdi>`;

const emblem = html`<svg class="emblem" viewBox="0 0 40 40" aria-hidden="true">
  <rect width="40" height="40" rx="10" fill="#e7c884" />
  <path d="M12 9h11l6 6v16H12z" fill="none" stroke="#17402f" stroke-width="2.4" stroke-linejoin="round" />
  <path d="m16 22 3.5 3.5L25.5 19" fill="none" stroke="#17402f" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round" />
</svg>`;
const pen = html`<svg viewBox="0 0 20 20" aria-hidden="true">
  <path d="M3 16.5c3-1 4-5 6-5s.5 4 3 4 3-2 5-2M11 8l5-5 2 2-5 5-2.5.5z" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" />
</svg>`;

const link = (address: string, label: unknown, current = false) => html`<a
  href=${address}
  aria-current=${current ? 'page' : nothing}
  @click=${(event: Event) => {
    event.preventDefault();
    go(address);
  }}
  >${label}</a
>`;

export function plainView(title: unknown, content: unknown): TemplateResult {
  const views = { '/': 'المستندات', '/documents': 'المُدخلة', '/codeusages': 'أكواد الأصناف' };
  const current = location.pathname in views ? location.pathname : '/';
  return html`
    <header>
      ${emblem}
      <strong>بوابة الفاتورة الإلكترونية</strong>
      <nav>${Object.entries(views).map(([address, label]) => link(address, label, address === current))}</nav>
      <span class="taxpayer">شركة الدلتا للتجارة والتوريدات <small>رقم التسجيل <bdi>123-456-789</bdi></small></span>
      <button id="logout" @click=${() => location.assign('/portal-data/logout')}>تسجيل الخروج</button>
    </header>
    <main>
      <h1>${title}</h1>
      ${content}
    </main>
  `;
}

export function listView(): TemplateResult {
  const { documents } = portal;
  const showSigned = location.hash === '#signed';
  const waiting = documents.filter(({ status }) => status === 'waiting');
  const shown = showSigned ? documents.filter(({ status }) => status === 'signed') : documents;
  const tab = (hash: string, label: string, count: number, current: boolean) =>
    html`<a href=${hash} aria-current=${current ? 'true' : nothing}>${label} <small>${count}</small></a>`;
  return plainView(
    'المستندات المرسلة',
    html`
      <div class="tabs">
        ${tab('#all', 'الكل', documents.length, !showSigned)}
        ${tab('#signed', 'موقّعة', documents.length - waiting.length, showSigned)}
      </div>
      <section class="card">
        ${signBar()}
        <table>
          <thead>
            <tr>
              <th>${chooseAll(waiting)}</th>
              <th>رقم المستند</th>
              <th>المشتري</th>
              <th>تاريخ الإصدار</th>
              <th class="number">الصافي</th>
              <th class="number">ضريبة القيمة المضافة</th>
              <th class="number">الإجمالي (ج.م)</th>
              <th>الحالة</th>
            </tr>
          </thead>
          <tbody>${shown.map(row)}</tbody>
        </table>
        ${shown.length ? nothing : html`<p class="empty">لا توجد مستندات موقّعة بعد.</p>`}
      </section>
    `,
  );
}

function chooseAll(waiting: readonly PortalDocument[]): TemplateResult {
  const all = waiting.length > 0 && waiting.every(({ id }) => portal.chosen.has(id));
  return html`<input
    type="checkbox"
    id="choose-all"
    aria-label="اختيار كل المستندات المنتظرة"
    .checked=${all}
    .disabled=${waiting.length === 0}
    @change=${() => change({ chosen: new Set(all ? [] : waiting.map(({ id }) => id)) })}
  />`;
}

function row(one: PortalDocument): TemplateResult {
  return html`<tr data-document=${one.id} data-status=${one.status}>
    <td>
      <input
        type="checkbox"
        aria-label=${`اختيار ${one.id}`}
        .checked=${one.status === 'waiting' && portal.chosen.has(one.id)}
        .disabled=${one.status === 'signed'}
        @change=${() => choose(one.id)}
      />
    </td>
    <td>${link(`/documents/${one.id}`, html`<bdi>${one.id}</bdi>`)}</td>
    <td>${one.buyer.name} <small><bdi>${one.buyer.taxId}</bdi></small></td>
    <td>${date(one.issuedAt)}</td>
    <td class="number">${money(one.net)}</td>
    <td class="number">${money(one.tax)}</td>
    <td class="number total">${money(one.total)}</td>
    <td>${status(one)}</td>
  </tr>`;
}

function choose(id: string): void {
  const chosen = new Set(portal.chosen);
  if (!chosen.delete(id)) chosen.add(id);
  change({ chosen });
}

const status = (one: PortalDocument) =>
  html`<span class="status">${one.status === 'signed' ? 'موقّع ✓' : 'بانتظار التوقيع'}</span>`;

/** The button's own handler: a signing program takes the list from the page, and the page waits. */
function awaitSignatures(): void {
  change({ pressed: toSign().map(({ id }) => id), notice: 'في انتظار التوقيع من الجهاز…' });
}

function signBar(): TemplateResult {
  const chosen = toSign();
  const total = chosen.reduce((sum, one) => sum + one.total, 0);
  return html`<div class="sign-bar">
    <p role="status">${portal.notice}</p>
    <span>${chosen.length ? html`${chosen.length} للتوقيع · ${money(total)} ج.م` : 'اختر مستندات لتوقيعها'}</span>
    <button id="ITIDA-OPEN-CERT-STORE-BTN" class="primary" .disabled=${!chosen.length} @click=${awaitSignatures}>
      ${pen}<span>توقيع</span>
    </button>
  </div>`;
}

export function documentView(one: PortalDocument): TemplateResult {
  return plainView(
    html`فاتورة <bdi>${one.id}</bdi>`,
    html`
      <p class="back">${link('/', 'العودة إلى المستندات')}</p>
      <section class="card" data-document=${one.id} data-status=${one.status}>
        ${signBar()}
        <dl>
          <dt>البائع</dt><dd>شركة الدلتا للتجارة والتوريدات <small><bdi>123456789</bdi></small></dd>
          <dt>المشتري</dt><dd>${one.buyer.name} <small><bdi>${one.buyer.taxId}</bdi></small></dd>
          <dt>تاريخ الإصدار</dt><dd>${date(one.issuedAt)}</dd>
          <dt>الحالة</dt><dd>${status(one)}</dd>
        </dl>
        <table>
          <thead>
            <tr><th>الصنف</th><th class="number">الكمية</th><th class="number">سعر الوحدة</th><th class="number">القيمة</th></tr>
          </thead>
          <tbody>
            ${one.lines.map(
              (line) => html`<tr>
                <td>${line.description}</td>
                <td class="number">${line.quantity}</td>
                <td class="number">${money(line.unitPrice)}</td>
                <td class="number">${money(line.quantity * line.unitPrice)}</td>
              </tr>`,
            )}
            <tr><td colspan="3">ضريبة القيمة المضافة <bdi>14%</bdi></td><td class="number">${money(one.tax)}</td></tr>
            <tr class="total"><td colspan="3">الإجمالي (ج.م)</td><td class="number">${money(one.total)}</td></tr>
          </tbody>
        </table>
      </section>
    `,
  );
}

export function loginView(): TemplateResult {
  return html`<main class="login">
    <form
      class="card"
      @submit=${(event: Event) => {
        event.preventDefault();
        location.assign('/portal-data/login');
      }}
    >
      ${emblem}
      <h1>بوابة الفاتورة الإلكترونية</h1>
      <label>البريد الإلكتروني <input type="email" name="email" dir="ltr" autocomplete="off" /></label>
      <label>كلمة المرور <input type="password" name="password" dir="ltr" autocomplete="off" /></label>
      <button class="primary" id="login">تسجيل الدخول</button>
    </form>
  </main>`;
}
