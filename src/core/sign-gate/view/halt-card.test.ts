/*
 * Runs four halts through the card's `title` and `describe` and checks the reason, the count of
 * tries and the sentence on the erased PIN. The second row carries a count and a forgotten PIN but
 * expects neither, since its reason has no `afterTries`.
 */
import { expect, test } from 'vitest';
import { describe, title } from './halt-card';

const TRIES = 'محاولات متبقية: ';
const FORGOTTEN = 'واتمسح من الجهاز';

test.each([
  [{ code: 'PIN_LOCKED', tries_left: 0, pin_forgotten: true }, 'الفلاشة مقفولة', `${TRIES}0.`, true],
  [
    { code: 'HOST_OUTCOME_UNKNOWN', tries_left: 2, pin_forgotten: true },
    'مفيش رد من تطبيق التوقيع',
    null,
    false,
  ],
  [{ code: 'PIN_VERIFY_FAILED', tries_left: null }, 'الرقم السري للفلاشة غلط', null, false],
  [{ code: 'SOMETHING_OF_THE_APPLICATION', tries_left: 2 }, 'الرقم السري للفلاشة غلط', `${TRIES}2.`, false],
] as const)('%o', (cause, reason, tries, forgotten) => {
  const halt = { ...cause, at: 1 };
  expect(title(halt)).toBe(`التوقيع متوقف: ${reason}`);
  if (tries) expect(describe(halt)).toContain(tries);
  else expect(describe(halt)).not.toContain(TRIES);
  expect(describe(halt).includes(FORGOTTEN)).toBe(forgotten);
});
