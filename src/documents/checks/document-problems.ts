import { fieldsOf, isFields, listOf } from '../../shared/records';
import type { ProblemCode } from '../problem-codes';
import { HEADER_RULES, HEADER_WARNINGS, headerOf } from './header-rules';
import { EXPORT_LINE_RULES, LINE_RULES, TAX_RULES } from './line-rules';
import { brokenRules } from './rule';

/** The tax authority's rules that a document breaks: each code once, in the order found. */
export function documentProblems(document: unknown): ProblemCode[] {
  if (!isFields(document)) return ['NOT_AN_ETA_DOCUMENT'];
  const header = headerOf(document);
  const codes = brokenRules(HEADER_RULES, header);
  for (const line of listOf(document.invoiceLines).map(fieldsOf)) {
    codes.push(...brokenRules(header.isExport ? EXPORT_LINE_RULES : LINE_RULES, line));
    for (const tax of listOf(line.taxableItems)) codes.push(...brokenRules(TAX_RULES, fieldsOf(tax)));
  }
  return [...new Set(codes)];
}

/** What is worth a warning but does not keep the document back. */
export function documentWarnings(document: unknown): string[] {
  return isFields(document) ? brokenRules(HEADER_WARNINGS, headerOf(document)) : [];
}
