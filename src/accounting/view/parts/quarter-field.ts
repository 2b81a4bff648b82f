import { live } from 'lit-html/directives/live.js';
import { html, type TemplateResult } from '../../../shared/view/render';
import { quarterChoices, yearChoices } from '../../period/choices';
import { quarterLabel } from '../../period/selector';
import type { Work } from '../work';

interface QuarterField {
  id: string;
  label: string;
  /** As `choosePeriod` knows the return. */
  unit: 'vatq' | 'whtq';
  chosen: string;
}

/** The quarter of a return; the other tabs then show it, too. */
export function quarterField(work: Work, { id, label, unit, chosen }: QuarterField): TemplateResult {
  const { outline, records } = work.books;
  const quarters = new Set([...quarterChoices(yearChoices(outline, records.sapSnapshot)), chosen]);
  return html`<select
    id=${id}
    aria-label=${label}
    @change=${({ currentTarget }: Event) => work.choosePeriod(`${unit}:${(currentTarget as HTMLSelectElement).value}`)}
  >${[...quarters].map((key) => html`<option value=${key} .selected=${live(key === chosen)}>${quarterLabel(key)}</option>`)}</select>`;
}
