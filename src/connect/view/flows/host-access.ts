import { platform } from '../../../shared/platform';
import { httpsOnly } from '../../pull/address';

/**
 * Asks the browser for access to one system's address, so that the worker may read it. The browser wants
 * this to be the first thing that a click does. False, with the reason told, when it isn't granted.
 */
export async function requestStorePermission(
  address: string,
  tell: (text: string) => void,
  system = 'المتجر',
): Promise<boolean> {
  const found = httpsOnly(address, { allowLoopbackHttp: true });
  if (!found.ok) {
    tell(`اكتب رابط ${system} الأول بصيغة https://.`);
    return false;
  }
  if (!platform.permissions?.request) return true;
  try {
    if (await platform.permissions.request({ origins: [`${found.origin}/*`] })) return true;
    tell(`موافقة المتصفح للوصول ${system === 'المتجر' ? 'للمتجر' : `إلى ${system}`} مرفوضة.`);
  } catch {
    tell('مقدرناش نطلب الصلاحية دلوقتي.');
  }
  return false;
}
