import type { ChainItem } from '../documents/catalog/chain-items';
import type { PortalCode } from './portal-code';
import type { CodeRequest, PortalCodesState } from './requests/records';

/** How far a ready item's code has come on the portal. */
export interface PortalMark {
  state: 'approved' | 'pending' | 'rejected';
  code: string;
  reason: string;
}

export interface ReadyItem {
  item: ChainItem;
  mark: PortalMark | null;
  /** Has its code, or waits for it: it can't be sent again. */
  locked: boolean;
}

export function readyItems(
  items: readonly ChainItem[],
  portal: Pick<PortalCodesState, 'codes' | 'requests'>,
): ReadyItem[] {
  return items.map((item) => {
    const mark = portalMark(item, portal);
    return { item, mark, locked: mark !== null && mark.state !== 'rejected' };
  });
}

function portalMark(
  item: ChainItem,
  { codes, requests }: Pick<PortalCodesState, 'codes' | 'requests'>,
): PortalMark | null {
  const code = codes.find(
    (one: PortalCode) => one.active !== false && isNamesake(item, one.name_ar, one.name_en),
  );
  if (code) return { state: 'approved', code: code.code, reason: '' };
  const own = requests.filter(({ codeNameAr, codeName }) => isNamesake(item, codeNameAr, codeName));
  // Of several requests under one name the most hopeful tells how the item stands.
  const request =
    own.find(({ status }) => status === 'Approved') ??
    own.findLast(({ status }) => status === 'Submitted') ??
    own[0];
  return request
    ? { state: STATES[request.status], code: request.itemCode, reason: request.rejectReason }
    : null;
}

const STATES: Record<CodeRequest['status'], PortalMark['state']> = {
  Approved: 'approved',
  Submitted: 'pending',
  Rejected: 'rejected',
};

function isNamesake(item: ChainItem, arabic: string, english: string): boolean {
  const isSame = (one: string, other: string) => nameKey(one) !== '' && nameKey(one) === nameKey(other);
  return isSame(item.name_ar, arabic) || isSame(item.name_en, english);
}

function nameKey(name: string): string {
  return name.trim().toLowerCase().replace(/\s+/g, ' ');
}
