import type { IncomingHttpHeaders } from 'node:http';

/** A request that reached the world, as tests read it. */
export interface WorldRequest {
  host: string;
  method: string;
  path: string;
  query: Record<string, string | undefined>;
  headers: IncomingHttpHeaders;
  /** The body as it came, as text, and as JSON (null when it is none). */
  bytes: Buffer;
  text: string;
  json: unknown;
  at: number;
}

export interface Answer {
  status?: number;
  headers?: Record<string, string>;
  /** A text or bytes go out as they are, anything else as JSON. */
  body?: unknown;
}

/** One outside system. The world hands it every request to its hosts. */
export interface System {
  hosts: readonly string[];
  /** Undefined: no such page. */
  answer(request: WorldRequest): Answer | undefined | Promise<Answer | undefined>;
}

export function html(body: string, status = 200): Answer {
  return { status, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body };
}

export function redirect(location: string): Answer {
  return { status: 302, headers: { Location: location }, body: '' };
}

export const hostOf = (origin: string): string => new URL(origin).host;
