import { counted } from '../../shared/arabic-count';
import { TYPE_WORD } from '../request/form';
import { formatDay } from './dates';
import type { SupportList, SupportThread } from './thread';

export type ThreadFilter = 'all' | 'open' | 'closed';

const MEMBERS = ['عضو واحد', 'عضوين', 'أعضاء', 'عضو'] as const;
const SOURCE = { extension: 'من الإضافة', site: 'من الموقع', '': '' } as const;

/** The owner of a company with several members sees the requests of all. */
export function listHeading({ company }: Pick<SupportList, 'company'>) {
  if (!company || company.members < 2)
    return { title: 'طلباتي', sub: 'طلباتك لفريق كورفالين.', info: false, newLabel: 'طلب جديد' };
  const members = counted(company.members, MEMBERS);
  return {
    title: 'طلبات الشركة',
    sub: company.name ? `${company.name} · ${members}` : members,
    info: true,
    newLabel: 'طلب جديد باسمي',
  };
}

export function listFilter(threads: readonly SupportThread[], filter: ThreadFilter): SupportThread[] {
  return threads.filter(({ state }) => filter === 'all' || (state === 'closed') === (filter === 'closed'));
}

/** The second line of a thread: what it is, whose or from where, and since when. */
export function metaLine({ type, mine, requesterEmail, source, createdAt }: SupportThread): string[] {
  const day = formatDay(createdAt);
  return [TYPE_WORD[type], mine ? SOURCE[source] : requesterEmail, day && `اتفتحت ${day}`].filter(Boolean);
}
