import { registerExtensionUpdate } from '../core/host-update/extension-update';
import { registerPinEntryPort } from '../core/host-update/install-guard';
import { registerCore, resumeAccountRuntime } from '../core/startup';
import { quietly } from '../shared/quietly';

// The worker's whole start, in this order and in one pass: the browser hands the event that woke the
// worker only to listeners that are there when the pass ends.
registerCore();
registerExtensionUpdate();
registerPinEntryPort();
quietly(resumeAccountRuntime);
