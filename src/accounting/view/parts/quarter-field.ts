import { choicesOf } from '../../../shared/choice';
import type { TemplateResult } from '../../../shared/view/render';
import { selectInput } from '../../../shared/view/typed-field';
import { quarterLabel } from '../../../tax-engine/periods';
import { quarterChoices, yearChoices } from '../../period/choices';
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
  const choices = choicesOf([...quarters].map((key) => [key, quarterLabel(key)]));
  return selectInput(id, choices, chosen, (key) => work.choosePeriod(`${unit}:${key}`), label);
}
