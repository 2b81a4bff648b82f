import type { AutoRestore } from '../navigation/view/page-neighbours';
import { fieldsOf, listOf, numberOf, textOf } from '../shared/records';

/**
 * On a fresh device the account's backup comes back by itself. When that takes the owner's key,
 * resolves what to tell of the backup; else an empty text.
 */
export async function backupThatNeedsKey(
  backup: AutoRestore,
  listSnapshots: () => Promise<unknown>,
): Promise<string> {
  const outcome = await backup.autoRestoreFromCloudIfEmpty().catch(() => null);
  if (outcome?.error !== 'KEY_REQUIRED_FOR_CLOUD_RESTORE') return '';
  const { ok, snapshots } = fieldsOf(await listSnapshots());
  const [newest] = listOf(snapshots);
  if (ok !== true || !newest) return '';
  const { created_at, counts } = fieldsOf(newest);
  const { docs, companies } = fieldsOf(counts);
  const contents = `${numberOf(docs) ?? 0} مستند · ${Math.max(1, numberOf(companies) ?? 1)} شركة`;
  const day = textOf(created_at).slice(0, 10);
  return `آخر نسخة مشفرة بتاريخ ${day} (${contents}) — اضغط لإدخال مفتاح الاسترداد واستعادة كل بياناتك.`;
}
