/** What the welcome page publishes of itself. */
export { expiryMs, formatExpiry } from '../../core/signing-app/certificate-end';
export { detectHostOs, detectWindowsOs } from '../../shared/host-os';
export { view } from '../checklist';
export { diagnostics } from '../diagnostics';
export { osLabels } from '../os-labels';
export { parseWhatsNew, registerRelease, releaseFor } from '../releases';
export { clock, minutesLeft, minutesShort } from '../time-texts';
export { setVideoConfig } from '../video';
export { LINKS } from '../welcome-links';
export { install } from './welcome';
