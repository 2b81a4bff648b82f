import { readFileSync } from 'node:fs';
import { ACCOUNT_SERVER, EXTENSION_KEY, TAX_PORTAL } from '../src/shared/settings';

const NAME = 'كورفالين - توقيع الفواتير والمحاسبة الضريبية';
const ICONS = Object.fromEntries([16, 32, 48, 128].map((size) => [size, `icons/icon-${size}.png`]));

/** The oldest browser that has all that the code uses; `URL.parse` is the newest of it. */
export const OLDEST_CHROME = '126';

/** The extension's manifest; its version is the project's own. */
export function manifest(): chrome.runtime.ManifestV3 {
  const { version } = JSON.parse(readFileSync('package.json', 'utf8'));
  const portal = [`${TAX_PORTAL.origin}/*`];
  return {
    manifest_version: 3,
    key: EXTENSION_KEY,
    name: NAME,
    short_name: 'كورفالين',
    description:
      'توقيع الفواتير الإلكترونية المصرية بالفلاشة وإعداد شيتي ساب ونموذج 10 و41 والدفاتر محلياً. منتج مستقل غير تابع لمصلحة الضرائب.',
    version,
    minimum_chrome_version: OLDEST_CHROME,
    icons: ICONS,
    action: { default_title: NAME, default_icon: ICONS },
    background: { service_worker: 'background.js' },
    content_scripts: [
      { matches: portal, js: ['page-hook.js'], world: 'MAIN', run_at: 'document_start' },
      { matches: portal, js: ['content-eta-bridge.js'], run_at: 'document_start' },
      {
        matches: [
          `${ACCOUNT_SERVER.origin}/account/extension-sync.php*`,
          `${ACCOUNT_SERVER.origin}/*/account/extension-sync.php*`,
        ],
        js: ['content-kavro-sync.js'],
        run_at: 'document_idle',
      },
    ],
    // Without unlimitedStorage the local area ends at 10 MB, less than a large archive needs.
    permissions: ['nativeMessaging', 'storage', 'unlimitedStorage', 'alarms', 'scripting', 'notifications'],
    host_permissions: [...portal, `${ACCOUNT_SERVER.origin}/account/*`],
    optional_host_permissions: [
      'https://*/*',
      'http://127.0.0.1/*',
      'http://localhost/*',
      'https://127.0.0.1/*',
      'https://localhost/*',
    ],
    content_security_policy: { extension_pages: "script-src 'self'; object-src 'self'" },
  };
}
