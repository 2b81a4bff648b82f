import type { Company } from '../../company/company';
import {
  type ConnectorCredentials,
  NO_CREDENTIALS,
  openConnSecret,
} from '../../localfirst/connector-secrets';
import type { ConnectionRow } from './records';

/** The stored credentials, but only for the server that they were saved for: another one must not see them. */
export async function storedCredentials(
  company: Company,
  kind: string,
  url: string,
  saved: ConnectionRow | undefined,
): Promise<ConnectorCredentials> {
  const stored = await openConnSecret(company, kind);
  const origin = originOf(url);
  // What an older version stored tells the server by its connection alone.
  const isForServer = origin !== '' && origin === (stored.origin || originOf(saved?.url));
  return isForServer ? stored : { ...NO_CREDENTIALS, origin };
}

export function originOf(url = ''): string {
  return URL.parse(url)?.origin ?? '';
}
