/** An identity as it may be shown: "ow***@shop.example" or "10***". */
export function maskIdentity(identity: string): string {
  const text = identity.trim();
  const at = text.indexOf('@');
  const name = at > 0 ? text.slice(0, at) : text;
  const shown = name.slice(0, name.length <= 2 ? 1 : 2);
  if (at > 0) return `${shown}***${text.slice(at)}`;
  return text && `${shown}***`;
}
