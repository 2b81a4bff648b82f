/** The login that the portal's page keeps in its own storage. */
export interface PortalLogin {
  token: string;
  /** Seconds since the epoch. */
  expiresAt: number;
  taxRin: string;
  /** The branch claim; every branch where it is empty. */
  branches: string;
}

const HOUR = 3600;
let logins = 0;

export function newLogin(changes: Partial<PortalLogin> = {}): PortalLogin {
  logins++;
  return {
    token: `portal-token-${logins}-${'x'.repeat(24)}`,
    expiresAt: Math.floor(Date.now() / 1000) + HOUR,
    taxRin: '123456789',
    branches: '',
    ...changes,
  };
}

/** The record under which the page keeps it. */
export function loginRecord({ token, expiresAt, taxRin, branches }: PortalLogin): string {
  return JSON.stringify({
    access_token: token,
    expires_at: expiresAt,
    profile: { TaxRin: taxRin, Branches: branches },
  });
}

/** What the real portal's own script does after a login, or after its end. */
export function loginScript(login: PortalLogin | null, gateway: string): string {
  const keep = login
    ? `localStorage.setItem('USER_DATA', ${JSON.stringify(loginRecord(login))})`
    : `localStorage.removeItem('USER_DATA')`;
  return `<script>REACT_APP_PublicGatewayApiBaseURL = '${gateway}/'; ${keep};</script>`;
}
