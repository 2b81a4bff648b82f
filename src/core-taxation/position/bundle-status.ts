import type { Fields } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import { parseSapDate } from './values';

export interface SapBundleStatus {
  state: 'rejected' | 'draft' | 'filed' | 'in_progress';
  isFiled: boolean;
  isOpen: boolean;
  labelAr: string;
  tone: 'bad' | 'warn' | 'ok' | 'ready';
}

const STATES = {
  rejected: { isFiled: false, isOpen: false, labelAr: 'مرفوض / ملغي', tone: 'bad' },
  draft: { isFiled: false, isOpen: true, labelAr: 'مسودة مفتوحة', tone: 'warn' },
  filed: { isFiled: true, isOpen: false, labelAr: 'تم التقديم والموافقة', tone: 'ok' },
  in_progress: { isFiled: false, isOpen: true, labelAr: 'مفتوح / قيد المراجعة', tone: 'ready' },
} as const;

/** What became of a return, from the portal's id, its free text and the day of receipt. */
export function classifyBundleStatus(row: Fields): SapBundleStatus {
  const id = trimmed(row.StatusID);
  const text = trimmed(row.StatusText);
  const state = stateOf(id.toUpperCase(), text, parseSapDate(row.ReceiptDate) !== null);
  const { labelAr, ...known } = STATES[state];
  return { state, ...known, labelAr: text || (state === 'in_progress' && id) || labelAr };
}

const REJECTED = /رفض|مرفوض|ملغ[ىي]|إلغاء|reject|cancel|void/i;
const DRAFT = /مسود[ةه]|مبدئ|قيد\s*الإعداد|draft|saved/i;
const FILED = /موافق|تم\s*التقديم|تقديم\s*نهائ|مقد[مّ]|معتمد|submitted|approved|filed|posted/gi;
/** Ends right before a word that it denies: "لم يتم التقديم", "غير مقدم", "not submitted". */
const DENIAL = /(لم\s+[يت]\S*\s*(ال)?|غير\s+(ال)?|not\s+(yet\s+)?|un)$/i;

function stateOf(id: string, text: string, received: boolean): SapBundleStatus['state'] {
  if (REJECTED.test(text) || id === 'REJECTED' || id === 'CANCELLED') return 'rejected';
  if (id === 'DRAFT' || DRAFT.test(text)) return 'draft';
  const claims = [...text.matchAll(FILED)].map(({ index }) => !DENIAL.test(text.slice(0, index)));
  if (received || claims.includes(true) || id === 'SUBMITTED' || id === 'CLOSED') return 'filed';
  // What the portal says is not filed stands open with its due date, as a draft does.
  return claims.length > 0 ? 'draft' : 'in_progress';
}
