import type { LineSpec } from '../../documents/line';
import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import type { PulledSource } from '../../queue/item';
import type { Failure } from '../../shared/messages';
import type { Fields } from '../../shared/records';
import type { ConnectionRow } from '../connections/records';
import type { PulledItem } from './pulled-item';

/** All that this device must know of a kind of system to connect and read it. */
export interface ConnectedSystem {
  /** How its invoices call it. */
  source: PulledSource;
  /** The code of a reading that broke off. */
  pollFailure: string;
  /** Settings that decide which invoices are asked for: another choice reads all anew. */
  choices: readonly string[];
  /** Which keys the owner still has to give; empty when the system can be asked with these. */
  missingKeys(credentials: ConnectorCredentials): string;
  /** What is stored of its settings, from what the owner gave and, for the rest, the `former` ones. */
  summaryOf(given: Fields, former: Fields, credentials: ConnectorCredentials): Fields;
  /** What tells it from others at the same host. Connections are known by it: another answer reads them anew. */
  placeOf(address: URL, summary: Fields): string;
  /** Asks it for a little. May reject. */
  probe(access: SystemAccess): Promise<Probe>;
  /** Reads what is new and hands it on as it comes. May reject. */
  pull(row: ConnectionRow, credentials: ConnectorCredentials, queue: Destination): Promise<Pulled | Failure>;
}

export interface SystemAccess {
  url: string;
  summary: Fields;
  credentials: ConnectorCredentials;
}

/** What a test found out about the system, beside that it answers. */
export type Probe = { ok: true; info: Fields; learned?: Fields } | Failure;

/** How far a connection was read. */
export interface Pulled {
  ok: true;
  cursor: string | null;
  cursor_page?: number;
  /** Settings that the system itself told. */
  learned?: Fields;
}

/** Where the invoices go. */
export interface Destination {
  take(items: PulledItem[]): Promise<void>;
  /** The ids of the invoices that wait here or were approved, also those of other systems; notes only if wanted. */
  atStake(withNotes?: boolean): readonly string[];
  /**
   * The ids of those to be read again, whenever they were changed: what changed while they were on their way, and
   * they were refused since; what was cancelled on the portal since its last reading; and what a problem holds, once
   * their owner asks for a reading himself or a new version of this program reads them for the first time.
   */
  outdated(): readonly string[];
  /** Those for which the system has answered, and whatever it still has of them was taken. */
  noteRead(ids: readonly string[]): Promise<void>;
  /** Those that the system has taken back. */
  withdraw(ids: readonly string[]): Promise<void>;
  /** Those that stand there, once all that had changed was taken. */
  restore(ids: readonly string[]): Promise<void>;
  /** Null when it never came. */
  invoiced(item: PulledItem): Promise<Invoiced | null>;
}

/** What became of a sale that was handed on. */
export interface Invoiced {
  /** For how much it was invoiced; 0 while it wasn't. */
  pounds: number;
  /** As its owner may have changed them. */
  lines: readonly LineSpec[];
}
