import type { FieldsOf, MessageType, ReplyOf } from '../../shared/messages';
import { send } from '../../shared/view/send';
import type { SupportFailure } from '../messages';

type SupportMessageType = Extract<MessageType, `support-${string}` | 'feedback-send'>;

/** Asks the worker for a support operation; an answer that never came is a failure, too. */
export async function ask<T extends SupportMessageType>(
  type: T,
  ...fields: FieldsOf<T>
): Promise<ReplyOf<T> | SupportFailure> {
  return (await send(type, ...fields)) ?? { ok: false, error: 'INTERNAL' };
}
