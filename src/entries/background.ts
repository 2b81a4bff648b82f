import { connectHandleMessage } from '../connect/relay';
import { resumeAccountRuntime } from '../core/account/runtime';
import { registerExtensionUpdate } from '../core/host-update/extension-update';
import { registerPinEntryPort } from '../core/host-update/install-guard';
import { neighbours } from '../core/neighbours';
import { registerCore } from '../core/startup';
import { clearAll, portalLogin, QuorvalenPortalCred, sapLogin } from '../logins/login-store';
import { sampleModeHandleMessage } from '../onboarding/sample-mode';
import { supportRepaintBadge } from '../support/badge';
import { registerSupportNotices } from '../support/notice';
import { supportApplySummary, supportForget } from '../support/summary';

Object.assign(neighbours.support, {
  repaintBadge: supportRepaintBadge,
  applySummary: supportApplySummary,
  forget: supportForget,
} satisfies Partial<typeof neighbours.support>);
neighbours.connect.handleMessage = connectHandleMessage;
neighbours.loginStore = { portal: portalLogin, coreTax: sapLogin, clearAll };
neighbours.sampleMode.handleMessage = sampleModeHandleMessage;

Object.assign(globalThis, { QuorvalenPortalCred });

// The worker's whole start, in this order and in one pass: the browser hands the event that woke the
// worker only to listeners that are there when the pass ends.
registerCore();
registerExtensionUpdate();
registerPinEntryPort();
registerSupportNotices();
resumeAccountRuntime();
