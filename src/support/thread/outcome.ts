/*
 * Turns a failed support operation into a kind that the screen acts on and a sentence that the
 * owner reads. supportOutcome handles the codes that concern a thread or a reply and hands the
 * others to describeError, which also works alone for other operations. The two sentence builders
 * for pictures have defaults, so they work without a picture too.
 */
import { counted, MINUTES } from '../../shared/arabic-count';
import { formatBytes, IMAGE_MAX_BYTES } from '../capture/picture-file';
import type { SupportFailure } from '../messages';
import { LIMITS, REPLY } from '../request/form';
import { type ShortThread, stateOf, type ThreadState } from './thread';

/** What a refused or failed send means for the screen. */
export type SupportOutcome =
  /** Somebody else acted first: the thread is read again, and nothing is sent again. */
  | { kind: 'turn'; text: string; state: ThreadState }
  /** Another request is open, and only one can be. */
  | { kind: 'open-thread'; text: string; thread: ShortThread | null }
  | { kind: 'field'; text: string; field: 'title' | 'details' | 'reply' }
  | { kind: 'gone' | 'offline' | 'rate' | 'image' | 'auth' | 'server'; text: string };

/** The picture that was sent, as the owner knows it. */
interface SentPicture {
  name: string;
  blob: { size: number };
}

export const OPEN_THREAD = 'عندك طلب مفتوح بالفعل. كمّل عليه بدل ما تفتح واحد جديد.';

/**
 * The operation matters only for the wording when another request is open; the kinds are the same
 * for both.
 */
export function supportOutcome(
  failure: SupportFailure,
  op: 'create' | 'reply',
  picture: SentPicture | null,
): SupportOutcome {
  switch (failure.error) {
    case 'NOT_YOUR_TURN':
      // A state that stateOf does not know falls back to waiting for staff, which is what the
      // refusal itself implies. A known one is kept, so closed stays closed.
      return {
        kind: 'turn',
        text: 'اتبعت رد على الطلب ده قبل كده، ومستنيين رد الدعم. هيوصلك هنا وعلى إيميلك.',
        state: stateOf(failure.state) ?? 'awaiting_staff',
      };
    case 'THREAD_CLOSED':
      return { kind: 'turn', text: 'الدعم قفل الطلب ده.', state: 'closed' };
    case 'OPEN_THREAD': {
      // On create the owner is sent to the open request; on a reply the sentence speaks of another
      // one, since a thread is already on screen.
      const text = op === 'create' ? OPEN_THREAD : 'عندك طلب مفتوح تاني. كمّل عليه الأول.';
      return { kind: 'open-thread', text, thread: failure.thread ?? null };
    }
    case 'NOT_FOUND':
      return { kind: 'gone', text: 'الطلب ده مش موجود.' };
    case 'MESSAGE_TOO_SHORT':
    case 'MESSAGE_TOO_LONG':
      // These two codes are known only here; describeError by itself would call them a server
      // problem.
      return {
        kind: 'field',
        text: `الرد لازم يكون من ${REPLY.min} لـ ${REPLY.max} حرف.`,
        field: 'reply',
      };
    default:
      return describeError(failure, picture);
  }
}

/** The sentence for a failure of any support operation. */
export function describeError(failure: SupportFailure, picture: SentPicture | null = null): SupportOutcome {
  // Tested before the codes, so a network failure reads as offline whatever its error says.
  if (failure.network || failure.error === 'SERVER_UNREACHABLE')
    return {
      kind: 'offline',
      text: 'مقدرناش نوصل للسيرفر. كلامك والصورة لسه هنا، راجع النت ودوس «جرّب تاني».',
    };
  switch (failure.error) {
    case 'RATE_LIMITED': {
      // Rounded up, so that the owner is not told to come back too early: 30 seconds is 1 minute,
      // 61 is 2. A missing or zero retry_after counts as 600 seconds, which gives 10 minutes.
      const minutes = Math.max(1, Math.ceil((failure.retry_after || 600) / 60));
      return {
        kind: 'rate',
        text: `بعتّ طلبات كتير في الساعة دي. جرّب تاني بعد ${counted(minutes, MINUTES)}.`,
      };
    }
    case 'BAD_IMAGE_TYPE':
      // Without a picture the name is undefined, not null, which is what lets the default
      // parameter step in.
      return { kind: 'image', text: notAPicture(picture?.name) };
    case 'IMAGE_TOO_LARGE':
      return { kind: 'image', text: tooLarge(picture?.blob.size, failure.max_bytes) };
    case 'TITLE_TOO_SHORT':
    case 'TITLE_TOO_LONG':
      return {
        kind: 'field',
        text: `العنوان لازم يكون من ${LIMITS.titleMin} لـ ${LIMITS.titleMax} حرف.`,
        field: 'title',
      };
    case 'DETAILS_TOO_SHORT':
    case 'DETAILS_TOO_LONG':
      return {
        kind: 'field',
        text: `التفاصيل لازم تكون من ${LIMITS.detailsMin} لـ ${LIMITS.detailsMax} حرف.`,
        field: 'details',
      };
    case 'NOT_LINKED':
    case 'LINK_REVOKED':
    case 'LINK_UNVERIFIED':
    case 'EXPIRED_SYNC_TOKEN':
    case 'INVALID_BEARER':
      return { kind: 'auth', text: 'الحساب مش مربوط دلوقتي. اربط كورفالين بحسابك وجرّب تاني.' };
    // Codes that have no sentence of their own, such as HTTP_500, end here.
    default:
      return { kind: 'server', text: 'حصلت مشكلة عندنا ومبعتناش طلبك. جرّب تاني بعد شوية.' };
  }
}

export function notAPicture(name = 'الصورة'): string {
  return `الملف «${name}» مش صورة. ارفع PNG أو JPG أو WEBP.`;
}

export function tooLarge(bytes = 0, limit = IMAGE_MAX_BYTES): string {
  // Zero means that the size is not known, so a word for large stands in for the number.
  const size = bytes ? formatBytes(bytes) : 'كبيرة';
  return `الصورة ${size} والحد ${formatBytes(limit)}. صوّر جزء أصغر أو صغّرها وجرّب تاني.`;
}
