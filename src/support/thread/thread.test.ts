/*
 * Pins down how server data becomes threads, how a state becomes a composer or a note, how
 * failures become outcomes, and how times are worded. The functions run for real, with no mocks,
 * so a changed sentence in list, model, outcome or dates can fail here too. Times are built from
 * the device's own clock, which keeps the expectations the same in every time zone.
 */
import { expect, test } from 'vitest';
import { formatStamp, relativeWhen, timeOf, timeText } from './dates';
import { listHeading, metaLine } from './list';
import { threadModel } from './model';
import { supportOutcome } from './outcome';
import { parseList, parseThread } from './thread';

const ID = 'a'.repeat(32);

test('a thread is read field by field, and what is not one is dropped', () => {
  // The state and type are unknown words and the month is 13, while mine is left out, which counts
  // as true.
  const given = {
    id: ID,
    state: 'pending',
    type: 'x',
    source: 'site',
    created_at: '2024-13-02T10:00:00Z',
    requester_email: 'a@b.c',
  };
  // Of four entries two survive: the upper-case id and the null are dropped.
  const list = parseList({
    ok: true,
    threads: [given, { ...given, id: ID.toUpperCase() }, null, { ...given, mine: false }],
    company: { name: 'Nile', members: 0 },
  })!;
  expect(list.threads).toMatchObject([
    { state: 'unknown', type: 'request', createdAt: null, mine: true, requesterEmail: '' },
    { mine: false, requesterEmail: 'a@b.c' },
  ]);
  // The unreadable date leaves no third part, and the second part changes from the source to the
  // requester's address once mine is false.
  expect(list.threads.map(metaLine)).toEqual([
    ['طلب', 'من الموقع'],
    ['طلب', 'a@b.c'],
  ]);
  // Members of 0 is raised to 1, which is below the 2 that a company heading needs.
  expect(listHeading(list).title).toBe('طلباتي');
  expect(listHeading({ company: { name: 'Nile', members: 3 } }).sub).toBe('Nile · 3 أعضاء');
  // A body without ok true is no list, even when its threads are readable.
  expect(parseList({ threads: [given] })).toBeNull();

  // The first file gets a stand-by name for its empty one; the second has no valid id and is
  // dropped.
  const files = [{ id: ID, name: '' }, { id: 'x' }];
  const detail = parseThread({
    ok: true,
    thread: given,
    turn: 'me',
    messages: [{ author: 'bot' }, { author: 'staff', files }],
  })!;
  expect(detail).toMatchObject({
    turn: '',
    messages: [{ mine: false, files: [{ name: 'screenshot', bytes: 0 }] }],
  });
  // An absent can_reply must stay absent and not become false, since false would take the composer
  // away.
  expect(detail.canReply).toBeUndefined();
});

// The first and fifth rows carry canReply true and still expect no composer: waiting and blocked
// come first.
test.each([
  ['awaiting_staff', { canReply: true }, undefined, 'ردّك وصل، مستنيين رد الدعم'],
  ['awaiting_user', {}, 'reply', undefined],
  ['awaiting_user', { canReply: false }, undefined, undefined],
  ['closed', {}, 'reopen', undefined],
  ['closed', { turn: 'blocked', canReply: true }, undefined, 'عندك طلب مفتوح تاني'],
  ['unknown', {}, undefined, undefined],
] as const)('a thread %s %j offers %s', (state, extra, kind, note) => {
  const model = threadModel({ state, mine: true }, extra);
  expect([model.composer?.kind, model.note?.title]).toEqual([kind, note]);
});

// Only the listed fields are compared, so a row can check the kind, the text or the state alone.
test.each([
  [
    { error: 'NOT_YOUR_TURN', state: 'closed' },
    { kind: 'turn', state: 'closed' },
  ],
  [
    { error: 'NOT_YOUR_TURN', state: 'x' },
    { kind: 'turn', state: 'awaiting_staff' },
  ],
  [{ error: 'RATE_LIMITED', retry_after: 30 }, { text: 'بعتّ طلبات كتير في الساعة دي. جرّب تاني بعد دقيقة.' }],
  [{ error: 'RATE_LIMITED' }, { text: 'بعتّ طلبات كتير في الساعة دي. جرّب تاني بعد 10 دقايق.' }],
  [{ error: 'IMAGE_TOO_LARGE' }, { text: 'الصورة 2 ميجا والحد 5 ميجا. صوّر جزء أصغر أو صغّرها وجرّب تاني.' }],
  [{ error: 'X', network: true }, { kind: 'offline' }],
  [{ error: 'HTTP_500' }, { kind: 'server' }],
])('a refusal %j means %j', (failure, outcome) => {
  // Two mebibytes, which the row for a large image expects to read in its sentence.
  const picture = { name: 'a.png', blob: { size: 2 * 1024 * 1024 } };
  expect(supportOutcome({ ok: false, ...failure }, 'reply', picture)).toMatchObject(outcome);
});

/** A time of this device's own clock as the server writes it. */
const local = (day: number, hour: number, minute = 0, year = 2026) =>
  timeText(new Date(year, 11, day, hour, minute).getTime());
/**
 * Month 11 is December, because Date counts months from 0.
 */
const NOON = new Date(2026, 11, 24, 12).getTime();

// Against noon on the 24th, 13:00 lies ahead and reads as now, 11:58 is 2 minutes and 9:00 is 180
// minutes, so 3 hours. Only the row from 2025 names its year.
test.each([
  [local(24, 13), 'دلوقتي'],
  [local(24, 11, 58), 'من دقيقتين'],
  [local(24, 9), 'من 3 ساعات'],
  [local(23, 23, 50), 'امبارح'],
  [local(2, 9), '2 ديسمبر'],
  [local(2, 9, 0, 2025), '2 ديسمبر 2025'],
  [null, ''],
])('%s is told as %s', (time, text) => {
  expect(relativeWhen(time, NOON)).toBe(text);
});

test('a time is shown by the clock of the device, on twelve hours', () => {
  expect(formatStamp(local(2, 0, 5))).toBe('2 ديسمبر, 12:05 ص');
  expect(formatStamp(local(2, 13, 7))).toBe('2 ديسمبر, 1:07 م');
  // Milliseconds, hour 24 and a number are each refused.
  expect(['2024-12-02T10:00:00.000Z', '2024-12-02T24:00:00Z', 5].map(timeOf)).toEqual([null, null, null]);
});
