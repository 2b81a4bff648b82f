import type { CompanyRecords } from '../../shared/storage';
import type { TemplateResult } from '../../shared/view/render';
import type { Books } from '../books';
import type { Periods } from '../period/periods';
import type { BOOKS, BooksField } from '../records';
import type { TabId } from '../tabs';
import type { AnswerOf, ChoicesOf, Question } from '../thread/questions';

/**
 * One company's books as its tabs have to do with them. Data are always the latest; what is changed goes to
 * this company, also when another one is on show by then.
 */
export interface Work {
  readonly books: Books;
  readonly periods: Periods;
  /** The inner tab that shows, of a tab that has some. */
  readonly sub: string;
  /**
   * Paints with the books' answer. Until it has come the tab stays as it is, so figures never stand under
   * another period or filter than their own.
   */
  paintWith<Q extends Question>(
    question: Q,
    choices: ChoicesOf<Q>,
    paint: (answer: AnswerOf<Q>) => Painted,
  ): Painted;
  /** After a choice that is the tab's own. */
  repaint(): void;
  /** A value of the head's selector, such as `this_month` or `vatm:2026-03`. */
  choosePeriod(value: string): void;
  hasTab(tab: TabId): boolean;
  openTab(tab: TabId, sub?: string): void;
  /**
   * Changes one of the company's records. Resolves once it is stored and on show, or false when it could not
   * be stored: then what was typed has to stay. The reason names the change among the backups.
   */
  change<F extends BooksField>(
    field: F,
    change: (stored: RecordOf<F> | undefined) => RecordOf<F>,
    reason: string,
  ): Promise<boolean>;
}

type RecordOf<F extends BooksField> = CompanyRecords[(typeof BOOKS)[F]];

/** The books have not answered yet. */
export const WAITING = Symbol('waiting');
export type Painted = TemplateResult | typeof WAITING;

/** Called for each company whose tab opens; what it keeps to itself is gone with that company. */
export type CreateTab = (work: Work) => () => Painted;
