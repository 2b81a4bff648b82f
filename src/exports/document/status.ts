import { isFields, listOf } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import type { ExporterDocument } from './exporter-document';

const VALID = ['valid', '2', 'صحيح', 'صالح'];

/** Whether a document counts, in the words of the portal or of the books; one without a status does. */
export function isValidDocumentStatus(doc: ExporterDocument): boolean {
  if (!isFields(doc)) return false;
  const { validationResults: checks } = doc;
  if (isFields(checks)) {
    if (!['', 'valid'].includes(word(checks.status))) return false;
    if (listOf(checks.validationSteps).some((step) => isFields(step) && word(step.status) === 'invalid'))
      return false;
  }
  const texts = [doc.status, doc.documentStatusEN, doc.documentStatus, doc.documentStatusAR].map(word);
  const status = texts.find(Boolean);
  return status === undefined || VALID.includes(status);
}

function word(value: unknown): string {
  return trimmed(value).toLowerCase();
}
