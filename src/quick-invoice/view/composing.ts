import type { ComposerContext } from '../composer-context';
import type { Draft, QuickForm } from '../quick-form';
import type { ComposerTemplate } from '../template';

export const KEY_HALF_INVOICE = 'quorvalen_half_invoice_';

declare module '../../shared/storage' {
  interface CompanyRecords {
    /** By the id that the account server has for the company. */
    [KEY_HALF_INVOICE]: Draft | null;
  }
}

/** What the owner has in hand. */
export interface Composing extends Draft {
  /** Whose account it is written in. */
  company: string;
  /** The tax number of an accountant's client whose invoice is copied; empty for the account's own invoices. */
  client: string;
  context: ComposerContext;
  /** He wrote something himself that was not sent yet. */
  touched: boolean;
  /** What he wrote before this and left. */
  left: Draft | null;
  notice: string;
  /** The earlier invoice that the form is a copy of. */
  copied: ComposerTemplate | null;
  error: string;
  /** What the owner was asked about a code: pressing again means that it is right. */
  questioned: string;
  busy: boolean;
}

/** What the parts of the form ask of it. */
export interface ComposerActions {
  change(form: Partial<QuickForm>): void;
  copy(template: ComposerTemplate, notice: string): void;
  startAfresh(): Promise<void>;
  takeUpLeft(): void;
  renumber(): Promise<void>;
  /** Approves the invoice when nothing is wrong with it, and starts to sign when that is wanted too. */
  submit(approve: boolean, sign: boolean): Promise<void>;
}
