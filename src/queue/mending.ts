import { canEdit, canSelect } from './item';
import { problemKind } from './problems';
import type { QueueItem } from './records';

/** Held by problems that the owner can correct here. */
export function isMendedByEditing(item: QueueItem): boolean {
  const { problems = [] } = item;
  return (
    canEdit(item) && problems.length > 0 && problems.every((code) => problemKind(code).mended === 'here')
  );
}

/** No field of the edit dialog holds these: they are corrected where the invoice was written. */
export function isMendedInItsSystem({ problems = [] }: Pick<QueueItem, 'problems'>): boolean {
  return problems.some((code) => problemKind(code).mended === 'in-its-system');
}

/** Nothing on this device mends the invoice: either its own system does, or the owner gives it up. */
export function isEndedByRejecting(item: QueueItem): boolean {
  return (
    canSelect(item) && Boolean(item.problems?.some((code) => problemKind(code).mended === 'by-rejecting'))
  );
}
