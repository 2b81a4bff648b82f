import { fieldsOf, textOf } from '../shared/records';
import { APP_ORIGIN } from '../shared/settings';

/** For an app that doesn't serve the extension's own. */
const FALLBACK = {
  name: 'كورفالين - توقيع الفواتير والمحاسبة الضريبية',
  short_name: 'كورفالين',
  version: '0.1.11',
};

/** The extension's description of itself. Pages ask for it without waiting, so it has to be there before them. */
export function readManifest(): typeof FALLBACK {
  try {
    const request = new XMLHttpRequest();
    request.open('GET', `${APP_ORIGIN}/manifest.json`, false);
    request.send();
    const found = request.status >= 200 && request.status < 300 ? fieldsOf(JSON.parse(request.response)) : {};
    return textOf(found.version) ? { ...FALLBACK, ...found } : FALLBACK;
  } catch {
    return FALLBACK;
  }
}
