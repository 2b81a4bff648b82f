import type { Stored } from '../shared/storage';
import { KEY_AUTO_BACKUP_META, KEY_CARD_SAVED } from './records';

/** What `lacksCard` is told from. */
export const CARD_KEYS = [KEY_CARD_SAVED, KEY_AUTO_BACKUP_META] as const;

/** Whether backups were made that a new computer may not open: its owner has yet to save the card of their key. */
export function lacksCard(records: Stored<(typeof CARD_KEYS)[number]>): boolean {
  return records[KEY_CARD_SAVED] !== true && Boolean(records[KEY_AUTO_BACKUP_META]?.lastBackupAt);
}

export const CARD_ADVICE =
  'نسخك ممكن متتفتحش على كمبيوتر جديد من غير بطاقة الطوارئ. نزّلها واحفظها بره الجهاز ده.';
export const CARD_BUTTON = 'تحميل بطاقة الطوارئ';
