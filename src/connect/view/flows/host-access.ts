import { platform } from '../../../shared/platform';

/**
 * Asks the browser for access to one system's address, so that the worker may read it. The browser wants
 * this to be the first thing that a click does. False, with the reason told, when it isn't granted.
 */
export async function requestStorePermission(
  address: string,
  tell: (text: string) => void,
): Promise<boolean> {
  const pattern = originPattern(address);
  if (!pattern) {
    tell('اكتب رابط المتجر الأول بصيغة https://.');
    return false;
  }
  if (!platform.permissions?.request) return true;
  try {
    if (await platform.permissions.request({ origins: [pattern] })) return true;
    tell('موافقة المتصفح للوصول للمتجر مرفوضة.');
  } catch {
    tell('مقدرناش نطلب الصلاحية دلوقتي.');
  }
  return false;
}

function originPattern(address: string): string {
  const url = URL.parse(address.trim());
  const isLocal = url?.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname);
  return url && (url.protocol === 'https:' || isLocal) ? `${url.origin}/*` : '';
}
