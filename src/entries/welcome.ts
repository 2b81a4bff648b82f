import '../shared/view/styles.css';
import '../onboarding/view/welcome.css';
import * as QuorvalenWelcome from '../onboarding/view/welcome-namespace';

Object.assign(globalThis, { QuorvalenWelcome });

// A host that only wants the functions sets the flag first.
if (!('__QUORVA_WELCOME_NO_AUTOSTART__' in globalThis)) QuorvalenWelcome.install(document);
