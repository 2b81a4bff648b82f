import type { Company } from '../company/company';
import { type ConnectorRule, KEY_CONNECTOR_RULES } from '../queue/records';
import { toBase64 } from '../shared/bytes';
import { quietly } from '../shared/quietly';
import { type Fields, isFields } from '../shared/records';
import { changeRecord, storedRecord } from '../shared/storage';
import { asText, cut } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { withCompanyKey } from './company-key/company-key';
import { utf8 } from './crypto/ciphers';
import { SETTINGS_AD } from './crypto/labels';
import { DEFAULT_LOCAL_SETTINGS, KEY_LOCAL_SETTINGS, type LocalSettings } from './settings-record';
import { postStateOp, type StateChange } from './state-client';

export async function localSettings(): Promise<LocalSettings> {
  return { ...DEFAULT_LOCAL_SETTINGS, ...(await storedRecord(KEY_LOCAL_SETTINGS)) };
}

export async function connectorRules(): Promise<Record<string, ConnectorRule>> {
  return (await storedRecord(KEY_CONNECTOR_RULES)) ?? {};
}

/** Changes the given fields, and keeps an encrypted copy at the account server when there is one. */
export async function saveLocalSettings(company: Company, fields: Fields): Promise<LocalSettings> {
  await changeSettings(fields);
  const settings = await localSettings();
  quietly(() => sendCopy(company, settings));
  return settings;
}

async function changeSettings(fields: Partial<LocalSettings>): Promise<void> {
  await changeRecord(KEY_LOCAL_SETTINGS, (stored) => ({ ...DEFAULT_LOCAL_SETTINGS, ...stored, ...fields }));
}

async function savePos({ branch_code, device_serial, activity_code }: Fields): Promise<void> {
  await changeSettings({
    pos: {
      branch_code: cut(asText(branch_code).trim(), 30),
      device_serial: cut(asText(device_serial).trim(), 64),
      activity_code: digitsOf(activity_code).slice(0, 10),
    },
  });
}

async function saveRule(source: string, given: Fields): Promise<void> {
  const kind = given.doc_kind;
  const rule: ConnectorRule = {
    doc_kind: kind === 'receipt' || kind === 'auto' ? kind : 'invoice',
    tax_type: asText(given.tax_type) || 'T1',
    tax_subtype: asText(given.tax_subtype) || 'V009',
    auto_approve: given.auto_approve === true,
  };
  const name = source.toLowerCase().trim();
  await changeRecord(KEY_CONNECTOR_RULES, (rules) => ({ ...rules, [name]: rule }));
}

async function sendCopy(company: Company, settings: LocalSettings): Promise<void> {
  const change = await withCompanyKey(company, async (session, epoch): Promise<StateChange> => {
    const blob = await session.seal(utf8(JSON.stringify(settings)), utf8(SETTINGS_AD));
    return {
      scope: 'c',
      coll: 'receipt_settings',
      key_h: await session.keyH('receipt_settings', company.id),
      blob: toBase64(blob),
      base_ver: 0,
      cdk_ver: epoch,
    };
  });
  await postStateOp('sync', { since: 0, changes: [change] });
}

/** Both at once, as the settings tab sends them; whichever is left out stays. */
export async function savePosAndRule({ pos, source, rule }: Fields): Promise<void> {
  if (isFields(pos)) await savePos(pos);
  if (asText(source).trim() && isFields(rule)) await saveRule(asText(source), rule);
}
