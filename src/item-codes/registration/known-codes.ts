import { codeKey, type PortalCode } from '../portal-code';
import type { CodeRequest } from '../requests/records';

/** The codes and Arabic names that need no request of their own: they have one that was not rejected. */
export class KnownCodes {
  private readonly statuses = new Map<string, string>();
  private readonly names = new Map<string, string>();

  constructor(codes: readonly PortalCode[], requests: readonly CodeRequest[]) {
    for (const { code, name_ar, status } of codes) this.add(code, name_ar, status || 'approved');
    for (const { itemCode, codeNameAr, status } of requests) this.add(itemCode, codeNameAr, status);
  }

  add(itemCode: string, nameAr: string, status: string): void {
    if (status.toLowerCase() === 'rejected') return;
    if (codeKey(itemCode)) this.statuses.set(codeKey(itemCode), status.toLowerCase());
    if (codeKey(nameAr)) this.names.set(codeKey(nameAr), itemCode);
  }

  /** The code under which an item of this name exists. */
  named(nameAr: string): string | undefined {
    return this.names.get(codeKey(nameAr));
  }

  statusOf(itemCode: string): string | undefined {
    return this.statuses.get(codeKey(itemCode));
  }
}
