import { toBase64 } from '../shared/bytes';
import type { Incoming, ReplyOf } from '../shared/messages';
import { type Fields, fieldsOf, isFields, numberOf, textOf } from '../shared/records';
import { ACCOUNT_PAGES, ACCOUNT_SERVER } from '../shared/settings';
import { isImageType, pictureName } from './capture/picture-file';
import type { SupportFailure } from './messages';
import { isId } from './records';
import { buildFormData, buildReplyForm } from './request/bodies';
import { buildPayload, pictureOf, validate, validateReply } from './request/form';
import { parseList, parseThread, shortThread } from './thread/thread';

/** An answer of the account server; `body` is null when it is not JSON. */
interface Reply {
  status: number;
  body: unknown;
  file?: { mime: string; bytes: Uint8Array };
}

interface Question {
  /** Makes it a post. */
  form?: FormData;
  /** By it the server knows a repetition; empty for none. */
  key?: string;
  /** A success is a file. */
  file?: boolean;
}

/**
 * Asks the account server in the name of the linked account. What may not be asked, or got no answer,
 * comes back as a failure.
 */
export type SupportSender = (path: string, question?: Question) => Promise<Reply | SupportFailure>;

const SUPPORT = 'support.php';

export async function feedbackSend(
  sender: SupportSender,
  given: unknown,
  version: string,
): Promise<ReplyOf<'feedback-send'>> {
  const feedback = fieldsOf(given);
  const content = buildPayload(feedback, feedback.image);
  if (!validate(content).ok) return failure('INVALID');
  const isPictureLost = isFields(feedback.image) && !content.image;
  const form = isPictureLost ? null : buildFormData(content, version, feedback.system);
  if (!form) return failure('BAD_IMAGE_TYPE');
  const answer = successOf(await sender('feedback.php', { form, key: keyOf(feedback) }));
  if ('ok' in answer) return answer;
  const { status, body } = answer;
  const { ref, type, has_image } = fieldsOf(body.ticket);
  const thread = shortThread(body.thread);
  const reference = textOf(ref) || thread?.ref;
  if (!reference) return { ok: false, status, error: `HTTP_${status}` };
  const followUrl = textOf(body.follow_url);
  return {
    ok: true,
    ref: reference,
    type: textOf(type) || content.type,
    hasImage: has_image === true,
    imageFailed: body.image_failed === true,
    // A link to anywhere else is never passed on.
    followUrl: followUrl.startsWith(`${ACCOUNT_SERVER.origin}/`) ? followUrl : ACCOUNT_PAGES.support,
    ...(thread && { thread }),
  };
}

export async function supportList(sender: SupportSender): Promise<ReplyOf<'support-list'>> {
  const answer = successOf(await sender(`${SUPPORT}?op=list`));
  if ('ok' in answer) return answer;
  const list = parseList(answer.body);
  return list ? { ok: true, ...list } : { ok: false, status: answer.status, error: 'BAD_ANSWER' };
}

export async function supportGet(sender: SupportSender, id: unknown): Promise<ReplyOf<'support-get'>> {
  if (!isId(id)) return failure('INVALID');
  const answer = successOf(await sender(`${SUPPORT}?op=get&id=${id}`));
  if ('ok' in answer) return answer;
  const thread = parseThread(answer.body);
  return thread ? { ok: true, ...thread } : { ok: false, status: answer.status, error: 'BAD_ANSWER' };
}

export async function supportReply(
  sender: SupportSender,
  message: Incoming<'support-reply'>,
): Promise<ReplyOf<'support-reply'>> {
  const { id, body: typed, image } = message;
  if (!isId(id) || !validateReply(typed).ok) return failure('INVALID');
  const picture = pictureOf(image);
  const form = isFields(image) && !picture ? null : buildReplyForm(id, typed, picture);
  if (!form) return failure('BAD_IMAGE_TYPE');
  const answer = successOf(await sender(SUPPORT, { form, key: keyOf(message) }));
  if ('ok' in answer) return answer;
  const { message_id, thread, has_image, image_failed, replayed } = answer.body;
  return {
    ok: true,
    messageId: textOf(message_id),
    thread: shortThread(thread),
    hasImage: has_image === true,
    imageFailed: image_failed === true,
    ...(replayed === true && { replayed }),
  };
}

/** A picture of a thread: pages cannot ask for it themselves, since only the sender has the token. */
export async function supportFile(sender: SupportSender, id: unknown): Promise<ReplyOf<'support-file'>> {
  if (!isId(id)) return failure('INVALID');
  const answer = await sender(`${SUPPORT}?op=file&id=${id}`, { file: true });
  if ('ok' in answer) return answer;
  if (!answer.file) return refusalOf(answer);
  const { mime, bytes } = answer.file;
  if (!isImageType(mime)) return failure('BAD_IMAGE_TYPE');
  return { ok: true, mime, name: pictureName(mime), b64: toBase64(bytes) };
}

function failure(error: string): SupportFailure {
  return { ok: false, error };
}

/** A key that the server would not take is left out. */
function keyOf({ idempotency_key }: Fields): string {
  const key = textOf(idempotency_key);
  return /^[\w.-]{8,64}$/.test(key) ? key : '';
}

/** What a success says, else the failure: only failures carry `ok` here. */
function successOf(reply: Reply | SupportFailure): { status: number; body: Fields } | SupportFailure {
  if ('ok' in reply) return reply;
  const { status } = reply;
  const body = fieldsOf(reply.body);
  return status >= 200 && status <= 299 && body.ok === true ? { status, body } : refusalOf(reply);
}

function refusalOf({ status, body }: Reply): SupportFailure {
  const { error, max_bytes, retry_after, state, thread } = fieldsOf(body);
  const inTheWay = shortThread(thread);
  return {
    ok: false,
    status,
    error: textOf(error) || `HTTP_${status}`,
    ...(numberOf(max_bytes) !== null && { max_bytes: numberOf(max_bytes)! }),
    ...(numberOf(retry_after) !== null && { retry_after: numberOf(retry_after)! }),
    ...(typeof state === 'string' && { state }),
    ...(inTheWay && { thread: inTheWay }),
  };
}
