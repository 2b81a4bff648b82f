import { type Company, nameFor } from '../company/company';
import { fieldsOf, textOf } from '../shared/records';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { withCompanyKey } from './company-key/company-key';
import { KEY_CONNECT_SECRETS, openSecret, sealSecret } from './company-key/secrets-record';

/** The credentials of a connected system; empty texts for those that it doesn't use. */
export interface ConnectorCredentials {
  apiKey: string;
  consumerKey: string;
  consumerSecret: string;
  token: string;
  /** Of the server that they were saved for; empty in what an older version stored. */
  origin: string;
}

export const NO_CREDENTIALS: ConnectorCredentials = {
  apiKey: '',
  consumerKey: '',
  consumerSecret: '',
  token: '',
  origin: '',
};

/** Stores the credentials of a connector's kind, encrypted. */
export function sealConnSecret(company: Company, kind: string, plain: ConnectorCredentials): Promise<void> {
  return withCompanyKey(company, async (session, epoch) => {
    const secrets = (await storedRecord(KEY_CONNECT_SECRETS)) ?? {};
    const b64 = await sealSecret(session, kind, JSON.stringify(plain));
    const secret = { company_id: company.id, epoch, b64 };
    await storageSet(localArea(), {
      [KEY_CONNECT_SECRETS]: { ...secrets, [nameFor(secrets, kind, company)]: secret },
    });
  });
}

/** All empty when none are stored, or when they do not open. */
export async function openConnSecret(company: Company, kind: string): Promise<ConnectorCredentials> {
  const stored = await withCompanyKey(company, async (session) => {
    const secrets = (await storedRecord(KEY_CONNECT_SECRETS)) ?? {};
    const secret = secrets[nameFor(secrets, kind, company)];
    return secret ? fieldsOf(JSON.parse(await openSecret(session, kind, secret.b64))) : {};
  }).catch(() => ({}));
  const { apiKey, consumerKey, consumerSecret, token, origin } = fieldsOf(stored);
  return {
    apiKey: textOf(apiKey),
    consumerKey: textOf(consumerKey),
    consumerSecret: textOf(consumerSecret),
    token: textOf(token),
    origin: textOf(origin),
  };
}
