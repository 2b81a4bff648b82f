import { belongsTo, type Company } from '../../company/company';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { chain } from '../../shared/chain';
import type { Failure } from '../../shared/messages';
import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import { randomBytes, utf8 } from '../crypto/ciphers';
import { COMPANY_MARK_AD } from '../crypto/labels';
import { companyMarkName } from '../crypto/wraps';
import { postStateOp } from '../state-client';
import {
  type CompanyKey,
  ensureLocalCompanyCdk,
  KEY_LOST,
  replaceLocalCompanyCdk,
  sessionOf,
} from './company-key';
import { ensureDeviceKey } from './device-key';
import { KEY_KEY_TROUBLE, type KeyTrouble } from './key-trouble';
import { type ServerWrap, wrapsNamed } from './server-wraps';

/**
 * Devices of one company that each made a key of its own would never meet at the fences. The first one
 * therefore leaves a mark at the account server, which only a device with the same key can open.
 */

const inTurn = chain();

/** Whether this device may enter the company's invoices; why not is stored for the pages. */
export function hasCompanysKey(company: Company): Promise<boolean> {
  return inTurn(async () => {
    const stored = await storedRecord(KEY_KEY_TROUBLE);
    const known = stored && belongsTo(stored, company) ? stored : undefined;
    const trouble = await troubleOf(company);
    // Without an answer, what is known holds; the fences are as far away.
    if (trouble === undefined) return !known;
    if (trouble === null) {
      if (known) await storageRemove(localArea(), [KEY_KEY_TROUBLE]);
      return true;
    }
    if (known?.code !== trouble || known.company_id !== company.id)
      await storageSet(localArea(), { [KEY_KEY_TROUBLE]: { company_id: company.id, code: trouble } });
    return false;
  });
}

async function troubleOf(company: Company): Promise<KeyTrouble | null | undefined> {
  const key = await presentKey(company);
  if (!key) return 'lost';
  const marks = await marksOf(company);
  if (!marks) return undefined;
  if (marks.length > 0) return (await opensNewest(key, marks)) ? null : 'apart';
  await leaveMark(company, key);
  // Another device may have done the same at the same time: the first mark counts for both.
  return (await opensNewest(key, (await marksOf(company)) ?? [])) ? null : 'apart';
}

/** Whether a key is the one that the company's devices share; undefined while nobody can tell. */
export async function isCompanysKey(company: Company, key: CompanyKey): Promise<boolean | undefined> {
  const marks = await marksOf(company);
  if (!marks) return undefined;
  return marks.length > 0 && opensNewest(key, marks);
}

/**
 * From now on this device's key is the company's, made anew where it was lost. Every other device then stands
 * apart until it joins this one.
 */
export async function goOnAlone(company: Company): Promise<{ ok: true; epoch: number } | Failure> {
  const marks = await marksOf(company);
  if (!marks) return { ok: false, error: 'SERVER_UNREACHABLE' };
  const epoch = Math.max(0, ...marks.map((mark) => mark.epoch)) + 1;
  const present = await presentKey(company);
  const key = { cdk: present?.cdk ?? randomBytes(32), epoch, companyId: company.id };
  await replaceLocalCompanyCdk(company, key);
  if (!(await leaveMark(company, key))) return { ok: false, error: 'SERVER_UNREACHABLE' };
  await postStateOp('key_epoch', { cdk_version: epoch }, company);
  return { ok: true, epoch };
}

/** Null when it is stored but doesn't open any more. */
function presentKey(company: Company): Promise<CompanyKey | null> {
  return ensureLocalCompanyCdk(company).catch((failure: Error) => {
    if (failure.message === KEY_LOST) return null;
    throw failure;
  });
}

const marksOf = async (company: Company) => wrapsNamed(await companyMarkName(company.id), company);

async function leaveMark(company: Company, key: CompanyKey): Promise<boolean> {
  const { spki } = await ensureDeviceKey();
  const mark = await (await sessionOf(key)).seal(spki, utf8(COMPANY_MARK_AD));
  const answer = await postStateOp(
    'key_put',
    {
      cdk_version: key.epoch,
      kind: 'device',
      holder_id: await companyMarkName(company.id),
      wrapped: toBase64(mark),
    },
    company,
  );
  return answer.ok === true;
}

/** The newest generation's mark counts, and of several the oldest. Where there is none, no other device has a key. */
async function opensNewest(key: CompanyKey, marks: readonly ServerWrap[]): Promise<boolean> {
  const newest = Math.max(...marks.map(({ epoch }) => epoch));
  const mark = marks.find(({ epoch }) => epoch === newest);
  if (!mark) return true;
  const session = await sessionOf(key);
  return session.open(fromBase64(mark.blob) ?? new Uint8Array(), utf8(COMPANY_MARK_AD)).then(
    () => true,
    () => false,
  );
}
