/*
 * Builds the extension into `dist/`, replacing whatever the folder held before.
 */
import { packageExtension } from './package-extension';

await packageExtension('dist');
console.log('The extension is in dist/, ready for "Load unpacked".');
