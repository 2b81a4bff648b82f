import type { QueueMode } from '../records';

export const MODES: readonly { mode: QueueMode; text: string; note: string }[] = [
  {
    mode: 'review',
    text: 'مراجعة واعتماد',
    note: 'بتعتمد الفواتير بإيدك، والباقي علينا: ندخّلها على البوابة ونوقّعها ونبعتها.',
  },
  {
    mode: 'auto',
    text: 'توقيع تلقائي فوري',
    note: 'الفواتير الجديدة بتتدخّل وتتوقّع وتتبعت لوحدها بعد ما تسجّل دخول البوابة، من غير مراجعة.',
  },
];

export function modeOf(value: unknown): QueueMode | undefined {
  return MODES.find(({ mode }) => mode === value)?.mode;
}
