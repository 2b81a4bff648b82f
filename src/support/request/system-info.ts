export const VERSION_RE = /^[A-Za-z0-9][A-Za-z0-9.+-]{0,23}$/;
export const OS_RE = /^[\p{L}\p{N} ._()-]{1,40}$/u;
export const CHROME_RE = /^\d+(?:\.\d+){0,3}$/;

/** What the form lists beside the owner's words; the mail address is shown, never sent. */
export interface SystemInfo {
  ext: string;
  chrome: string;
  os: string;
  page: 'app';
  mail: string;
}

export interface SystemEnvironment {
  /** The user agent's text. */
  ua: string;
  /** What the browser tells beside it; a browser may tell none of it. */
  uaData: { platform: string; platformVersion: string; fullVersion: string };
  version: string;
  email: string;
}

export function systemInfo({ ua, uaData, version, email }: SystemEnvironment): SystemInfo {
  const os = systemName(uaData.platform, uaData.platformVersion, ua);
  return {
    ext: VERSION_RE.test(version) ? version : '',
    chrome: CHROME_RE.test(uaData.fullVersion)
      ? uaData.fullVersion
      : (/Chrome\/(\d+(?:\.\d+){0,3})/.exec(ua)?.[1] ?? ''),
    os: OS_RE.test(os) ? os : '',
    page: 'app',
    mail: email,
  };
}

/** A platform that the browser names counts alone: the user agent of a phone names Linux. */
function systemName(platform: string, version: string, ua: string): string {
  const is = (name: RegExp, inUa: RegExp) => (platform ? name.test(platform) : inUa.test(ua));
  if (/^chrome ?os$/i.test(platform) || ua.includes('CrOS')) return 'ChromeOS';
  if (is(/^mac/i, /Macintosh|Mac OS X/)) {
    const numbers = /^\d+\.\d+/.exec(version)?.[0];
    return numbers ? `macOS ${numbers}` : 'macOS';
  }
  if (is(/^windows/i, /Windows NT/)) {
    const major = Number.parseInt(version, 10);
    if (Number.isNaN(major)) return 'Windows';
    return major >= 13 ? 'Windows 11' : 'Windows 10';
  }
  return is(/^linux/i, /Linux|X11/) ? 'Linux' : '';
}
