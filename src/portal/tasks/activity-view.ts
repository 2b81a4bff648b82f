import { type Fields, fieldsOf, textOf } from '../../shared/records';

export interface ActivityView {
  running: boolean;
  cancellable: boolean;
  tone: 'active' | 'ok' | 'bad';
  title: string;
  detail: string;
  percent: number;
  /** The range of an archive sync that can be started again. */
  again: { fromDate: string; toDate: string; taxRin: string } | null;
  steps: { title: string; state: 'done' | 'active' | 'failed' | 'waiting' }[];
}

/** Null when there is nothing to tell. */
export function activityView(stored: unknown): ActivityView | null {
  const record = fieldsOf(stored);
  const running = record.running === true;
  const detail = textOf(record.detail);
  if (!running && !detail) return null;
  const tone = record.tone === 'ok' || record.tone === 'bad' ? record.tone : running ? 'active' : 'ok';
  const present = Number(record.step) || 1;
  const steps = Array.isArray(record.steps) ? record.steps.map(String) : [];
  return {
    running,
    cancellable: running && record.cancellable === true,
    tone,
    title: textOf(record.title) || 'عملية جارية على البوابة…',
    detail,
    percent: Math.min(100, Math.max(0, Number(record.percent) || 0)),
    again: running || !record.again ? null : rangeOf(fieldsOf(record.again)),
    steps: steps.map((title, index) => ({ title, state: stepState(index + 1) })),
  };

  function stepState(number: number): ActivityView['steps'][number]['state'] {
    if (tone === 'bad' && number === present) return 'failed';
    if (number < present || (!running && tone !== 'bad')) return 'done';
    return number === present ? 'active' : 'waiting';
  }
}

function rangeOf({ fromDate, toDate, taxRin }: Fields) {
  return { fromDate: textOf(fromDate), toDate: textOf(toDate), taxRin: textOf(taxRin) };
}
