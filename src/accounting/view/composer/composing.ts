import type { DocumentKind } from '../../../tax-engine/ledger-document';
import type { CopiedDocument } from '../../composer/filled-form';
import type { ManualForm } from '../../composer/manual-form';
import type { ComposerHelp } from '../../figures/composer';
import type { Work } from '../work';

/** A new document that was not stored yet, with the number that was free then. */
type Draft = Pick<Composing, 'form' | 'toCheck'> & Pick<ComposerHelp, 'number'>;

export const KEY_HALF_DOCUMENT = 'quorvalen_half_document_';

declare module '../../../shared/storage' {
  interface CompanyRecords {
    [KEY_HALF_DOCUMENT]: Draft | null;
  }
}

/** What the owner has in hand, and the company whose books it is for. */
export interface Composing {
  work: Work;
  help: ComposerHelp;
  form: ManualForm;
  /** What the books hold of the document, as `storedContent` tells it; empty for a new one. */
  stored: string;
  /** Whether this device keeps the account's invoice queue: the account server's takes none from here. */
  maySign: boolean;
  /** He wrote something that was not stored yet. */
  isTouched: boolean;
  /** What he wrote before this and left. */
  left: Draft | null;
  isCopy: boolean;
  /** Whose invoice he copied. */
  copiedName: string;
  /**
   * He chose a credit or debit note himself: what he copies into it is its invoice. Until it has one, what he had written
   * before stays.
   */
  chosenNote: { kind: DocumentKind; before?: Draft | null } | null;
  notice: string;
  toCheck: string;
  error: string;
  /** What he was asked about the buyer: pressing again means that it is right. */
  questioned: string;
  isBusy: boolean;
  /** It was handed to signing before it was opened here. */
  wasSent: boolean;
  /** Stored, but not handed to signing as he wanted. */
  isUnsigned: boolean;
  /** He knows that its new date takes it out of a return that was filed. */
  mayMove?: boolean;
  /** The number under which signing may have got it: no answer came. */
  unclearNumber: string;
}

/** What the parts of the form ask of it. */
export interface ComposerActions {
  change(form: Partial<ManualForm>): void;
  /** Another number and other examples belong to it. */
  chooseDirection(direction: string): Promise<void>;
  chooseKind(kind: string): Promise<void>;
  renumber(): Promise<void>;
  /** `tell` gets the new number. */
  copy(doc: CopiedDocument, tell: (number: string) => string): Promise<void>;
  takeUpLeft(): Promise<void>;
  close(): void;
  save(wantsSigning: boolean): Promise<void>;
}
