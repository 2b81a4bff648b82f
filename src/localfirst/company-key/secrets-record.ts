import { belongsTo, type Company } from '../../company/company';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { storedRecord } from '../../shared/storage';
import { utf8 } from '../crypto/ciphers';
import { CONNECTOR_SECRET_AD } from '../crypto/labels';
import type { CompanySession } from '../crypto/session';

/** The encrypted credentials of one connected system. */
export interface ConnectorSecret {
  company_id?: string;
  /** Of the company's key at the time of writing. */
  epoch: number;
  b64: string;
}

/** By the connector's kind; a further company's have its id behind the kind. */
export const KEY_CONNECT_SECRETS = 'quorvalen_connect_secrets';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CONNECT_SECRETS]: Record<string, ConnectorSecret>;
  }
}

/** Bound to the kind: moved to another one it does not open. */
export async function sealSecret(session: CompanySession, kind: string, plain: string): Promise<string> {
  return toBase64(await session.sealConn(utf8(plain), utf8(CONNECTOR_SECRET_AD + kind)));
}

export async function openSecret(session: CompanySession, kind: string, b64: string): Promise<string> {
  const blob = fromBase64(b64) ?? new Uint8Array();
  return new TextDecoder().decode(await session.openConn(blob, utf8(CONNECTOR_SECRET_AD + kind)));
}

/**
 * The record with a company's credentials encrypted anew, to be stored together with the new key. One
 * that no longer opened stays as it is.
 */
export async function secretsUnder(
  keys: { from: CompanySession; to: CompanySession; epoch: number },
  company: Company,
): Promise<{ [KEY_CONNECT_SECRETS]?: Record<string, ConnectorSecret> }> {
  const secrets = await storedRecord(KEY_CONNECT_SECRETS);
  return secrets ? { [KEY_CONNECT_SECRETS]: await resealed(secrets, keys, company) } : {};
}

/** The same for credentials that are not stored here yet. */
export async function resealed(
  secrets: Readonly<Record<string, ConnectorSecret>>,
  { from, to, epoch }: { from: CompanySession; to: CompanySession; epoch: number },
  company: Company,
): Promise<Record<string, ConnectorSecret>> {
  const entries = Object.entries(secrets).map(async ([name, secret]): Promise<[string, ConnectorSecret]> => {
    if (!belongsTo(secret, company)) return [name, secret];
    const [kind = name, holder] = name.split('@');
    const ownName = holder ? `${kind}@${company.id}` : name;
    try {
      const b64 = await sealSecret(to, kind, await openSecret(from, kind, secret.b64));
      return [ownName, { company_id: company.id, epoch, b64 }];
    } catch {
      return [name, secret];
    }
  });
  return Object.fromEntries(await Promise.all(entries));
}
