/*
 * Asks the portal about a single document through an open tab and boils the loosely shaped answer
 * down to what the verdict code needs. One path reads the raw document and condenses its failed
 * validation steps into a text and a signature flag; the other reads the details page for the
 * document's state. Failed calls come back as values, not as exceptions.
 */
import { docField, type PortalDocInfo, portalDocInfo } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { Likeness } from '../../submissions/records';
import { likenessOf } from '../portal/likeness';

/** Why the portal found a document invalid. */
export interface InvalidReasons {
  text: string;
  /** The signature itself was refused. */
  signature: boolean;
  /** The portal answered, even if it named no reason. */
  answered: boolean;
}

const SIGNATURE_FAULT = '4043';

/** Never rejects. */
export async function invalidReasons(tabId: number, uuid: string): Promise<InvalidReasons> {
  const answer = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.documentRaw, { uuid }));
  // Any other status is treated as an empty document: no text, no signature fault. `answered` lets
  // the caller tell that from an answer without reasons, and try again.
  const answered = answer.status === 200;
  return { ...failedSteps(answered ? answer.body : {}), answered };
}

/** What a document's validation found wrong, as the portal tells it. */
export function failedSteps(document: unknown): Omit<InvalidReasons, 'answered'> {
  const { validationSteps } = fieldsOf(fieldsOf(document).validationResults);
  const failed = listOf(validationSteps)
    .map(fieldsOf)
    .filter(({ status }) => asText(status).toLowerCase() === 'invalid');
  return { text: failed.map(reasonOf).join(' ; '), signature: failed.some(isSignatureStep) };
}

const nameOf = (step: Fields) => docField(step, ['name', 'step']);
const innerErrors = (step: Fields) => listOf(fieldsOf(step.error).innerError).map(fieldsOf);

/**
 * A step named "Tax" with the inner errors "A" and "B" becomes "Tax: A | B". Without inner errors
 * the step's own error is used, and failing that "Tax: Invalid".
 */
function reasonOf(step: Fields): string {
  const inner = innerErrors(step).map((error) => docField(error, ['error', 'errorCode']));
  const told = inner.filter(Boolean).join(' | ') || asText(fieldsOf(step.error).error) || 'Invalid';
  return `${nameOf(step)}: ${told}`;
}

/**
 * Either sign is enough, the step's name or an inner code. Callers may then mark the signing
 * version as broken.
 */
function isSignatureStep(step: Fields): boolean {
  const codes = innerErrors(step).map(({ errorCode }) => asText(errorCode));
  return /signature/i.test(nameOf(step)) || codes.includes(SIGNATURE_FAULT);
}

/** The document as its own page tells it, which knows a verdict earlier than the portal's list. Never rejects. */
export async function readPortalDocDetailsInfo(
  tabId: number,
  uuid: string,
  internalId: string,
): Promise<(PortalDocInfo & { likeness: Likeness }) | undefined> {
  if (!uuid) return undefined;
  const answer = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.documentDetails, { uuid }));
  if (answer.status !== 200 || !isFields(answer.body)) return undefined;
  const info = portalDocInfo(answer.body);
  const status = info.status || asText(fieldsOf(answer.body.validationResults).status);
  // Without a state there is no verdict to draw, so the document counts as not found.
  if (!status) return undefined;
  // Spread after `info`, so these win: the caller's numbers fill gaps, and the reason is left
  // blank for `invalidReasons` to supply.
  const known = { internalId: info.internalId || internalId, uuid: info.uuid || uuid, status, reason: '' };
  return { ...info, ...known, likeness: likenessOf(answer.body) };
}
