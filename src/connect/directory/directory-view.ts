import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { GROUPS, KINDS, kindMeta, type SystemGroup } from '../systems';
import { formatNum } from '../times';
import { cardView, type DirectoryCard } from './card-view';

export interface DirectoryModel {
  groups: { key: SystemGroup; title: string; cards: DirectoryCard[] }[];
  stats: { label: string; value: string; tone: 'warn' | ''; sub: string }[];
  total: number;
  /** The owner's codes without an item code. */
  unmapped: number;
}

/** The whole directory out of the list that the server or this device gave. */
export function directoryView(list: unknown, now = Date.now()): DirectoryModel {
  const { catalog, connections, channels, stats } = fieldsOf(list);
  const rows = listOf(connections).map(fieldsOf);
  // Of two connections of one kind the later one counts.
  const byKind = new Map(rows.map((row) => [row.kind, row]));
  const cards = listOf(catalog).map((entry) =>
    cardView(entry, byKind.get(fieldsOf(entry).kind), channels, now),
  );
  const order = Object.keys(KINDS);
  const groups = GROUPS.map(([key, title]) => ({
    key,
    title,
    cards: cards
      .filter(({ group }) => group === key)
      .sort((a, b) => order.indexOf(a.kind) - order.indexOf(b.kind)),
  }));

  const namesOf = (...states: string[]) =>
    rows.filter(({ status }) => states.includes(asText(status))).map(({ kind }) => kindMeta(kind).name);
  const { connected, received_today, needs_attention, unmapped_codes } = fieldsOf(stats);
  const hasToken = Boolean(fieldsOf(fieldsOf(channels).api).has_token);
  return {
    groups: groups.filter(({ cards }) => cards.length > 0),
    stats: [
      {
        label: 'أنظمة متصلة',
        value: formatNum(connected ?? 0),
        tone: '',
        sub: [...namesOf('connected'), ...(hasToken ? ['API'] : [])].join(' · '),
      },
      {
        label: 'فواتير وصلت الطابور النهارده',
        value: formatNum(received_today ?? 0),
        tone: '',
        sub: 'من كل القنوات',
      },
      {
        label: 'محتاج انتباهك',
        value: formatNum(needs_attention ?? 0),
        tone: Number(needs_attention) > 0 ? 'warn' : '',
        sub: namesOf('error', 'needs_setup').join(' · '),
      },
    ],
    total: listOf(catalog).length,
    unmapped: Number(unmapped_codes) || 0,
  };
}
