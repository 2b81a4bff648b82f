import { fieldsOf, textOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { type ImageType, isImageType, pictureName } from '../capture/picture-file';
import { clean, length, redact } from './text';

export const TYPES = ['request', 'problem', 'suggestion'] as const;
export type RequestType = (typeof TYPES)[number];
export const TYPE_WORD: Record<RequestType, string> = {
  request: 'طلب',
  problem: 'مشكلة',
  suggestion: 'اقتراح',
};

export const LIMITS = { titleMin: 3, titleMax: 80, detailsMin: 10, detailsMax: 2000 } as const;
export const REPLY = { min: 2, max: 2000 } as const;

/** A picture inside a message. */
export interface SupportPicture {
  b64: string;
  mime: ImageType;
  name: string;
}

/** A request as the account server takes it: cleaned, without secrets. */
export interface RequestContent {
  type: RequestType;
  title: string;
  details: string;
  image: SupportPicture | null;
}

type LengthFault = 'short' | 'long';

export interface FormErrors {
  type?: 'bad';
  title?: LengthFault;
  details?: LengthFault;
}

export function isRequestType(value: unknown): value is RequestType {
  return (TYPES as readonly unknown[]).includes(value);
}

/** A request as it was typed, or as a message brought it. */
interface Written {
  type?: unknown;
  title?: unknown;
  details?: unknown;
}

export function validate({ type, title, details }: Written): { ok: boolean; errors: FormErrors } {
  const titleFault = lengthFault(sentLine(title), LIMITS.titleMin, LIMITS.titleMax);
  const detailsFault = lengthFault(sentText(details), LIMITS.detailsMin, LIMITS.detailsMax);
  const errors: FormErrors = {
    ...(!isRequestType(type) && { type: 'bad' }),
    ...(titleFault && { title: titleFault }),
    ...(detailsFault && { details: detailsFault }),
  };
  return { ok: Object.keys(errors).length === 0, errors };
}

export function validateReply(body: unknown): { ok: boolean; error: LengthFault | '' } {
  const error = lengthFault(sentText(body), REPLY.min, REPLY.max);
  return { ok: !error, error };
}

function lengthFault(text: string, min: number, max: number): LengthFault | '' {
  const count = length(text);
  if (count < min) return 'short';
  return count > max ? 'long' : '';
}

/** A text as it travels; masking comes last, so that a token broken by invisible characters is found. */
const sentLine = (typed: unknown) => redact(clean(typed));
export const sentText = (typed: unknown) => redact(clean(typed, true));

/** `validate` judges the type. */
export function buildPayload({ type, title, details }: Written, image: unknown): RequestContent {
  return {
    type: type as RequestType,
    title: sentLine(title),
    details: sentText(details),
    image: pictureOf(image),
  };
}

/** Null for what is no picture that may be sent. */
export function pictureOf(given: unknown): SupportPicture | null {
  const { b64, mime } = fieldsOf(given);
  return textOf(b64) && isImageType(mime) ? { b64: asText(b64), mime, name: pictureName(mime) } : null;
}
