/** The answer of every Connect action, whether the account server gave it or this device. */
export interface ConnectReply {
  ok: boolean;
  /** The HTTP status, when a server answered. */
  status?: number;
  /** The failure's code. */
  error?: string;
  /** The server's own words on a failure. */
  message?: string;
  /** What the action asked for, as it came: read it with `shared/records.ts`. */
  body?: unknown;
  /** Nobody answered. */
  network?: true;
}
