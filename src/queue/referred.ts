/**
 * What is known of an invoice that a credit or debit note refers to. The owner's systems name it by its number,
 * the portal by the id that it gave it. With neither id nor code nobody has looked on the portal yet.
 */
export interface Referred {
  /** Once the invoice is valid there, and after it was cancelled. */
  uuid?: string;
  code?: typeof REFERENCE_NOT_VALID_YET | ReferenceProblem;
  /** When a run looked for it on the portal; milliseconds since the epoch. */
  looked_at?: number;
}

/** The note waits for it, and goes on by itself. */
export const REFERENCE_NOT_VALID_YET = 'REFERENCE_NOT_VALID_YET';

/** What holds a note back until the owner has done something about it. */
export const REFERENCE_PROBLEMS = [
  'REFERENCE_NOT_FOUND',
  'REFERENCE_AMBIGUOUS',
  'REFERENCE_PARTY_MISMATCH',
  'REFERENCE_REFUSED',
  'REFERENCE_CANCELLED',
  'REFERENCE_IS_RECEIPT',
] as const;
/** Those that end once the owner names the invoice by the portal's id, or corrects the note's buyer. */
const MENDED_BY_EDITING: readonly string[] = [
  'REFERENCE_REQUIRED',
  'REFERENCE_NOT_FOUND',
  'REFERENCE_AMBIGUOUS',
  'REFERENCE_PARTY_MISMATCH',
];
type ReferenceProblem = (typeof REFERENCE_PROBLEMS)[number];

/** What every form of a queued document has. */
export interface Referring {
  /** By what a credit or debit note calls each of its invoices. */
  referred?: Readonly<Record<string, Referred>>;
}

export function waitsForInvoice({ referred = {} }: Referring): boolean {
  return Object.values(referred).some(({ code }) => code === REFERENCE_NOT_VALID_YET);
}

export function problemsOfReference({ problems = [] }: { problems?: readonly string[] }): string[] {
  return problems.filter((code) => MENDED_BY_EDITING.includes(code));
}

/** The numbers of invoices that only the portal can tell of. */
export function soughtNumbers({ referred = {} }: Referring): string[] {
  return Object.keys(referred).filter((number) => !referred[number]!.uuid && !referred[number]!.code);
}
