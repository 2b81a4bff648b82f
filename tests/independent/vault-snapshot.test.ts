import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { decryptSnapshot } from '../../src/backup/envelope/decrypt';
import { encryptSnapshot } from '../../src/backup/envelope/encrypt';
import { generateRecoveryKey } from '../../src/backup/envelope/keys';
import type { BackupPayload } from '../../src/backup/payload';

const PAYLOAD: BackupPayload = {
  format: 'quorvalen_full_backup_v2',
  exportedAt: '2026-12-25T08:00:00.000Z',
  storage: { quorvalen_expenses_100: [{ id: 'e1', description: 'إيجار المكتب' }], quorvalen_mode: 'review' },
  portalCred: { email: 'mona@nile.example', password: 'سر-1', enabled: true },
  sapCred: null,
};
const PASSPHRASE = 'كلمة سر طويلة';
const KEY = generateRecoveryKey();
const iterations = 1000;

type Task = ['open' | 'write', content: object, passphrase: string, recoveryKey: string];

/** A program in another language that knows the format alone. */
function independently(tasks: readonly Task[]): object[] {
  const input = JSON.stringify(tasks);
  return JSON.parse(execFileSync('python3', ['tests/independent/vault_snapshot.py'], { input }).toString());
}

// The other program starts as a process of its own, for which a busy machine takes its time.
const PROCESS_MS = 30_000;

test(
  'snapshots open in a program in another language, and its own open here',
  async () => {
    const credentials = [
      ['', KEY],
      [PASSPHRASE, ''],
      [PASSPHRASE, KEY],
      // A short passphrase beside a good key takes part; too short a key is none.
      ['abc', KEY],
      [PASSPHRASE, 'QVN-ABCD'],
    ] as const;
    const tasks = credentials.map(async ([passphrase, recoveryKey]): Promise<Task[]> => {
      const written = await encryptSnapshot(PAYLOAD, { passphrase, recoveryKey, iterations });
      return [
        ['open', written, passphrase, recoveryKey],
        ['write', PAYLOAD, passphrase, recoveryKey],
      ];
    });
    // Compression would make it longer, so it is stored as it is.
    const tiny = await encryptSnapshot({}, { recoveryKey: KEY, iterations });
    expect(tiny).toMatchObject({ comp: 'none', counts: { rawBytes: 2, compressedBytes: 2 } });

    const [opened, ...answers] = independently([
      ['open', tiny, '', KEY],
      ...(await Promise.all(tasks)).flat(),
    ]);
    expect(opened).toEqual({});
    for (const [index, [passphrase, recoveryKey]] of credentials.entries()) {
      expect(answers[index * 2]).toEqual(PAYLOAD);
      const typed = recoveryKey.toLowerCase().replaceAll('-', ' ');
      const read = await decryptSnapshot(answers[index * 2 + 1], { passphrase, recoveryKey: typed });
      expect(read).toMatchObject({
        payload: PAYLOAD,
        counts: { expenses: 1, companies: 1, hasPortalCred: true },
      });
    }
  },
  PROCESS_MS,
);
