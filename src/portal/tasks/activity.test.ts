/*
 * Runs the worker's start-up check against a fake storage holding one activity marked as running.
 */
import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { noteCutOffActivity } from './activity';

// The number is added to the present time: at -1 the record predates the check and is closed, at
// 1000 it counts as newer work.
test.each([
  ['ended with its worker shows as ended', -1, { running: false, tone: 'bad' }],
  ['has begun since goes on', 1000, { running: true, tone: 'active' }],
])('work that %s', async (_name, since, expected) => {
  const fake = fakePlatform();
  usePlatform(fake);
  const activity = { running: true, step: 2, tone: 'active', updatedAt: Date.now() + since };
  fake.storage.local.records.quorvalen_portal_activity = activity;
  await noteCutOffActivity();
  expect(fake.storage.local.records.quorvalen_portal_activity).toMatchObject({ step: 2, ...expected });
});
