import type { Company } from '../../company/company';
import { linkedCompany } from '../../company/linked-company';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { ownPageMessages } from '../../core/message-table';
import { sealConnSecret } from '../../localfirst/connector-secrets';
import { type Fields, fieldsOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { asText } from '../../shared/text';
import { CONNECTED_SYSTEMS } from './connected-systems';
import { connectList } from './list';
import { connectPollNow } from './poll';
import { probe } from './probe';
import { changeRows } from './rows';
import { type ConnectionSettings, resolveSettings, rowOf } from './settings';
import './messages';

/** What the Connect screens ask of this device for an account that keeps its invoices here. */
export const connectionMessages = ownPageMessages({
  'local-connect-list': async () => ({ ok: true, body: await connectList(await storedRecord(KEY_ACCOUNT)) }),
  'local-connect-test': async ({ params }) => {
    const company = await linkedCompany();
    const settings = await resolveSettings(fieldsOf(params), company);
    if (!settings.ok) return settings;
    const found = await probe(settings);
    if (!found.ok) return { ...found, body: { ok: false, error: found.error } };
    const summary = { ...settings.summary, ...found.learned };
    return connected({ ...settings, summary }, company, found.info);
  },
  'local-connect-save': async ({ params }) => {
    const company = await linkedCompany();
    const settings = await resolveSettings(fieldsOf(params), company);
    if (!settings.ok) return settings;
    const missing = CONNECTED_SYSTEMS[settings.kind].missingKeys(settings.credentials);
    if (missing) return { ok: false, error: missing };
    await sealConnSecret(company, settings.kind, settings.credentials);
    const answer = connected(settings, company, {});
    const { connection } = answer.body;
    await changeRows(company, (rows) => {
      const place = rows.findIndex(({ kind }) => kind === settings.kind);
      return place < 0 ? [...rows, connection] : rows.with(place, connection);
    });
    return answer;
  },
  'local-connect-disconnect': async ({ params }) => {
    const id = asText(fieldsOf(params).id);
    await changeRows(await linkedCompany(), (rows) => rows.filter((row) => row.id !== id));
    return { ok: true, body: { ok: true } };
  },
  'local-connect-sync': async () => {
    const result = await connectPollNow();
    return { ok: result.ok, body: result };
  },
});

function connected(settings: ConnectionSettings, company: Company, info: Fields) {
  const connection = rowOf(settings, company);
  return {
    ok: true as const,
    body: { ok: true as const, step: 'connected' as const, connection, info: { ...info, local_only: true } },
  };
}
