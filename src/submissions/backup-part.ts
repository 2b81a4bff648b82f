import type { BackupPart } from '../shared/backup-part';
import { fieldsOf, listOf } from '../shared/records';
import { KEY_SUBMITTED, type SubmittedRecord } from './records';
import { type DeadAttempt, KEY_SUBMITTED_HISTORY, restoreSubmissions } from './submitted';

/** What was entered stays known, whichever state of the device comes back. */
export const submissionsPart: BackupPart = {
  covers: (key) => key === KEY_SUBMITTED || key === KEY_SUBMITTED_HISTORY,
  putBack: (records) =>
    restoreSubmissions(
      fieldsOf(records[KEY_SUBMITTED]) as Record<string, SubmittedRecord>,
      listOf(records[KEY_SUBMITTED_HISTORY]) as DeadAttempt[],
    ),
};
