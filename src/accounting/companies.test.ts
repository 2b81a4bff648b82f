/*
 * Calls `companiesOf` on plain records, without any storage, and checks which company is chosen,
 * how the list is ordered and what name an entry ends up with. Each row of the table gives the
 * records, the number asked for with the flag of a first load, and then the expected choice and
 * list.
 */
import { expect, test } from 'vitest';
import { companiesOf } from './companies';

const A = '310000001';
const B = '310000002';
/**
 * The default name is the very text that a found company gets, so such an entry counts as named by
 * nobody: it loses its kind and may take a name from the portal.
 */
const company = (rin: string, name = `شركتي (${rin})`) => ({ rin, name, kind: 'corp_106' });
const archive = (rin: string, count: number) => ({ [`quorvalen_archive_${rin}`]: { count, syncedAt: 1 } });

// Found companies go to the front and `default` to the end, hence [B, A] when A is listed and B
// has 5 documents. Only a first load may leave a company without documents for the one with the
// most.
test.each<[string, object, [asked: string, first: boolean], string, string[]]>([
  ['nothing stored', {}, ['', true], 'default', ['default']],
  ['documents of one that nobody listed', archive(A, 5), ['', true], A, [A]],
  [
    'the page opens on a company without documents',
    { quorvalen_cpa_companies: [company(A)], quorvalen_active_acc_rin: A, ...archive(B, 5) },
    ['', true],
    B,
    [B, A],
  ],
  [
    'a company without documents is on show when others come in',
    { quorvalen_cpa_companies: [company(A)], ...archive(B, 5) },
    [A, false],
    A,
    [B, A],
  ],
  [
    'a sync has led to a company without documents',
    { quorvalen_cpa_companies: [company(A)] },
    [B, false],
    B,
    [B, A],
  ],
  [
    'a first sync finds the company of an empty start',
    { ...archive(A, 5), quorvalen_archive_sync_progress: { running: false } },
    ['default', false],
    A,
    [A],
  ],
  [
    'books were kept before the number was known',
    { ...archive(A, 5), quorvalen_expenses_default: [{ id: 'rent' }], quorvalen_assets_default: [] },
    ['default', false],
    'default',
    [A, 'default'],
  ],
  [
    'a sync has led to a company without documents, and the books from before have been joined to its own',
    { quorvalen_manual_docs_default: [] },
    [B, false],
    B,
    [B],
  ],
  ['a proven number', { quorvalen_portal_rin_verified: { rin: B } }, ['', true], B, [B]],
])('%s', (_name, records, [asked, first], chosen, list) => {
  const companies = companiesOf(records as Record<string, unknown>, asked, first);
  expect(companies.chosen).toBe(chosen);
  expect(companies.list.map(({ rin }) => rin)).toEqual(list);
});

test("a company that nobody named has the name of the portal's profile, if that is its own, else of its sales", () => {
  const records = (rin: string, listed: object[], companyName?: string) => ({
    [`quorvalen_archive_${A}`]: { count: 5, syncedAt: 1, companyName },
    ...{ quorvalen_cpa_companies: listed, quorvalen_run: { issuer: { name: 'النيل للأغذية', rin } } },
  });
  const nameIn = (found: object) => companiesOf(found as Record<string, unknown>, A, false).list[0]!.name;
  expect(nameIn(records(A, []))).toBe('النيل للأغذية');
  expect(nameIn(records(A, [company(A)]))).toBe('النيل للأغذية');
  expect(nameIn(records(A, [company(A, 'مصنع النيل')]))).toBe('مصنع النيل');
  // The profile is B's, so A keeps its makeshift name until its own archive brings a
  // `companyName`.
  expect(nameIn(records(B, []))).toBe(`شركتي (${A})`);
  expect(nameIn(records(B, [], 'النيل'))).toBe('النيل');
});
