import { expect, test } from 'vitest';
import { parseContractObjects } from '../core-taxation/position/liabilities';
import type { SapSnapshot } from '../core-taxation/position/snapshot';
import { settingsOf } from './records';

const registered = (Description: string) =>
  ({ taxLiabilities: parseContractObjects([{ Description }]), bundles: [] }) as unknown as SapSnapshot;
const PERSONS = registered('ضريبة الدخل على الأشخاص الطبيعيين');
const COMPANIES = registered('ضريبة الدخل على الأشخاص الاعتبارية');
const INCOME = registered('ضريبة الدخل');
const DEFAULT = { entityType: 'corp_106' };
const chosen = (entityType: string) => ({ entityType, userLockedFields: { entityType: true } });

test.each<[string, object, SapSnapshot | null, string, string, true?]>([
  ['what the owner chose holds', chosen('corp_106'), PERSONS, 'natural_101', 'corp_106'],
  ['the portal knows a person', DEFAULT, PERSONS, 'corp_106', 'natural_101'],
  ['the portal knows a company', DEFAULT, COMPANIES, 'natural_101', 'corp_106'],
  ['a stored default says nothing', DEFAULT, INCOME, 'natural_101', 'natural_101'],
  ['what an earlier reading learnt stays', { entityType: 'natural_105' }, null, 'corp_106', 'natural_105'],
  ['an old name', { entityType: 'sole' }, null, '', 'natural_101'],
  ['nobody has said it', DEFAULT, INCOME, '', 'corp_106', true],
])('the kind of taxpayer: %s', (_, stored, position, added, entityType, isEntityAssumed) => {
  expect(settingsOf(stored, added, position)).toMatchObject({ entityType });
  expect(settingsOf(stored, added, position).isEntityAssumed).toBe(isEntityAssumed);
});
