/*
 * Decides what a thread's screen shows for its state: a composer, a note, or neither. The state
 * comes first, then the server's turn and canReply, and mine picks between wording for the
 * requester and wording for the company's owner. The texts are constants below the functions,
 * which works because they are read only when a function is called.
 */
import type { Tone } from '../../shared/tone';
import type { SupportThread, SupportThreadDetail, ThreadState } from './thread';

/** What the screen of a thread offers; without a composer there is nothing to write. */
export interface ThreadModel {
  composer: { kind: 'reply' | 'reopen'; placeholder: string; sendLabel: string; foot: string } | null;
  note: { kind: 'wait' | 'blocked'; title: string; text: string } | null;
}

/** A state as the owner reads it; the class is the mark that the page's parts know it by. */
export function stateChip(state: ThreadState): {
  text: string;
  kind: 'wait' | 'turn' | 'closed';
  tone: Tone;
} {
  // An unknown state falls through to a dash and shares the closed look.
  if (state === 'awaiting_staff') return { text: 'مستني رد الدعم', kind: 'wait', tone: 'muted' };
  if (state === 'awaiting_user') return { text: 'دورك ترد', kind: 'turn', tone: 'wait' };
  return { text: state === 'closed' ? 'مقفول' : '—', kind: 'closed', tone: 'muted' };
}

/** Never offers what the account server would refuse. */
export function threadModel(
  { state, mine }: Pick<SupportThread, 'state' | 'mine'>,
  { turn, canReply }: Partial<Pick<SupportThreadDetail, 'turn' | 'canReply'>> = {},
): ThreadModel {
  // This comes before canReply is looked at, so even canReply true gives no composer while staff
  // has the turn.
  if (state === 'awaiting_staff') return { composer: null, note: mine ? WAITING.mine : WAITING.other };
  // Blocked must be tested before the general refusal below, or a closed thread with canReply
  // false would lose the note that explains why.
  if (state === 'closed' && turn === 'blocked')
    return { composer: null, note: mine ? BLOCKED.mine : BLOCKED.other };
  // Only an explicit false refuses. With canReply left out, the state alone decides, so a thread
  // known only from a list still gets its composer.
  if (canReply === false || state === 'unknown') return { composer: null, note: null };
  // The foot holds two wordings, so it is split off and put back as the one string that
  // ThreadModel promises.
  const { foot, ...composer } = state === 'closed' ? REOPEN : ANSWER;
  return { composer: { ...composer, foot: mine ? foot.mine : foot.other }, note: null };
}

const WAITING = {
  mine: {
    kind: 'wait',
    title: 'ردّك وصل، مستنيين رد الدعم',
    text: 'هيوصلك الرد هنا وعلى إيميلك. مش مطلوب منك حاجة دلوقتي.',
  },
  other: {
    kind: 'wait',
    title: 'الطلب مستني رد الدعم',
    text: 'الرد هيوصل هنا وعلى إيميل صاحب الطلب.',
  },
} as const;

const BLOCKED = {
  mine: {
    kind: 'blocked',
    title: 'عندك طلب مفتوح تاني',
    text: 'كمّل عليه الأول، وبعد ما يتقفل تقدر تفتح الطلب ده تاني.',
  },
  other: {
    kind: 'blocked',
    title: 'صاحب الطلب عنده طلب مفتوح تاني',
    text: 'الطلب ده يتفتح تاني بعد ما الطلب المفتوح يتقفل.',
  },
} as const;

const ANSWER = {
  kind: 'reply',
  placeholder: 'اكتب ردّك…',
  sendLabel: 'ابعت الرد',
  foot: {
    mine: 'ليك رد واحد، وبعده بنرد عليك.',
    other: 'إنت صاحب الشركة وتقدر تردّ بدل صاحب الطلب. رد واحد، وبعده بنرد عليكم.',
  },
} as const;

const REOPEN = {
  kind: 'reopen',
  placeholder: 'اكتب رد يفتح الطلب تاني',
  sendLabel: 'ابعت وافتح الطلب',
  foot: {
    mine: 'الطلب اتقفل. أي رد منك بيفتحه تاني ويوصلنا على طول.',
    other: 'الطلب اتقفل. أي رد منك بيفتحه تاني ويوصل للدعم.',
  },
} as const;
