import { live } from 'lit-html/directives/live.js';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { choosePeriod, chooseRange } from '../period/periods';
import { periodSelector } from '../period/selector';
import type { TabId } from '../tabs';
import { openComposer } from './composer/composer';
import { withKeys, withMarkedKeys } from './parts/keys';
import { syncMenu } from './sync/popover';
import { shownTab } from './tab-route';
import type { Work } from './work';
import { keepPeriods, workspace } from './workspace';

const TITLES: Record<TabId, string> = {
  overview: 'لوحة المحاسب',
  ledger: 'دفتر الفواتير',
  vat10: 'نموذج 10 وشيتا ساب (24 عموداً)',
  wht41: 'نموذج 41 (خصم تحت حساب الضريبة)',
  expenses: 'المصروفات والأصول والإهلاك',
  books: 'العملاء وميزان المراجعة',
  payroll: 'المرتبات والتأمينات',
  annual: 'الإقرار السنوي (106/101)',
  sap: 'ساب: الالتزامات والتنبيهات',
  settings: 'إعدادات المحاسبة',
  cpa: 'مكتب المحاسبة (الشركات)',
};

/** What the page shows, and for when; in sight however far the reader has gone. */
export function head(work: Work | null, isMenuOpen: boolean, toggleMenu: () => void): TemplateResult {
  const { books, periods } = workspace;
  const tab = shownTab();
  const selector = books && periods && periodSelector(tab, periods, books);
  return html`<header class="acc-head">
    <button type="button" id="acc-mobile-menu-btn" aria-expanded=${isMenuOpen} aria-controls="acc-sidebar" @click=${toggleMenu}>☰ الأقسام</button>
    <div class="acc-title">
      <h2 id="acc-title">${TITLES[tab]}</h2>
      ${selector?.count ? html`<span id="acc-period-count-pill">${withKeys(selector.count)}</span>` : nothing}
    </div>
    ${selector?.options.length ? periodControl(selector) : nothing}
    ${syncMenu()}
    <button type="button" id="acc-open-manual-top-btn" ?disabled=${!work} @click=${() => work && openComposer(work)}>+ فاتورة يدوية</button>
  </header>`;
}

function periodControl({ options, chosen }: ReturnType<typeof periodSelector>): TemplateResult {
  const { range } = workspace.periods!;
  const months = (end: 'fromYm' | 'toYm', id: string, label: string) => html`<input
    type="month"
    id=${id}
    aria-label=${label}
    .value=${range[end]}
    @change=${({ currentTarget }: Event) => {
      const typed = { ...range, [end]: (currentTarget as HTMLInputElement).value };
      keepPeriods(chooseRange(workspace.periods!, typed, workspace.books!.outline));
    }}
  />`;
  const choose = ({ currentTarget }: Event) => {
    const { value } = currentTarget as HTMLSelectElement;
    keepPeriods(choosePeriod(workspace.periods!, value, workspace.books!.outline));
  };
  return html`<div class="acc-period-ctrl" role="group" aria-label="الفترة المالية المعروضة">
    <select id="acc-period-select" aria-label="الفترة المالية" @change=${choose}>
      ${options.map(({ value, text }) => html`<option value=${value} .selected=${live(value === chosen)}>${withMarkedKeys(text)}</option>`)}
    </select>
    ${
      chosen === 'custom'
        ? html`<span id="acc-custom-range">${months('fromYm', 'acc-period-from', 'من شهر')} ← ${months('toYm', 'acc-period-to', 'إلى شهر')}</span>`
        : nothing
    }
  </div>`;
}
