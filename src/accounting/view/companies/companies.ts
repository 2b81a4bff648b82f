import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { quietly } from '../../../shared/quietly';
import { changeRecord } from '../../../shared/storage';
import { digitsOf } from '../../../shared/typed-figure';
import { cardHead } from '../../../shared/view/card';
import { field } from '../../../shared/view/field';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing } from '../../../shared/view/render';
import { NOT_STORED } from '../../../shared/view/status-line';
import { NO_NUMBER } from '../../companies';
import { type CompanyEntry, KEY_COMPANIES } from '../../records';
import { nameOf } from '../company-name';
import { item } from '../parts/rows';
import type { CreateTab, Work } from '../work';
import { openCompany } from '../workspace';
import { joinBegunBooks } from './join-begun-books';
import './companies.css';

function companyItem({ books }: Work, company: CompanyEntry) {
  const { rin } = company;
  const isCurrent = rin === books.company.rin;
  const open = html`<button type="button" class="small" @click=${() => openCompany(rin)}>فتح دفاتر الشركة</button>`;
  const join = html`<button type="button" class="small" @click=${() => joinBegunBooks(rin)}>ضم الدفاتر المفتوحة هنا</button>`;
  return item({
    title: html`<span dir="auto">${nameOf(company)}</span>${isCurrent ? ' (النشطة الآن)' : nothing}`,
    note: rin === NO_NUMBER ? 'لسه من غير رقم ضريبي' : html`الرقم الضريبي: ${ltr(rin)}`,
    isCurrent,
    button: isCurrent
      ? nothing
      : html`<div class="row">${books.company.rin === NO_NUMBER ? join : nothing}${open}</div>`,
  });
}

/** The companies of an accountant's office, and the way into each one's books. */
export const companies: CreateTab = (work) => {
  let problem = '';
  async function add(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    const typed = new FormData(form);
    const rin = digitsOf(typed.get('rin'));
    const name = String(typed.get('name')).trim();
    problem = rin.length === 9 ? (name ? '' : 'اكتب اسم الشركة.') : 'الرقم الضريبي للشركة 9 أرقام.';
    if (problem) return work.repaint();
    const entry: CompanyEntry = { rin, name, kind: String(typed.get('kind')) };
    try {
      await changeRecord(KEY_COMPANIES, (stored = []) => withCompany(stored, entry));
    } catch {
      problem = NOT_STORED;
      return work.repaint();
    }
    form.reset();
    quietly(() => pageNeighbours.backup?.scheduleActionGroupBackup('إضافة شركة لمكتب المحاسبة'));
    await openCompany(rin);
  }

  return () => html`<div class="acc-columns">
    <div><section class="card">
      ${cardHead({
        title: 'مساحة مكاتب المحاسبة (إدارة عدة شركات)',
        note: 'كل شركة معزولة بالكامل برقمها الضريبي — بدّل بين العملاء بضغطة واحدة',
      })}
      <div id="acc-cpa-list" class="acc-rows">${work.books.companies.map((company) => companyItem(work, company))}</div>
    </section></div>
    <div><form id="acc-cpa-form" class="card acc-add" @submit=${add}>
      ${field({
        id: 'acc-cpa-rin',
        label: 'الرقم الضريبي للشركة (9 أرقام)',
        control: html`<input id="acc-cpa-rin" name="rin" dir="ltr" inputmode="numeric" placeholder="310123456" />`,
      })}
      ${field({
        id: 'acc-cpa-name',
        label: 'اسم الشركة / العميل',
        control: html`<input id="acc-cpa-name" name="name" placeholder="مثال: شركة النيل للتجارة" />`,
      })}
      ${field({
        id: 'acc-cpa-kind',
        label: 'الكيان',
        control: html`<select id="acc-cpa-kind" name="kind">
          <option value="corp_106">شركة (نموذج 106)</option>
          <option value="natural_101">فردي / مهني (101/105)</option>
        </select>`,
      })}
      ${problem ? html`<p class="note" data-tone="bad" role="alert">${problem}</p>` : nothing}
      <button type="submit" class="primary">إضافة شركة للمكتب</button>
    </form></div>
  </div>`;
};

/** A company that is there already keeps its name and kind. */
function withCompany(list: readonly CompanyEntry[], entry: CompanyEntry): CompanyEntry[] {
  return list.some(({ rin }) => rin === entry.rin) ? [...list] : [...list, entry];
}
