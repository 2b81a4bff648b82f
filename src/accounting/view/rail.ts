import { unreadAlerts } from '../../core-taxation/position/alert-state';
import { positionToday } from '../../core-taxation/view/position-of';
import { icon } from '../../shared/view/icon';
import { ltr } from '../../shared/view/ltr';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { typed } from '../../shared/view/typed-field';
import { NO_NUMBER } from '../companies';
import type { CompanyEntry } from '../records';
import type { TabId } from '../tabs';
import { companyOption, nameOf } from './company-name';
import { syncLine } from './sync/sync-line';
import { hasTab, openTab, shownTab } from './tab-route';
import { openCompany, workspace } from './workspace';
import './rail.css';

const GROUPS: Record<string, Partial<Record<TabId, string>>> = {
  'نظرة عامة': { overview: 'لوحة المحاسب' },
  'الدفاتر والعمليات': {
    ledger: 'دفتر الفواتير',
    expenses: 'المصروفات والأصول',
    books: 'العملاء وميزان المراجعة',
    payroll: 'المرتبات والتأمينات',
  },
  'الإقرارات والتصدير': {
    vat10: 'نموذج 10',
    wht41: 'نموذج 41',
    annual: 'الإقرار السنوي (106/101)',
    sap: 'ساب: الالتزامات والتنبيهات',
  },
  الإدارة: { settings: 'إعدادات المحاسبة', cpa: 'مكتب المحاسبة (الشركات)' },
};

/** The company, how fresh its books are, and their tabs. */
export function rail(isOpen: boolean, close: () => void): TemplateResult {
  const closeByEscape = (event: KeyboardEvent) => {
    if (event.key === 'Escape') close();
  };
  return html`<div class="acc-rail" @keydown=${closeByEscape}>
    <aside id="acc-sidebar" class=${isOpen ? 'is-open' : nothing} aria-label="قائمة النظام المحاسبي">
      ${companySwitch()}${syncLine()}
      <nav id="acc-tabs" role="tablist" aria-orientation="vertical" aria-label="أقسام المحاسبة" @keydown=${moveByArrows}>
        ${Object.entries(GROUPS).map(([group, tabs]) => groupOf(group, tabs, close))}
      </nav>
    </aside>
    ${isOpen ? html`<div class="acc-shade" @click=${close}></div>` : nothing}
  </div>`;
}

/** The list lies unseen over the company's name. */
function companySwitch(): TemplateResult {
  const { books, opening } = workspace;
  const companies = books?.companies ?? [];
  const rin = opening || (books?.company.rin ?? '');
  const shown: CompanyEntry = companies.find((company) => company.rin === rin) ?? { rin, name: '', kind: '' };
  return html`<div class="acc-company">
    <div id="acc-sb-co-name" dir="auto">${nameOf(shown)}</div>
    <div id="acc-sb-co-rin">${rin && rin !== NO_NUMBER ? html`ر.ض ${ltr(rin)}` : 'اربط أو أضف فواتير يدوياً'}</div>
    ${icon('chevron')}
    <select
      id="acc-company-select"
      aria-label="اختر الشركة"
      @change=${typed(openCompany)}
    >${companies.map((company) => companyOption(company, company.rin === rin))}</select>
  </div>`;
}

function groupOf(group: string, tabs: Partial<Record<TabId, string>>, close: () => void) {
  const shown = (Object.keys(tabs) as TabId[]).filter(hasTab);
  if (!shown.length) return nothing;
  return html`<div class="acc-group" role="presentation"><span>${group}</span>
    ${shown.map((tab) => {
      const isChosen = tab === shownTab();
      return html`<button
        type="button"
        role="tab"
        id="acc-tab-${tab}"
        class="acc-sb-item ${isChosen ? 'on' : ''}"
        aria-selected=${isChosen}
        tabindex=${isChosen ? 0 : -1}
        @click=${() => {
          close();
          openTab(tab);
        }}
      >${tabs[tab]}${besideName(tab)}</button>`;
    })}
  </div>`;
}

function besideName(tab: TabId) {
  const documents = workspace.books?.outline.documents;
  if (tab === 'ledger' && documents !== undefined)
    return html`<bdi id="acc-sb-ledger-cnt">${documents}</bdi>`;
  if (tab === 'sap') return waitingCount();
  return tab === 'vat10' ? html`<small>شيتي ساب</small>` : nothing;
}

/** Returns that are due and alerts that were not read. */
function waitingCount() {
  const records = workspace.books?.records;
  const position = records && positionToday(records);
  if (!position) return nothing;
  const { summary, alerts } = position;
  const count = summary.openObligations + unreadAlerts(alerts, records.sapAlertState).length;
  return count > 0 ? html`<span id="acc-sb-sap-cnt">${pill(String(count), 'bad')}</span>` : nothing;
}

/** The tabs are one stop of the keyboard: arrows move between them, Enter opens. */
function moveByArrows(event: KeyboardEvent): void {
  const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };
  const step = steps[event.key];
  if (!step) return;
  event.preventDefault();
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role="tab"]')];
  const at = tabs.indexOf(document.activeElement as HTMLElement);
  tabs.at((at + step) % tabs.length)?.focus();
}
