import type { ChainItem } from '../documents/catalog/chain-items';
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
  { codes, requests }: Pick<PortalCodesState, 'codes' | 'requests'>,
): ReadyItem[] {
  const known: { mark: PortalMark; names: string[] }[] = [
    ...codes
      .filter(({ active }) => active !== false)
      .map(({ code, name_ar, name_en }) => ({
        mark: { state: 'approved' as const, code, reason: '' },
        names: [name_ar, name_en].map(nameKey),
      })),
    ...requests.map(({ itemCode, codeNameAr, codeName, status, rejectReason }) => ({
      mark: { state: STATES[status], code: itemCode, reason: rejectReason },
      names: [codeNameAr, codeName].map(nameKey),
    })),
  ];
  return items.map((item) => {
    const wanted = [item.name_ar, item.name_en].map(nameKey);
    const own = known
      .filter(({ names }) => names.some((name, language) => name === wanted[language]))
      .map(({ mark }) => mark);
    // Of several under one name the most hopeful tells how the item stands.
    const mark =
      own.find(({ state }) => state === 'approved') ??
      own.findLast(({ state }) => state === 'pending') ??
      own[0] ??
      null;
    return { item, mark, locked: mark !== null && mark.state !== 'rejected' };
  });
}

const STATES: Record<CodeRequest['status'], PortalMark['state']> = {
  Approved: 'approved',
  Submitted: 'pending',
  Rejected: 'rejected',
};

function nameKey(name: string): string {
  return name.trim().toLowerCase().replace(/\s+/g, ' ');
}
