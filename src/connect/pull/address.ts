import type { Failure } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { asText } from '../../shared/text';

const LOOPBACK = ['127.0.0.1', 'localhost'];

/** Credentials go over the network encrypted, or not further than this computer. */
export function httpsOnly(
  raw: unknown,
  { allowLoopbackHttp }: { allowLoopbackHttp?: unknown } = {},
): { ok: true; url: string; origin: string } | Failure {
  const address = URL.parse(asText(raw).trim());
  const loopback =
    allowLoopbackHttp === true && address?.protocol === 'http:' && LOOPBACK.includes(address.hostname);
  if (!address || address.username || address.password || !(address.protocol === 'https:' || loopback))
    return { ok: false, error: 'URL_NOT_HTTPS' };
  const { origin, pathname, search } = address;
  return { ok: true, url: origin + pathname + search, origin };
}

/** Asks the owner for access to an outside system; the browser wants this inside a click. */
export async function requestHostPermission(
  baseUrl: unknown,
  browser: Pick<typeof platform, 'permissions'> | undefined = platform,
): Promise<{ ok: true; origin: string } | Failure> {
  const origin = URL.parse(asText(baseUrl))?.origin;
  if (!origin) return { ok: false, error: 'URL_INVALID' };
  if (!browser?.permissions) return { ok: false, error: 'PERMISSIONS_UNAVAILABLE' };
  const granted = await browser.permissions.request({ origins: [`${origin}/*`] });
  return granted ? { ok: true, origin } : { ok: false, error: 'PERMISSION_DENIED' };
}
