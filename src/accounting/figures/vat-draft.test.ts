import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { vatDraft } from './vat-draft';

test("the draft leaves out a purchase without VAT whose supplier has no number, and asks for that of any other's", async () => {
  const bought = (
    internalId: string,
    vatAmount: number,
    counterpartyRin: string,
    kind: LedgerDocument['kind'] = 'invoice',
  ) =>
    ledgerDocument({
      ...{ uuid: internalId, internalId, direction: 'purchase', dateIssued: '2026-03-12', kind },
      ...{ counterpartyName: internalId, counterpartyRin, netAmount: 1500, vatAmount },
      ...{ totalSales: 1500, totalAmount: 1500 + vatAmount, vatDeductible: true },
    });
  const docs = [
    bought('market', 0, ''),
    bought('exempt', 0, '400500600'),
    bought('taxed', 210, ''),
    bought('customs', 0, '', 'customs'),
  ];
  const records = { manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] };
  const rest = { filings: {}, addrOverrides: {}, sapOverrides: {}, whtOverrides: {}, sapSnapshot: null };
  const books = openBooks('310000001', docs, {
    ...{ ...records, ...rest, prefs: prefsOf({}) },
  } as unknown as CompanyBooks);
  const { purchaseRows, notDeductible } = await vatDraft(books, { period: '2026-03' });
  expect(purchaseRows.map(({ rawInvoiceNumber }) => rawInvoiceNumber)).toEqual([
    'exempt',
    'taxed',
    'customs',
  ]);
  expect(notDeductible).toEqual(['market']);
});
