import type { ConnectorRule, QueueItem } from '../records';

/**
 * The maker's payment channel and the maker's own site. Every other invoice needs the owner's approval,
 * whatever the mode, unless the owner's rule for its source allows otherwise.
 */
const AUTO_APPROVE_SOURCES: readonly string[] = ['dranto', 'kavro'];

/** Whether the invoice's source always allows approving it without the owner. */
export function alwaysApprovable(item: QueueItem): boolean {
  return AUTO_APPROVE_SOURCES.includes(sourceOf(item));
}

export function autoApprovable(item: QueueItem, rules: Record<string, ConnectorRule> = {}): boolean {
  if (item.problems?.length || item.recalled || item.restored || item.unlisted) return false;
  const source = ruleNameOf(item);
  return alwaysApprovable(item) || (Object.hasOwn(rules, source) && rules[source]?.auto_approve === true);
}

/** The owner's rules and the shop's invoices on this device call it differently. */
export function ruleNameOf(item: QueueItem): string {
  return sourceOf(item) === 'woo' ? 'woocommerce' : sourceOf(item);
}

/** Nobody has decided about it yet. */
export function isNew({ status, legacy }: QueueItem): boolean {
  return status === 'queued_review' || legacy === true;
}

function sourceOf({ source = '' }: QueueItem): string {
  return source.toLowerCase();
}
