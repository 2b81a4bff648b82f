import { expect, test } from 'vitest';
import type { SubmittedRecord } from '../../submissions/records';
import type { QueueItem, ReasonMarker } from '../records';
import { autoRetryWanted, reasonsWanted } from './retry-rules';

const RUNNING = '1.5.0';
const failed = (error_text: string, error_client_version = '1.4.0', more: Partial<QueueItem> = {}) =>
  ({ id: 'a', source: 'kavro', status: 'failed', error_text, error_client_version, ...more }) as QueueItem;
const invalid = (error_text: string, error_client_version = '1.4.0') =>
  failed(error_text, error_client_version, { status: 'invalid', eta_uuid: 'U' });
const record = (state: SubmittedRecord['state'], final?: SubmittedRecord['final']): SubmittedRecord => ({
  state,
  final,
  at: 1,
});

test.each<[string, boolean, QueueItem, SubmittedRecord?, string?]>([
  ['a refusal under an older version', true, failed('VERIFY_FAILED: BAD_HASH')],
  ['behind an opening quote', true, failed('"VERIFY_FAILED: BAD_HASH')],
  ['under this version', false, failed('VERIFY_FAILED: BAD_HASH', RUNNING)],
  ['under a newer one', false, failed('VERIFY_FAILED: BAD_HASH', '1.6.0')],
  ['the document’s shape, under a newer one', true, failed('PORTAL_VALIDATION: {}', '1.6.0')],
  ['the document’s shape, under this version', false, failed('PORTAL_VALIDATION: {}', RUNNING)],
  ['a longer code', false, failed('PORTAL_VALIDATIONS: {}')],
  ['an unclear result', false, failed('UNKNOWN_RESULT')],
  ['tried by this version', false, failed('VERIFY_FAILED'), undefined, RUNNING],
  ['tried by an older one', true, failed('VERIFY_FAILED'), undefined, '1.4.0'],
  ['perhaps on the portal', false, failed('VERIFY_FAILED'), record('unknown')],
  ['from the owner’s own system', false, failed('VERIFY_FAILED', '1.4.0', { source: 'odoo' })],
  ['with a problem', false, failed('VERIFY_FAILED', '1.4.0', { problems: ['NO_LINES'] })],
  ['a refused signature', true, invalid('Step-03.ITIDA Signature Validator'), record('submitted', 'invalid')],
  ['a refused signature by its number', true, invalid('error 4043')],
  ['another number', false, invalid('error 14043')],
  ['a refused signature of a document that stands', false, invalid('4043'), record('submitted', 'valid')],
])('retries %s: %s', (_what, expected, item, submitted, retriedBy) => {
  expect(autoRetryWanted(item, RUNNING, submitted, retriedBy)).toBe(expected);
  expect(autoRetryWanted(item, '', submitted, retriedBy)).toBe(false);
});

test.each<[string, boolean, string, ReasonMarker?]>([
  ['a bare verdict', true, '"Invalid"'],
  ['reasons that are known', false, 'Wrong total'],
  ['read by this version', false, '', RUNNING],
  ['read by an older one', true, '', '1.4.0'],
  ['after two tries', true, '', { v: RUNNING, n: 2 }],
  ['after three', false, '', { v: RUNNING, n: 3 }],
])('reads the reasons, %s: %s', (_what, expected, text, marker) => {
  expect(reasonsWanted(invalid(text), RUNNING, marker)).toBe(expected);
});
