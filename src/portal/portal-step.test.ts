import { expect, test } from 'vitest';
import { portalStep } from './portal-step';

const off = { text: 'افتح البوابة وسجّل دخول', tone: 'wait' } as const;
const auto = { text: 'دخول تلقائي مفعّل ✓', tone: 'ok' } as const;
const live = (open: boolean, loggedIn: boolean) => ({ open, loggedIn, at: 1 });

test.each([
  ['never opened', off, undefined, false, 'wait', true],
  ['open and logged in', off, live(true, true), false, 'ok', false],
  ['open at its login page', off, live(true, false), true, 'wait', true],
  ['the same, with an automatic login', auto, live(true, false), false, 'ok', false],
  ['closed after work on it', off, live(false, false), true, 'muted', false],
])('a portal %s', (_case, login, record, reached, tone, isInTheWay) => {
  const step = portalStep(login, record, reached);
  expect([step.tone, step.obstacle !== null]).toEqual([tone, isInTheWay]);
});
