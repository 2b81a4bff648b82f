/** The first character and everything from the at sign on; a text that is no address comes back unchanged. */
export function maskEmail(email: string | undefined): string {
  const at = (email ?? '').indexOf('@');
  return at > 0 ? `${email?.[0]}•••${email?.slice(at)}` : (email ?? '');
}
