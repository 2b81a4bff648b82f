import { INVOICES } from '../../shared/arabic-count';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText, isolated } from '../../shared/text';
import type { Tone } from '../../shared/tone';
import { errorText } from '../error-texts';
import { kindMeta, type SystemGroup } from '../systems';
import { formatCount, formatNum, relTime } from '../times';

/** One system as the directory shows it, with the action that fits its state. */
export interface DirectoryCard {
  kind: string;
  name: string;
  desc: string;
  logo: string;
  color: string;
  group: SystemGroup;
  available: boolean;
  pill: { text: string; tone: Tone };
  sub: string;
  stats: CardStat[] | null;
  /** What is wrong; empty for nothing. */
  note: string;
  action: CardAction;
}

interface CardStat {
  label: string;
  value: string;
  mono: boolean;
}

interface CardAction {
  key: 'connect' | 'upload' | 'api' | 'soon' | 'manage' | 'reauth';
  text: string;
  primary: boolean;
}

type State = Pick<DirectoryCard, 'pill' | 'sub' | 'stats' | 'note' | 'action'>;

export function cardView(
  entry: unknown,
  connection: unknown,
  channels: unknown,
  now = Date.now(),
): DirectoryCard {
  const { kind: given, category, available } = fieldsOf(entry);
  const kind = asText(given);
  const { name, desc, logo, color, group } = kindMeta(kind);
  return {
    kind,
    name,
    desc,
    logo,
    color,
    group: isGroup(category) ? category : group,
    available: available !== false,
    ...stateOf(kind, desc, available !== false, fieldsOf(connection), fieldsOf(channels), now),
  };
}

function isGroup(category: unknown): category is SystemGroup {
  return category === 'erp' || category === 'store' || category === 'direct';
}

function stateOf(
  kind: string,
  desc: string,
  available: boolean,
  connection: Fields,
  channels: Fields,
  now: number,
): State {
  if (kind === 'excel') return uploadState(desc, relTime(fieldsOf(channels.excel).last_upload_at, now));
  if (kind === 'api') return apiState(desc, fieldsOf(channels.api), now);
  if (!available) return plain('قريبًا', 'muted', desc, 'soon', 'ربط');
  if (!connection.kind || connection.status === 'disconnected')
    return plain('غير متصل', 'muted', desc, 'connect', 'ربط');
  if (connection.status === 'connected') return workingState(connection, now);
  if (connection.status === 'error') return faultyState(kind, connection, now);
  const state = plain('محتاج إعداد', 'wait', desc, 'manage', 'كمّل الربط');
  return { ...state, action: { ...state.action, primary: true } };
}

function plain(pill: string, tone: Tone, sub: string, key: CardAction['key'], text: string): State {
  return { pill: { text: pill, tone }, sub, stats: null, note: '', action: { key, text, primary: false } };
}

function uploadState(desc: string, lastUpload: string): State {
  return {
    ...plain('رفع يدوي', 'ready', lastUpload ? `آخر رفع ${lastUpload}` : desc, 'upload', 'رفع ملف'),
    stats: [{ label: 'آخر رفع', value: lastUpload || '—', mono: false }],
  };
}

function apiState(desc: string, { has_token, last_used_at }: Fields, now: number): State {
  const lastUse = has_token ? relTime(last_used_at, now) : '';
  const [pill, tone] = !has_token
    ? (['غير متصل', 'muted'] as const)
    : lastUse
      ? (['متصل', 'ok'] as const)
      : (['مفتاح جاهز', 'ready'] as const);
  return {
    ...plain(pill, tone, lastUse ? `آخر طلب ${lastUse}` : desc, 'api', 'المفتاح والـ Webhook'),
    stats: [{ label: 'آخر طلب', value: relTime(last_used_at, now) || '—', mono: false }],
  };
}

function workingState(connection: Fields, now: number): State {
  const lastSync = relTime(connection.last_sync_at, now);
  const since = lastSync ? `آخر مزامنة ${lastSync}` : 'لسه ماتزامنش';
  const sub = `${since} · ${formatCount(connection.invoices_received, INVOICES)}`;
  const taken = listOf(connection.taken_numbers).map(asText);
  return {
    ...plain('متصل', 'ok', sub, 'manage', 'إدارة الربط'),
    stats: statsOf(connection, now),
    note: taken.length ? takenText(taken) : '',
  };
}

const NAMED = 3;

/** The numbers are the owner's way to the invoices, which wait in the queue. */
function takenText(numbers: readonly string[]): string {
  const rest = numbers.length > NAMED ? ` و${numbers.length - NAMED} كمان` : '';
  const named = numbers.slice(0, NAMED).map(isolated).join('، ');
  return `في الطابور فواتير من هنا رقمها مستخدم في نظام تاني: ${named}${rest}.`;
}

function faultyState(kind: string, connection: Fields, now: number): State {
  const code = asText(connection.last_error_code);
  const message = asText(connection.last_error).replace(/^[A-Z_]+:\s*/, '');
  const note = errorText({ error: code, message });
  const renews = kind === 'woocommerce' && code === 'AUTH_FAILED';
  return {
    pill: { text: 'محتاج انتباه', tone: 'wait' },
    sub: note,
    stats: statsOf(connection, now),
    note,
    action: renews
      ? { key: 'reauth', text: 'جدّد التفويض', primary: true }
      : { key: 'manage', text: 'إدارة الربط', primary: true },
  };
}

function statsOf(connection: Fields, now: number): CardStat[] {
  return [
    { label: 'فواتير وصلت', value: formatNum(connection.invoices_received), mono: true },
    { label: 'آخر مزامنة', value: relTime(connection.last_sync_at, now) || 'لسه', mono: false },
  ];
}
