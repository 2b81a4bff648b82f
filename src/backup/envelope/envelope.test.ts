import { expect, test } from 'vitest';
import type { BackupPayload } from '../payload';
import { decryptSnapshot } from './decrypt';
import { encryptSnapshot } from './encrypt';
import { generateRecoveryKey } from './keys';
import type { VaultSnapshot } from './snapshot';

const PAYLOAD: BackupPayload = {
  format: 'quorvalen_full_backup_v2',
  exportedAt: '2026-12-25T08:00:00.000Z',
  storage: { quorvalen_expenses_100: [{ id: 'e1', description: 'إيجار المكتب' }], quorvalen_mode: 'review' },
  portalCred: { email: 'mona@nile.example', password: 'سر-1', enabled: true },
  sapCred: null,
};
const KEY = generateRecoveryKey();
const iterations = 1000;

const flipped = (text: string) => (text.startsWith('A') ? 'B' : 'A') + text.slice(1);

test.each<[string, (made: VaultSnapshot) => object, string | undefined]>([
  ['cipher text', ({ ciphertext }) => ({ ciphertext: flipped(ciphertext) }), 'TAMPER_OR_WRONG_KEY'],
  ['salt', ({ salt }) => ({ salt: flipped(salt) }), 'TAMPER_OR_WRONG_KEY'],
  ['rounds', () => ({ iter: 1001 }), 'TAMPER_OR_WRONG_KEY'],
  ['id', () => ({ snapshotId: 'qvn_1_000000000000' }), 'TAMPER_OR_WRONG_KEY'],
  ['rounds below what is safe', () => ({ iter: 999 }), 'INVALID_KDF_ITERATIONS'],
  ['rounds that would take hours', () => ({ iter: 5_000_001 }), 'INVALID_KDF_ITERATIONS'],
  ['version', () => ({ v: 3 }), 'INVALID_BACKUP_ENVELOPE'],
  ['version as text', () => ({ v: '2' }), undefined],
  ['reason', () => ({ reason: 'x' }), undefined],
  ['counts', () => ({ counts: { docs: 9 } }), undefined],
  ['name of the compression', () => ({ comp: 'none' }), undefined],
])('a snapshot with another %s', async (_field, change, code) => {
  const made = await encryptSnapshot(
    { ...PAYLOAD, storage: { quorvalen_mode: 'x'.repeat(500) } },
    { recoveryKey: KEY, iterations },
  );
  const outcome = decryptSnapshot({ ...made, ...change(made) }, { recoveryKey: KEY });
  if (code) await expect(outcome).rejects.toThrow(code);
  else await expect(outcome).resolves.toMatchObject({ ok: true });
});

test('neither too short a passphrase nor another key opens anything', async () => {
  await expect(encryptSnapshot(PAYLOAD, { passphrase: '123456789' })).rejects.toThrow('PASSPHRASE_TOO_SHORT');
  const made = await encryptSnapshot(PAYLOAD, { recoveryKey: KEY, iterations });
  const open = (credentials: object) => decryptSnapshot(made, credentials);
  await expect(open({ passphrase: '123456789' })).rejects.toThrow('PASSPHRASE_TOO_SHORT');
  await expect(open({ recoveryKey: generateRecoveryKey() })).rejects.toThrow('TAMPER_OR_WRONG_KEY');
});
