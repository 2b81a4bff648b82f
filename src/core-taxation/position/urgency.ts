/** How pressing a return or certificate is, the most pressing first. */
const ORDER = ['overdue', 'urgent', 'soon', 'upcoming', 'valid', 'info', 'filed'] as const;

export type Urgency = (typeof ORDER)[number];

/** Of a return that is still to be filed. */
export function urgencyBy(daysLeft: number | null): 'overdue' | 'urgent' | 'soon' | 'upcoming' {
  if (daysLeft === null || daysLeft > 30) return 'upcoming';
  if (daysLeft < 0) return 'overdue';
  return daysLeft <= 7 ? 'urgent' : 'soon';
}

export function compareUrgency(a: Urgency, b: Urgency): number {
  return ORDER.indexOf(a) - ORDER.indexOf(b);
}
