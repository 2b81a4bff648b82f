import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { annualPackage, annualSummaryFile, yearMonthsFile } from '../figures/annual-files';
import { annualReturn } from '../figures/annual-return';
import { purchasesOfAsset } from '../figures/asset-purchases';
import { composerHelp } from '../figures/composer';
import { earlierSales } from '../figures/earlier-sales';
import { assetFigures, expenseFigures, expenseForecast } from '../figures/expenses';
import { form41Figures, form41File } from '../figures/form41';
import { ledgerFigures } from '../figures/ledger';
import { ledgerFile } from '../figures/ledger-file';
import { overviewFigures } from '../figures/overview';
import { partyFigures, payingParties } from '../figures/parties';
import { payrollFigures, payrollFile } from '../figures/payroll';
import { trialBalance, trialBalanceFile } from '../figures/trial-balance';
import { uploadSheets } from '../figures/upload-sheets';
import { vatDraft } from '../figures/vat-draft';
import { vatFile, vatSummaryFile } from '../figures/vat-files';
import { vatReturn } from '../figures/vat-return';
import { alikeOnPortal } from '../figures/written-twice';
import { archiveOf } from './archived-documents';
import type { OpenBooks } from './open-books';

/**
 * What pages ask of the books. Each answer is worked out in the books' thread from one company's books and the
 * choices that go with the question; both cross the threads, so they are plain data. A tab adds its line here.
 * The portal's documents have no lines here: files and prints take them from `archiveOf(…).withLines`.
 */
export const QUESTIONS = {
  /** The whole ledger: only for what can't be found in the thread. */
  documents: ({ taxNumber, docs }: OpenBooks, _: null) => archiveOf(taxNumber).withLines(docs),
  /** One document with its lines. */
  wholeDocument: async ({ taxNumber }: OpenBooks, doc: LedgerDocument) =>
    (await archiveOf(taxNumber).withLines([doc]))[0]!,
  alikeOnPortal,
  annualPackage,
  annualReturn,
  annualSummaryFile,
  earlierSales,
  composerHelp,
  ledger: ledgerFigures,
  assets: assetFigures,
  purchasesOfAsset,
  expenses: expenseFigures,
  expenseForecast,
  form41: form41Figures,
  form41File,
  payroll: payrollFigures,
  payrollFile,
  ledgerFile,
  overview: overviewFigures,
  uploadSheets,
  vatDraft,
  vatFile,
  vatReturn,
  vatSummaryFile,
  parties: partyFigures,
  payingParties,
  trialBalance,
  trialBalanceFile,
  yearMonthsFile,
};

export type Question = keyof typeof QUESTIONS;
export type ChoicesOf<Q extends Question> = Parameters<(typeof QUESTIONS)[Q]>[1];
export type AnswerOf<Q extends Question> = Awaited<ReturnType<(typeof QUESTIONS)[Q]>>;
