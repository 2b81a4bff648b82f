import '../shared/view/styles.css';
import '../onboarding/view/demo.css';
import * as QuorvalenSample from '../onboarding/sample-engine';
import { install } from '../onboarding/view/demo';

Object.assign(globalThis, { QuorvalenSample, QuorvalenDemo: install(document) });
