import { live } from 'lit-html/directives/live.js';
import { html, type TemplateResult } from '../../shared/view/render';
import { NO_NUMBER } from '../companies';
import type { CompanyEntry } from '../records';

export const nameOf = ({ name }: CompanyEntry): string => name || 'الشركة الحالية';

/** As a choice of a list. */
export function companyOption(company: CompanyEntry, isChosen: boolean): TemplateResult {
  const text = company.rin === NO_NUMBER ? nameOf(company) : `${nameOf(company)} · ${company.rin}`;
  return html`<option value=${company.rin} .selected=${live(isChosen)}>${text}</option>`;
}
