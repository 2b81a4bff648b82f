/*
 * Reads and writes a company's own settings record and its connector rules, and seals the settings
 * for the account server. Every settings write goes through one merge of defaults, stored record
 * and given fields, and is then read back for the caller. Sending starts from the stored record,
 * so it has to follow the write. The rules are a separate record, keyed by source name, and
 * nothing here sends them.
 */
import type { Company } from '../company/company';
import { changeOwnRecord, ownRecord } from '../company/own-records';
import { DEFAULT_LOCAL_SETTINGS, KEY_LOCAL_SETTINGS, type LocalSettings } from '../company/settings-record';
import { type ConnectorRule, KEY_CONNECTOR_RULES } from '../queue/records';
import { quietly } from '../shared/quietly';
import { type Fields, isFields } from '../shared/records';
import { asText, cut } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { withCompanyKey } from './company-key/company-key';
import { SETTINGS_AD } from './crypto/labels';
import { sealedCopy, sendCopies } from './server-copies';

export async function localSettings(company: Company): Promise<LocalSettings> {
  return { ...DEFAULT_LOCAL_SETTINGS, ...(await ownRecord(KEY_LOCAL_SETTINGS, company)) };
}

async function connectorRules(company: Company): Promise<Record<string, ConnectorRule>> {
  return (await ownRecord(KEY_CONNECTOR_RULES, company)) ?? {};
}

/** Changes the given fields, and keeps an encrypted copy at the account server when there is one. */
export async function saveLocalSettings(company: Company, fields: Fields): Promise<LocalSettings> {
  const settings = await storeLocalSettings(company, fields);
  // Not awaited: the caller gets the stored settings without waiting for the server.
  quietly(() => sendSettings(company));
  return settings;
}

/** Changes the given fields on this device alone. */
export async function storeLocalSettings(company: Company, fields: Fields): Promise<LocalSettings> {
  // The merge is shallow and the last spread wins: a given `pos` replaces the stored one whole,
  // while fields that are not given stay.
  await changeOwnRecord(
    KEY_LOCAL_SETTINGS,
    (stored) => ({ ...DEFAULT_LOCAL_SETTINGS, ...stored, ...fields }),
    company,
  );
  return localSettings(company);
}

/** Brings the account server's copy up to date where it isn't. */
export async function sendSettings(company: Company): Promise<void> {
  // Reads the bare record, not `localSettings`, so a device that has stored nothing sends no
  // defaults as if they were chosen.
  const settings = await ownRecord(KEY_LOCAL_SETTINGS, company);
  if (!settings) return;
  const state = JSON.stringify(settings);
  // The session is handed out with the copy because `sendCopies` needs it after the callback has
  // ended.
  const { session, copy } = await withCompanyKey(company, async (session, epoch) => {
    const entry = { coll: 'receipt_settings', name: company.id, state, ad: SETTINGS_AD };
    return { session, copy: await sealedCopy(session, epoch, entry, settings) };
  });
  await sendCopies(company, session, [copy]);
}

function posOf({ branch_code, device_serial, activity_code }: Fields): LocalSettings['pos'] {
  return {
    branch_code: cut(asText(branch_code).trim(), 30),
    device_serial: cut(asText(device_serial).trim(), 64),
    activity_code: digitsOf(activity_code).slice(0, 10),
  };
}

/**
 * Replaces the source's rule whole: a field left out goes back to its default and doesn't keep its
 * former value. Auto-approval takes exactly `true`; the text 'true' or a 1 leaves it off.
 */
async function saveRule(company: Company, source: string, given: Fields): Promise<void> {
  const kind = given.doc_kind;
  const rule: ConnectorRule = {
    doc_kind: kind === 'receipt' || kind === 'auto' ? kind : 'invoice',
    tax_type: asText(given.tax_type) || 'T1',
    tax_subtype: asText(given.tax_subtype) || 'V009',
    auto_approve: given.auto_approve === true,
  };
  // One source has one key however it is typed: ' Shop ' and 'shop' both become 'shop'.
  const name = source.toLowerCase().trim();
  await changeOwnRecord(KEY_CONNECTOR_RULES, (rules) => ({ ...rules, [name]: rule }), company);
}

/** Both at once, as the settings tab sends them; whichever is left out stays. */
export async function savePosAndRule(
  company: Company,
  { pos, source, rule }: Fields,
  save: typeof saveLocalSettings,
): Promise<void> {
  // The two writes run in turn, so if `save` rejects, the rule is not written.
  if (isFields(pos)) await save(company, { pos: posOf(pos) });
  if (asText(source).trim() && isFields(rule)) await saveRule(company, asText(source), rule);
}

export async function posAndRules(company: Company) {
  return {
    ok: true as const,
    settings: { pos: {}, ...(await localSettings(company)) },
    rules: await connectorRules(company),
  };
}
