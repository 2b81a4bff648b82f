import type { Company } from '../../company/company';
import { neighbours } from '../../core/neighbours';
import { deviceQueueInUse } from '../../queue/chosen-queue';
import { fromBase64, toBase64 } from '../../shared/bytes';
import type { Failure } from '../../shared/messages';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { type CompanyKey, ensureLocalCompanyCdk, replaceLocalCompanyCdk } from '../company-key/company-key';
import { goOnAlone, hasCompanysKey } from '../company-key/company-mark';
import { ensureDeviceKey } from '../company-key/device-key';
import { cdkAcceptInvite, cdkConfirmDevice, cdkCreateInvite, invitePart } from '../company-key/other-devices';
import {
  buildRecoveryCode,
  cdkRestoreFromRecovery,
  createRecovery,
  typedRecoveryCode,
} from '../company-key/recovery';
import { wrapsFor, wrapsNamed } from '../company-key/server-wraps';
import { randomBytes } from '../crypto/ciphers';
import { postStateOp, type StateOp } from '../state-client';

/** How the owner keeps the company's key safe and brings it to his other devices. */

interface LastInvite {
  id: string;
  wrapped_b64: string;
  epoch: number;
}

const KEY_LAST_INVITE = 'quorvalen_last_invite';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_LAST_INVITE]: LastInvite;
  }
}

/** What a device hands out has to be the key of all the others. */
const APART = { ok: false, error: 'KEY_APART' } as const satisfies Failure;

/** The code is shown once and stored nowhere. */
export async function createRecoveryCode(company: Company) {
  if (!(await hasCompanysKey(company))) return APART;
  const recovery_code = buildRecoveryCode(randomBytes(16));
  const { rkKey, wrapped, epoch } = await createRecovery(company, recovery_code);
  await tellPublicKey();
  await tell('key_epoch', { cdk_version: epoch });
  await tell('key_put', { cdk_version: epoch, kind: 'recovery', holder_id: rkKey, wrapped });
  return { ok: true as const, recovery_code, rkKey, epoch };
}

/** Brings the company's key back to a device that lost it, or to a new one. */
export async function recoverKey(
  company: Company,
  typed: string,
): Promise<{ ok: true; epoch: number } | Failure> {
  const code = typedRecoveryCode(typed);
  if (!code) return { ok: false, error: 'INVALID_CODE' };
  let error = 'RECOVERY_NOT_FOUND';
  // The code may be older than the company's id.
  for (const id of new Set([company.id, company.formerId])) {
    const key = await cdkRestoreFromRecovery(id, code, async (name) => (await wrapsNamed(name)) ?? []).catch(
      (failure: Error) => {
        if (failure.message !== 'RECOVERY_NOT_FOUND') error = 'INVALID_CODE';
      },
    );
    if (key) return takeOver(company, key);
  }
  return { ok: false, error };
}

/** True only for the code that the other device shows: anything else proves nothing. */
export async function confirmDevice(company: Company, typed: string, peerPub: string) {
  const code = typed.trim();
  const peer = fromBase64(peerPub);
  const wrong: Failure = { ok: false, error: 'INVALID_CODE' };
  if (!/^\d{6}$/.test(code) || !peer?.length) return wrong;
  const { sas, epoch } = await cdkConfirmDevice(await ensureLocalCompanyCdk(company), peer);
  if (sas !== code) return wrong;
  await tellPublicKey();
  return { ok: true as const, sas, confirmed_code: code, epoch };
}

export async function createInvite(company: Company) {
  if (!(await hasCompanysKey(company))) return APART;
  const { id, fragment, wrapped, epoch } = await cdkCreateInvite(await ensureLocalCompanyCdk(company));
  const wrapped_b64 = toBase64(wrapped);
  await tell('key_put', { cdk_version: epoch, kind: 'invite', holder_id: id, wrapped: wrapped_b64 });
  await storageSet(localArea(), { [KEY_LAST_INVITE]: { id, wrapped_b64, epoch } });
  return { ok: true as const, id, fragment, epoch, url: `${ACCOUNT_SERVER.origin}/invite.html${fragment}` };
}

/** Takes over the key of the device that sent the link. */
export async function acceptInvite(
  company: Company,
  link: string,
  given: { wrapped_b64: string; epoch: number },
): Promise<{ ok: true; epoch: number } | Failure> {
  if (!invitePart(link, 'k')) return { ok: false, error: 'INVITE_SECRET_MISSING' };
  const id = invitePart(link, 'i');
  const found = given.wrapped_b64 ? given : ((await wrapFromServer(id)) ?? (await lastInvite(id)));
  const wrapped = fromBase64(found?.wrapped_b64 ?? '');
  if (!found || !wrapped?.length) return { ok: false, error: 'INVITE_WRAP_NOT_FOUND' };
  const cdk = await cdkAcceptInvite(link, wrapped).catch(() => null);
  return cdk ? takeOver(company, { cdk, epoch: found.epoch }) : { ok: false, error: 'INVITE_INVALID' };
}

async function takeOver(company: Company, { cdk, epoch }: Pick<CompanyKey, 'cdk' | 'epoch'>) {
  await replaceLocalCompanyCdk(company, { cdk, epoch });
  await useNewKey(company);
  return { ok: true as const, epoch };
}

/** The owner does without his other devices, or has none. */
export async function leaveOthers(company: Company): Promise<{ ok: true; epoch: number } | Failure> {
  const kept = await goOnAlone(company);
  if (kept.ok) await useNewKey(company);
  return kept;
}

/** The names of all fences hang on the key; what waited for it can go on. */
async function useNewKey(company: Company): Promise<void> {
  await deviceQueueInUse()?.refresh();
  if (await hasCompanysKey(company)) neighbours.runner.kick('feed');
}

async function wrapFromServer(id: string) {
  if (!id) return null;
  const offered = (await wrapsFor(id)) ?? [];
  const wrap = offered.find(({ holder }) => holder === id) ?? offered[0];
  return wrap?.blob ? { wrapped_b64: wrap.blob, epoch: wrap.epoch } : null;
}

async function lastInvite(id: string): Promise<LastInvite | undefined> {
  const last = await storedRecord(KEY_LAST_INVITE);
  return !id || last?.id === id ? last : undefined;
}

async function tellPublicKey(): Promise<void> {
  await tell('device_key_put', { pub_spki: toBase64((await ensureDeviceKey()).spki) });
}

/** The key is safe on this device whether or not the server takes its copy. */
async function tell(op: StateOp, fields: object): Promise<void> {
  await postStateOp(op, { ...fields }).catch(() => undefined);
}
