import { ownPageMessages } from '../core/message-table';
import { runPortalMonthCompleteness, runPortalVerifyRin } from './portal-checks';
import { resumeArchiveSync } from './resume';
import { cancelArchiveSync, runPortalArchiveSync } from './run-sync';
import { configureArchiveAutoSync } from './schedule';

export const archiveMessages = ownPageMessages({
  'portal-archive-sync': (message) => runPortalArchiveSync(message),
  'portal-archive-cancel': cancelArchiveSync,
  'archive-resume-if-needed': resumeArchiveSync,
  'portal-verify-rin': runPortalVerifyRin,
  'portal-month-completeness': runPortalMonthCompleteness,
  'portal-archive-autosync-set': configureArchiveAutoSync,
});
