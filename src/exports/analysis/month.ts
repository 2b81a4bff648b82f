/** Whether a month was fetched whole, and its workbook. Published (`exports.ts`); the books make theirs without it. */
import { asText } from '../../shared/text';
import { utcDate } from '../../tax-engine/periods';
import type { ExporterDocument } from '../document/exporter-document';
import { isValidDocumentStatus } from '../document/status';
import { type AnalysisWorkbook, buildWorkbook } from './analysis-workbook';

/** What was fetched of a month's documents from the tax portal, and how. */
export interface MonthBundle {
  /** The month's first and last day, YYYY-MM-DD. */
  monthStart: string;
  monthEnd: string;
  sent?: boolean;
  received?: boolean;
  usedSubmissionDate?: boolean;
  unfilteredFirstPage?: boolean;
  filteredDocs?: readonly ExporterDocument[];
  firstPageExtras?: readonly ExporterDocument[];
  excludedDocs?: readonly ExporterDocument[];
  ownRin?: string;
}

type MonthIssue = 'direction' | 'submissionDate' | 'unfiltered' | 'cairo';

export interface MonthAssessment {
  complete: boolean;
  issues: MonthIssue[];
  docs: ExporterDocument[];
  excludedDocs: ExporterDocument[];
  cancelledDocs: ExporterDocument[];
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Whether a time lies in the month by Cairo's clock, in winter or summer, with a day to spare on both ends. */
export function inCairoWindow(timestamp: string, monthStart: string, monthEnd: string): boolean {
  const time = Date.parse(timestamp);
  if (Number.isNaN(time)) return false;
  const dateAt = (moment: number) => utcDate(new Date(moment));
  const [from, to] = [dateAt(Date.parse(monthStart) - DAY), dateAt(Date.parse(monthEnd) + DAY)];
  return [2, 3].map((hours) => dateAt(time + hours * HOUR)).some((date) => date >= from && date <= to);
}

/** Whether the bundle can hold all documents of its month, and those of them that count. */
export function assessMonth(bundle: MonthBundle): MonthAssessment {
  const issues: MonthIssue[] = [];
  if (!bundle.sent || !bundle.received) issues.push('direction');
  if (!bundle.usedSubmissionDate) issues.push('submissionDate');
  if (!bundle.unfilteredFirstPage) issues.push('unfiltered');

  const extras = bundle.unfilteredFirstPage ? bundle.firstPageExtras : [];
  const docs: ExporterDocument[] = [];
  const excludedDocs = [...(bundle.excludedDocs ?? [])];
  for (const doc of [...(bundle.filteredDocs ?? []), ...(extras ?? [])])
    if (!inCairoWindow(asText(doc.dateTimeIssued), bundle.monthStart, bundle.monthEnd)) issues.push('cairo');
    else (isValidDocumentStatus(doc) ? docs : excludedDocs).push(doc);
  return { complete: issues.length === 0, issues, docs, excludedDocs, cancelledDocs: excludedDocs };
}

/** Assesses a month, writes its analysis and opens the VAT return's form beside it. */
export function runMonth<Tabs, Opened>(
  bundle: MonthBundle,
  form: { openForm: (tabs: Tabs) => Opened },
  tabs: Tabs,
  ownRin = bundle.ownRin ?? '',
): { month: MonthAssessment; book: AnalysisWorkbook; opened: Opened } {
  const month = assessMonth(bundle);
  return { month, book: buildWorkbook(month.docs, ownRin), opened: form.openForm(tabs) };
}
