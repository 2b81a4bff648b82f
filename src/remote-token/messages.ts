import type { FirewallRefusal } from './envelope/firewall';
import type { Outcome, RtAuditEntry, RtPair, RtPendingApproval, RtPolicy } from './records';

export interface RtStatus {
  ok: true;
  /** Of this device. */
  fingerprint: string;
  policy: RtPolicy;
  pairs: ListedPair[];
  /** Why `pairs` is empty though there may be some. */
  unlisted?: string;
  /** The pair whose token signs for this device. */
  clientPair: RtPair | null;
  pendingApprovals: readonly RtPendingApproval[];
  auditLog: readonly RtAuditEntry[];
}

/** With the other device's fingerprint; empty while nobody has come. */
export type ListedPair = RtPair & { fingerprint: string };

export interface SandboxResult {
  ok: boolean;
  durationMs: number;
  digestHex: string;
  /** Of the request's envelope, in characters. */
  cipherBytes: number;
  hostFingerprint: string;
  clientFingerprint: string;
  tamperBlocked: true;
}

/** What the relay said; only `ok` and what is named here is read. */
type Relayed = { ok?: unknown; error?: unknown };

/** What the operations of `local-remote-token` take. */
export interface RtFields {
  status: object;
  policy_set: { mode: string; dailyCap: number };
  pair_create: { host_label: string; tax_rin?: string };
  pair_join: { pair_code: string; client_label: string };
  pair_revoke: { pair_id: string };
  host_poll: object;
  host_decide: { req_id: string; approve: boolean };
  sandbox_test: object;
}

/** What they answer, unless they fail. */
export interface RtReplies {
  status: RtStatus;
  policy_set: { ok: true; policy: RtPolicy };
  pair_create: Relayed & { pair_code?: unknown };
  pair_join: Relayed;
  pair_revoke: Relayed;
  /** `refused`: a request came and was not taken. */
  host_poll: { ok: true; pending: RtPendingApproval[]; refused?: FirewallRefusal };
  host_decide: { ok: true; outcome: Outcome; relay: Relayed };
  sandbox_test: SandboxResult;
}

export type RtOperation = keyof RtFields;

type AnyField = { [K in RtOperation]: keyof RtFields[K] }[RtOperation];

declare module '../shared/messages' {
  interface Messages {
    'local-remote-token': {
      request: { op: RtOperation } & { [F in AnyField]?: unknown };
      reply: RtReplies[RtOperation] | Failure;
    };
  }
}
