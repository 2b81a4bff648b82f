import { expect, test } from 'vitest';
import { activityView } from './activity-view';

const steps = ['دخول', 'قراءة', 'حفظ'];

test('nothing shows for a finished activity without a detail', () => {
  expect(activityView(undefined)).toBeNull();
  expect(activityView({ running: false, detail: '', percent: 100 })).toBeNull();
});

test.each([
  [{ running: true, step: 2 }, 'active', ['done', 'active', 'waiting']],
  [{ running: true, tone: 'bad', step: 2 }, 'bad', ['done', 'failed', 'waiting']],
  [{ running: false, detail: 'وقفت', tone: 'bad', step: 2 }, 'bad', ['done', 'failed', 'waiting']],
  [{ running: false, detail: 'خلصت' }, 'ok', ['done', 'done', 'done']],
])('the steps follow the activity %o', (record, tone, states) => {
  const view = activityView({ ...record, steps });
  expect(view?.tone).toBe(tone);
  expect(view?.steps.map((step) => step.state)).toEqual(states);
});

test.each([
  [130, 100],
  [-5, 0],
  ['نص', 0],
  ['42', 42],
])('a share of %o is shown as %i per cent', (percent, shown) => {
  expect(activityView({ running: true, percent })?.percent).toBe(shown);
});
