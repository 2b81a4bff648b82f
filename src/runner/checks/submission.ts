import { docField } from '../../portal/calls/answers';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { cut } from '../../shared/text';

const ERROR_MAX = 800;

/** What the portal made of a submitted batch. */
export interface SubmissionAnswer {
  /** The portal's id of the whole. */
  submission: string;
  accepted: { internalId: string; uuid: string; longId: string }[];
  rejected: { internalId: string; error: string }[];
}

/** Null for an answer of a shape that the system doesn't know. */
export function parseSubmission(body: unknown): SubmissionAnswer | null {
  const { result, data } = fieldsOf(body);
  const answer = [body, result, data].find(holdsLists);
  if (!answer) return null;
  const numberOf = (fields: Fields) => docField(fields, ['internalId', 'internalID']);
  return {
    submission: docField(answer, ['submissionId', 'submissionUUID', 'submissionUuid']),
    accepted: listOf(answer.acceptedDocuments)
      .map(fieldsOf)
      .map((document) => ({
        internalId: numberOf(document),
        uuid: docField(document, ['uuid']),
        longId: docField(document, ['longId']),
      })),
    rejected: listOf(answer.rejectedDocuments)
      .map(fieldsOf)
      .map((document) => ({ internalId: numberOf(document), error: errorText(document.error) })),
  };
}

function holdsLists(value: unknown): value is Fields {
  return (
    isFields(value) && (Array.isArray(value.acceptedDocuments) || Array.isArray(value.rejectedDocuments))
  );
}

function errorText(error: unknown): string {
  const text = typeof error === 'string' ? error : JSON.stringify(error ?? '');
  return text === '""' ? '' : cut(text, ERROR_MAX);
}
