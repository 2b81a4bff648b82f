/**
 * What this device meets while it reads the owner's systems itself, as the codes that the account server
 * has for the same. Some are the browser's or the system's own words.
 */
const MEANINGS: readonly (readonly [RegExp, string])[] = [
  [/^[A-Z]+_(?:HTTP|JSON2)_40[13]$|^Access Denied/, 'AUTH_FAILED'],
  [/^WOO_HTTP_404$/, 'NOT_WOOCOMMERCE'],
  [/_404$/, 'NOT_FOUND'],
  [/_429$/, 'RATE_LIMITED'],
  [/^[A-Z]+_(?:HTTP|JSON2)_5\d\d$/, 'SERVER_ERROR'],
  [/^[A-Z]+_(?:HTTP|JSON2)_\d+$/, 'REMOTE_ERROR'],
  [/^[A-Z]+_POLL_FAILED$|^Failed to fetch/, 'NETWORK_ERROR'],
  [/timed out|due to timeout/, 'TIMEOUT'],
  [/is not valid JSON|^Unexpected (?:token|end)|^ODOO_PROBE_EMPTY$/, 'BAD_RESPONSE'],
  [/\bdatabase .* does not exist/, 'DB_INVALID'],
  [/^EMPTY_FILE$/, 'NO_DATA_ROWS'],
  [/^NO_WORKSHEET$/, 'FILE_INVALID'],
  [/^POLL_LEASE_REFUSED$/, 'LEASED'],
];

export function meaningOf(code: string): string {
  return MEANINGS.find(([pattern]) => pattern.test(code))?.[1] ?? code;
}
