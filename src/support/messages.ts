import type { Failure } from '../shared/messages';
import type { RequestContent, SupportPicture } from './request/form';
import type { ShortThread, SupportList, SupportThreadDetail } from './thread/thread';

/** What the owner asks of the maker's support desk. */

export interface SupportFailure extends Failure {
  status?: number;
  /** Nothing came back, so nobody knows whether it arrived. */
  network?: boolean;
  /** Details of a refusal: the largest picture, the seconds to wait, the thread that is in the way. */
  max_bytes?: number;
  retry_after?: number;
  state?: string;
  thread?: ShortThread;
}

/** A new request, with what the form listed beside the owner's words. */
export interface FeedbackPayload extends RequestContent {
  system: { page: string; os: string; chrome: string };
  /** Stands for this content: the server counts a repetition once. */
  idempotency_key: string;
}

export interface SentRequest {
  ok: true;
  ref: string;
  type: string;
  hasImage: boolean;
  /** The request arrived, its picture did not. */
  imageFailed: boolean;
  /** Where the site shows the request. */
  followUrl: string;
  thread?: ShortThread;
}

export interface SentReply {
  ok: true;
  messageId: string;
  thread: ShortThread | null;
  hasImage: boolean;
  imageFailed: boolean;
  /** The server had this reply already. */
  replayed?: true;
}

declare module '../shared/messages' {
  interface Messages {
    'feedback-send': { request: { feedback: FeedbackPayload }; reply: SentRequest | SupportFailure };
    'support-list': {
      /** With `peek` nobody is looking at the list, so its answers stay untold. */
      request: { peek?: boolean };
      reply: ({ ok: true } & SupportList) | SupportFailure;
    };
    /** Marks the thread as read. */
    'support-get': { request: { id: string }; reply: ({ ok: true } & SupportThreadDetail) | SupportFailure };
    'support-reply': {
      request: {
        id: string;
        body: string;
        image?: Pick<SupportPicture, 'b64' | 'mime'>;
        idempotency_key: string;
      };
      reply: SentReply | SupportFailure;
    };
    'support-file': { request: { id: string }; reply: ({ ok: true } & SupportPicture) | SupportFailure };
  }
}
