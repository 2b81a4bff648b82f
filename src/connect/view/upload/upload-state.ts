import { type Fields, fieldsOf, textOf } from '../../../shared/records';
import type { RecentUpload } from '../../upload/recent';
import type { PriceTax } from './mapping-row';

export type UploadStep = 1 | 2 | 3;
export type ReviewFilter = 'all' | 'problems' | 'ready';

/** Where the owner is with a file; it stays while he looks at another tab. */
export interface UploadState {
  step: UploadStep;
  /** Kept so that a worker that slept meanwhile can be given the file again. */
  file: File | null;
  preview: Fields | null;
  /** From a field to the header of its column. */
  fields: Partial<Record<string, string>>;
  vatDefault: boolean;
  /** Whether the prices hold their tax; empty leaves it to the file. */
  priceTax: PriceTax;
  savesMapping: boolean;
  /** How many fields were matched without the owner. */
  initial: number;
  /** What became of the file; null until it was taken in. */
  result: Fields | null;
  filter: ReviewFilter;
  /** What goes on right now, told beside a bar. */
  progress: string;
  busy: boolean;
  error: string;
  recent: readonly RecentUpload[];
}

/** What the steps ask of the tab. */
export interface UploadActions {
  take(file: File | undefined): Promise<void>;
  change(change: Partial<UploadState>): void;
  reset(): void;
  commit(): Promise<void>;
  /** Offers a table as a file, or says that it can't. */
  save(name: string, text: string): void;
}

export function freshUpload(recent: readonly RecentUpload[] = []): UploadState {
  return {
    step: 1,
    file: null,
    preview: null,
    fields: {},
    vatDefault: false,
    priceTax: '',
    savesMapping: true,
    initial: 0,
    result: null,
    filter: 'all',
    progress: '',
    busy: false,
    error: '',
    recent,
  };
}

export function previewed(file: File, body: unknown): Partial<UploadState> {
  const preview = fieldsOf(body);
  const { fields, vat_default, price_tax } = fieldsOf(preview.mapping);
  const matched = Object.entries(fieldsOf(fields)).filter(([, header]) => textOf(header));
  return {
    step: 2,
    file,
    preview,
    fields: Object.fromEntries(matched) as UploadState['fields'],
    vatDefault: vat_default === true,
    priceTax: price_tax === 'with' || price_tax === 'without' ? price_tax : '',
    initial: matched.length,
    result: null,
    filter: 'all',
  };
}
