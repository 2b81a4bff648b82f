import { ownPageMessages } from '../core/message-table';
import { resumeArchiveSync } from './job/resume';
import { cancelArchiveSync, runPortalArchiveSync } from './job/run-sync';
import { configureArchiveAutoSync } from './job/schedule';
import { runPortalDocument, runPortalMonthCompleteness, runPortalVerifyRin } from './portal-checks';

export const archiveMessages = ownPageMessages({
  'portal-archive-sync': (message) => runPortalArchiveSync(message),
  'portal-archive-cancel': cancelArchiveSync,
  'archive-resume-if-needed': resumeArchiveSync,
  'portal-verify-rin': runPortalVerifyRin,
  'portal-month-completeness': runPortalMonthCompleteness,
  'portal-document': runPortalDocument,
  'portal-archive-autosync-set': configureArchiveAutoSync,
});
